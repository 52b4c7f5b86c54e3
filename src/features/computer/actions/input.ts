/*
 * Carries out click, type, fill, press and scroll. All but scroll first bring the target to the
 * front, because keys and clicks land on whatever is there; arguments are checked before that, so
 * a rejected call leaves the desktop as it was. Click, type and fill then go through withRefRetry,
 * which finds the element again if the application has rebuilt it. Each action ends with
 * maybeObserve, whose text becomes the snapshot of the answer.
 */
import { fail } from '../../../agent/tools/result.ts';
import { asList, asNumber, asRecord, asText } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import { type KeyChord, parseKey } from '../keys.ts';
import { ensureFrontmost } from './apps.ts';
import type { Action } from './desk.ts';
import { answer } from './envelope.ts';
import { maybeObserve, withRefRetry } from './snapshot.ts';

const CHORD_PAUSE_MS = 60;

/** What the driver has read back needs no time to appear. */
const settling = (verified?: boolean) => (verified ? { settleMs: 0 } : {});

export const doClick: Action = async (args, desk) => {
  // Called for its error alone: a bad reference fails here, before a window is raised.
  // withRefRetry resolves it again to get the handle.
  desk.resolveRef(asText(args.ref));
  const warning = await ensureFrontmost(desk);
  const count = asNumber(args.count) || 1;
  const { via } = await withRefRetry(args, desk, (h) => desk.rpc('click', { h, count }));
  const seen = await maybeObserve(args, desk);
  return answer(desk.sessions, { extra: [warning, `click via ${via || '?'}`], snapshot: seen?.text });
};

export const doType: Action = async (args, desk) => {
  const text = asText(args.text ?? args.value);
  if (asText(args.ref)) desk.resolveRef(asText(args.ref));
  const warning = await ensureFrontmost(desk);
  const { verified } = await withRefRetry(args, desk, (h) => desk.rpc('type_text', { h, text }, { timeoutMs: 60_000 }));
  const seen = await maybeObserve(args, desk, settling(verified));
  // A driver that cannot tell leaves verified undefined. A visible change then decides, and with
  // no observation the text counts as landed; an explicit false with no observation does not.
  const landed = verified || (seen ? seen.changed : verified !== false);
  const verdict = landed ? 'verified' : 'unverified: no visible change; use read to check content';
  return answer(desk.sessions, { extra: [warning, `typed ${text.length} chars (${verdict})`], snapshot: seen?.text });
};

export const doFill: Action = async (args, desk) => {
  // Without a list, the call itself is the one field, with its own ref and value.
  const fields = asList(args.fields).length > 0 ? asList(args.fields).map(asRecord) : [args];
  // A field without a reference would replace the contents of whatever has the focus.
  if (fields.some(({ ref }) => !asText(ref))) return fail(desk.t('desktopTool.needRef'));
  const warning = await ensureFrontmost(desk);

  const readBacks: (boolean | undefined)[] = [];
  for (const { ref, value } of fields) {
    const { verified } = await withRefRetry({ ...args, ref }, desk, (h) =>
      desk.rpc('set_value', { h, value: asText(value) }, { timeoutMs: 30_000 }),
    );
    readBacks.push(verified);
  }
  // A single read-back that is false or undefined keeps the full settling time for the whole form.
  const seen = await maybeObserve(args, desk, settling(readBacks.every(Boolean)));
  const doubt = readBacks.includes(false) && !seen?.changed && 'warning: value may not have landed; use read to check';
  return answer(desk.sessions, { extra: [warning, doubt], snapshot: seen?.text });
};

export const doPress: Action = async (args, desk) => {
  // All chords are parsed before the first is sent, so a bad second key leaves the first
  // unpressed.
  const chords: KeyChord[] = [];
  for (const key of (asList(args.keys).length > 0 ? asList(args.keys) : [args.key]).map(asText)) {
    const chord = parseKey(key);
    if (!chord) return fail(desk.t('desktopTool.badKey', { key }));
    chords.push(chord);
  }
  const warning = await ensureFrontmost(desk);
  for (const [index, chord] of chords.entries()) {
    if (index > 0) await sleep(CHORD_PAUSE_MS);
    await desk.rpc('key', chord);
  }
  return answer(desk.sessions, { extra: [warning], snapshot: (await maybeObserve(args, desk))?.text });
};

export const doScroll: Action = async (args, desk) => {
  const h = asText(args.ref) ? desk.resolveRef(asText(args.ref)).h : null;
  await desk.rpc('scroll', { h, dx: asNumber(args.dx), dy: asNumber(args.dy) });
  return answer(desk.sessions, { snapshot: (await maybeObserve(args, desk))?.text });
};
