/*
 * Polls the desktop until a condition holds or time runs out. doWait takes one condition from the
 * table and returns its answer; doExpect requires all the conditions it was given and throws when
 * they fail. An error from a probe is not caught, so it ends the polling at once.
 */
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { asNumber, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import { DesktopError, ERR } from '../errors.ts';
import { type Action, type Desk, requireApp } from './desk.ts';
import { formatEnvelope } from './envelope.ts';
import { findElements } from './looking.ts';

const WAIT_POLL_MS = 400;
const EXPECT_POLL_MS = 300;
/**
 * Bounds a single probe, apart from the limit of the whole wait.
 */
const PROBE = { timeoutMs: 10_000 };

/** Each gives the answer of the wait once its condition holds. */
const CONDITIONS = {
  async window(args: JsonObject, desk: Desk) {
    const app = requireApp(args, desk);
    const { has, title } = await desk.rpc('has_window', { app }, PROBE);
    return has ? ok(formatEnvelope({ app, window: title, extra: ['window ready'] })) : undefined;
  },
  async frontmost(args: JsonObject, desk: Desk) {
    const wanted = requireApp(args, desk).toLowerCase();
    const { app } = await desk.rpc('frontmost', {}, PROBE);
    return app?.toLowerCase().includes(wanted) ? ok(formatEnvelope({ app, extra: ['frontmost'] })) : undefined;
  },
  // Any match will do, so the search asks for one. The empty text of a failed search reads as "not
  // yet".
  async element(args: JsonObject, desk: Desk) {
    const { result, matches } = await findElements({ ...args, max: 1 }, desk);
    return matches ? result : undefined;
  },
} satisfies Record<string, (args: JsonObject, desk: Desk) => Promise<ToolResult | undefined>>;

export const doWait: Action = async (args, desk) => {
  const what = asText(args.for).toLowerCase() || 'window';
  if (!isOneOf(['window', 'frontmost', 'element'], what)) return fail(desk.t('desktopTool.badFor', { for: what }));

  const limit = asNumber(args.timeout_ms) || (what === 'window' ? 30_000 : 8000);
  // Time is checked before each probe, so a wait may overrun its limit by the length of a probe or
  // a pause.
  for (const deadline = Date.now() + limit; Date.now() < deadline; await sleep(WAIT_POLL_MS)) {
    desk.ctx.signal?.throwIfAborted();
    const result = await CONDITIONS[what](args, desk);
    if (result) return result;
  }
  return fail(`error: ${ERR.TIMEOUT}\nwait for ${what} timed out after ${limit}ms`);
};

export const doExpect: Action = async (args, desk) => {
  // Null counts as absent, but an empty string counts as asked.
  const asked = (['value_contains', 'window_contains'] as const).filter((name) => (args[name] ?? null) !== null);
  if (asked.length === 0) {
    throw new DesktopError(ERR.BAD_REQUEST, 'expect needs value_contains and/or window_contains');
  }

  // The window is tested first, and a mismatch saves the read of the value. The reference is
  // resolved anew in each round, since the session may have learnt a new handle.
  async function holds(): Promise<boolean> {
    const app = requireApp(args, desk);
    if (asked.includes('window_contains')) {
      const { has, title } = await desk.rpc('has_window', { app }, PROBE);
      if (!has || !asText(title).includes(asText(args.window_contains))) return false;
    }
    if (!asked.includes('value_contains')) return true;
    const { value } = await desk.rpc('get_value', { h: desk.resolveRef(asText(args.ref)).h, app }, PROBE);
    return asText(value).includes(asText(args.value_contains));
  }

  const limit = asNumber(args.timeout_ms) || 5000;
  // Probes before looking at the clock, so even a limit of 1 ms gets one full check.
  for (const deadline = Date.now() + limit; !(await holds()); await sleep(EXPECT_POLL_MS)) {
    if (Date.now() < deadline) continue;
    const conditions = asked.map((name) => `${name} ${JSON.stringify(asText(args[name]))}`).join(' and ');
    throw new DesktopError(ERR.TIMEOUT, `expect failed after ${limit}ms: ${conditions}`);
  }
  return ok('expect ok');
};
