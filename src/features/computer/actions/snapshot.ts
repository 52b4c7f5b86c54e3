import { errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import { diffSnapshot, NO_CHANGES } from '../../browser/snapshot.ts';
import type { Handle } from '../driver/protocol.ts';
import { reResolveRef } from '../driver/target.ts';
import { ERR, UnansweredError } from '../errors.ts';
import { formatDesktopTree } from '../tree/format.ts';
import { type Desk, requireApp } from './desk.ts';

export const WALK_TIMEOUT_MS = 60_000;
const FULL_SNAPSHOT_LINES = 600;
const EARLY_FRAME_MS = 400;

export const nodeLimit = ({ config }: Desk) => config.maxNodes || 300;

/** Where a walk of the tree begins, and how deep it goes. */
export function walkOf(args: JsonObject, desk: Desk) {
  return {
    app: requireApp(args, desk),
    window: asText(args.window) || undefined,
    maxDepth: desk.config.maxDepth || 40,
  };
}

export function fetchTree(args: JsonObject, desk: Desk, { maxNodes = nodeLimit(desk) } = {}) {
  return desk.rpc('tree', { ...walkOf(args, desk), maxNodes }, { timeoutMs: WALK_TIMEOUT_MS });
}

export async function takeSnapshot(args: JsonObject, desk: Desk, { diffDefault = false } = {}) {
  const { sessions } = desk;
  const { nodes = [], app = null, window = null, truncated = false } = await fetchTree(args, desk);
  const mode = args.observe === 'full' ? 'full' : 'mini';
  const maxNodes = mode === 'full' ? FULL_SNAPSHOT_LINES : nodeLimit(desk);
  const { text: full, refs } = formatDesktopTree(nodes, { mode, maxNodes, refState: sessions.getRefState() });
  sessions.mergeRefMap(refs);

  const last = sessions.getLastSnapMeta();
  const moved = last.app !== null && (last.app !== app || last.window !== window);
  const text = (args.diff ?? diffDefault) && !moved ? diffSnapshot(sessions.getLastSnapshot(), full) : full;
  sessions.setLastSnapshot(full);
  sessions.setLastSnapMeta({ app, window });
  return { text, full, refs, app, window, truncated };
}

export interface Observation {
  text: string;
  changed: boolean;
}

/** Looks at the screen after an action that may have changed it, and gives it a moment to do so. */
export async function maybeObserve(
  args: JsonObject,
  desk: Desk,
  { settleMs = desk.config.settleMs ?? 1200 } = {},
): Promise<Observation | undefined> {
  const observe = args.observe ?? desk.config.defaultObserve;
  if (observe === false || observe === 'none') return undefined;

  const baseline = desk.sessions.getLastSnapshot();
  const frame = () => takeSnapshot(args, desk, { diffDefault: observe !== 'full' });
  // A frame is a whole walk of the tree, so a few at fixed times stand in for polling.
  const pauses = [Math.min(settleMs, EARLY_FRAME_MS), settleMs - EARLY_FRAME_MS].filter((ms) => ms > 0);
  try {
    let { text, full } = await frame();
    for (const pause of pauses) {
      if (full !== baseline) break;
      await sleep(pause);
      ({ text, full } = await frame());
    }
    const shown = text === NO_CHANGES ? desk.t('desktopTool.noVisibleChanges') : text;
    return { text: shown, changed: full !== baseline };
  } catch (error) {
    return { text: `(snapshot failed: ${errorMessage(error)})`, changed: false };
  }
}

/** Runs a driver call on the element of `args.ref`, and once more on its successor if the application rebuilt it. */
export async function withRefRetry<Result>(
  args: JsonObject,
  desk: Desk,
  run: (h: Handle | null) => Promise<Result>,
): Promise<Result> {
  const ref = asText(args.ref);
  const element = ref ? desk.resolveRef(ref) : undefined;
  try {
    return await run(element?.h ?? null);
  } catch (error) {
    if (!isStale(error)) throw error;
    const { refs } = await takeSnapshot({ ...args, diff: false }, desk);
    return run(element ? reResolveRef(ref, element, refs).h : null);
  }
}

function isStale(error: unknown): boolean {
  // The last words of a dead driver may say anything, and what it was asked may have been done.
  if (error instanceof UnansweredError) return false;
  return hasErrorCode(error, ERR.STALE_REF) || /stale|unknown|no bounds/i.test(errorMessage(error));
}
