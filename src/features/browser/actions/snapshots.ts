import { clamp } from '../../../common/clamp.ts';
import { errorMessage } from '../../../common/errors.ts';
import type { Page } from '../input/page.ts';
import { diffSnapshot, formatAxNodes, formatAxTree, type RefMap, type SnapshotMode } from '../snapshot.ts';
import { type Call, frameOf } from './call.ts';
import { documentsOf, readPageTree } from './page-tree.ts';

const LIMITS = { mini: { depth: 60, maxNodes: 300 }, full: { depth: undefined, maxNodes: 600 } };

/** The snapshot that the call asks for, of its tab or of the frame that it names. */
export async function takeSnapshot(call: Call, { diffDefault }: { diffDefault: boolean }): Promise<string> {
  const { fullSnapshot, diff = diffDefault } = call.args;
  const mode = fullSnapshot ? 'full' : 'mini';
  const frame = frameOf(call);
  if (!frame) return snapshotTab(call.page, { mode, diff });

  // Input goes to the tab, where a frame's references mean nothing, so they are not kept.
  const { depth, maxNodes } = LIMITS[mode];
  const { text } = formatAxTree({ nodes: await readPageTree(frame.page, depth) }, { mode, maxNodes });
  return `frame: ${frame.url}\n${text}`;
}

/** Makes the references usable, and becomes the snapshot that the next one is compared with. */
export async function snapshotTab(page: Page, { mode = 'mini', diff }: { mode?: SnapshotMode; diff?: boolean } = {}) {
  const { depth, maxNodes } = LIMITS[mode];
  const nodes = await readPageTree(page, depth);
  const { document } = await page.tab();
  const { text, refs } = formatAxTree({ nodes }, { mode, maxNodes, refState: document.refState });
  mergeRefMap(document.refMap, refs);
  const previous = document.lastSnapshot;
  document.lastSnapshot = text;
  return diff ? diffSnapshot(previous, text) : text;
}

/** What an action changed on the page, unless the call does without. The action has succeeded even if this fails. */
export async function maybeObserve(call: Call): Promise<string | undefined> {
  const observe = call.args.observe ?? call.getSettings().defaultObserve;
  if (observe === false || observe === 'false' || observe === 'none') return undefined;
  try {
    return await takeSnapshot(call, { diffDefault: observe !== 'full' });
  } catch (error) {
    return `(snapshot failed: ${errorMessage(error)})`;
  }
}

/** The elements of an accessible name, a role or both, with references that can be used at once. */
export async function find({ args, page, t }: Call): Promise<string> {
  const accessibleName = args.text.trim() || args.value.trim() || undefined;
  const role = args.role || undefined;
  if (!accessibleName && !role) throw new Error(t('browserTool.needFindQuery'));

  const found = await Promise.all(
    (await documentsOf(page)).map((backendNodeId) =>
      page.send('Accessibility.queryAXTree', { backendNodeId, accessibleName, role }),
    ),
  );
  const nodes = found.flatMap((matches) => matches.nodes);
  const limit = clamp(args.max || 20, 1, 100);
  const { document } = await page.tab();
  const { text, refs } = formatAxNodes(nodes.slice(0, limit), document);
  mergeRefMap(document.refMap, refs);
  if (!text) return t('browserTool.noMatches');
  return nodes.length > limit ? `${nodes.length} matches, showing ${limit}:\n${text}` : text;
}

/** Older references stay, so one still works when its line has fallen off the end of a later snapshot. */
function mergeRefMap(known: RefMap, refs: RefMap): void {
  for (const [ref, info] of refs) known.set(ref, info);
}
