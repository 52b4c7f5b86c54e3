// Frames of the page's own origin share its session, but the browser gives a tree for each document.
import type { Protocol } from 'devtools-protocol';
import { ignore } from '../cdp/protocol.ts';
import type { Page } from '../input/page.ts';
import type { AxNode } from '../snapshot.ts';

interface InnerFrame {
  frameId: string;
  /** The element that shows it, as the browser numbers elements. */
  element: number;
}

function* framesBelow({ childFrames = [] }: Protocol.Page.FrameTree): Generator<string> {
  for (const child of childFrames) {
    yield child.frame.id;
    yield* framesBelow(child);
  }
}

/** Outer frames come before those inside them. */
async function innerFrames(page: Page): Promise<InnerFrame[]> {
  const { frameTree } = await page.send('Page.getFrameTree');
  const found = await Promise.all(
    Array.from(framesBelow(frameTree), async (frameId): Promise<InnerFrame[]> => {
      // A frame can go at any moment, and one without an element isn't shown.
      const owner = await page.send('DOM.getFrameOwner', { frameId }).catch(ignore);
      return owner ? [{ frameId, element: owner.backendNodeId }] : [];
    }),
  );
  return found.flat();
}

async function frameTreeOf(page: Page, { frameId }: InnerFrame, depth: number | undefined): Promise<AxNode[]> {
  const tree = await page.send('Accessibility.getFullAXTree', { depth, frameId }).catch(ignore);
  // The nodes of each document are numbered from the start.
  const idOf = (nodeId: string) => `${frameId}/${nodeId}`;
  return (tree?.nodes ?? []).map((node) => ({
    ...node,
    nodeId: idOf(node.nodeId),
    childIds: node.childIds?.map(idOf),
  }));
}

/** The accessibility tree of the page, in which each frame's tree hangs under its element. */
export async function readPageTree(page: Page, depth: number | undefined): Promise<AxNode[]> {
  const [{ nodes }, frames] = await Promise.all([
    page.send('Accessibility.getFullAXTree', { depth }),
    innerFrames(page),
  ]);
  const all: AxNode[] = [...nodes];
  const trees = await Promise.all(frames.map((frame) => frameTreeOf(page, frame, depth)));
  for (const [at, tree] of trees.entries()) {
    const holder = all.findIndex(({ backendDOMNodeId }) => backendDOMNodeId === frames[at]?.element);
    const [node, root] = [all[holder], tree[0]];
    if (!node || !root) continue;
    all[holder] = { ...node, childIds: [...(node.childIds ?? []), root.nodeId] };
    all.push(...tree);
  }
  return all;
}

/** The documents that make up the page, as the browser numbers them. */
export async function documentsOf(page: Page): Promise<number[]> {
  const [{ root }, frames] = await Promise.all([page.send('DOM.getDocument', { depth: 0 }), innerFrames(page)]);
  const inner = await Promise.all(
    frames.map(async ({ element }) => {
      const described = await page.send('DOM.describeNode', { backendNodeId: element }).catch(ignore);
      return described?.node.contentDocument?.backendNodeId ?? [];
    }),
  );
  return [root.backendNodeId, ...inner.flat()];
}
