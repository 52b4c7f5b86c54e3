import { errorMessage } from '../../../common/errors.ts';
import { type Command, pageError, type Params } from '../cdp/protocol.ts';
import { pageFunction, pageScript } from '../page-script.ts';
import type { Page } from './page.ts';

const NODE_GONE = /no node with given id|does not belong to the document/i;
/** The browser's ways of saying that a navigation has taken the document away from under a command. */
const PAGE_REPLACED = /cannot find .*context|context was destroyed|target navigated|could not find object/i;

/** Names an element by a snapshot's reference or by CSS. The reference wins. */
export interface ElementTarget {
  ref?: string;
  selector?: string;
}

/** The page's handle of an element. */
export type ObjectId = string;

/** In CSS pixels of the viewport. */
export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The reference or selector names nothing in the document as it is now. A fresh snapshot may help. */
export class StaleTargetError extends Error {}

/** Sends a command about an element of the present document. */
function sendAbout<C extends Command>(page: Page, method: C, params: Params<C>) {
  return page.send(method, params).catch((error: unknown) => {
    if (!PAGE_REPLACED.test(errorMessage(error))) throw error;
    throw new StaleTargetError('stale element: the page was replaced by another', { cause: error });
  });
}

export async function resolveTarget(page: Page, { ref, selector }: ElementTarget): Promise<ObjectId> {
  if (ref) return resolveRef(page, ref);
  if (selector) return resolveSelector(page, selector);
  throw new Error('need ref or selector');
}

async function resolveRef(page: Page, ref: string): Promise<ObjectId> {
  const backendNodeId = (await page.tab()).document.refMap.get(ref)?.backendDOMNodeId;
  const stale = new StaleTargetError(`unknown or stale ref: ${ref}`);
  if (backendNodeId === undefined) throw stale;
  const { object } = await sendAbout(page, 'DOM.resolveNode', { backendNodeId }).catch((error: unknown) => {
    throw NODE_GONE.test(errorMessage(error)) ? stale : error;
  });
  if (!object.objectId) throw new Error(`cannot resolve DOM node for ref=${ref}`);
  // An element that the page has removed lives on until it is collected, and could be ticked or set to no effect.
  if (!(await callOn(page, object.objectId, 'is-connected.js'))) throw stale;
  return object.objectId;
}

async function resolveSelector(page: Page, selector: string): Promise<ObjectId> {
  const expression = pageScript('features/browser/assets/query-selector.js', selector);
  const { result, exceptionDetails } = await sendAbout(page, 'Runtime.evaluate', { expression, returnByValue: false });
  if (exceptionDetails) throw pageError(exceptionDetails, 'action failed');
  if (!result.objectId) throw new StaleTargetError(`selector not found: ${selector}`);
  return result.objectId;
}

/** Runs one of the page scripts with the element as its `this`, and gives its value. */
export async function callOn(page: Page, objectId: ObjectId, script: string, ...args: unknown[]): Promise<unknown> {
  const { result, exceptionDetails } = await sendAbout(page, 'Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: pageFunction(`features/browser/assets/${script}`),
    arguments: args.map((value) => ({ value })),
    returnByValue: true,
    userGesture: true,
    awaitPromise: true,
  });
  if (exceptionDetails) throw pageError(exceptionDetails, 'action failed');
  return result.value;
}

/** Resolves the element and scrolls it to the middle of the view. */
export async function scrollIntoView(page: Page, target: ElementTarget): Promise<ObjectId> {
  const objectId = await resolveTarget(page, target);
  await callOn(page, objectId, 'scroll-into-view.js');
  return objectId;
}

/** The middle of the element's first piece: that of its whole box may lie beside a link that wraps. */
export async function elementCenter(page: Page, objectId: ObjectId): Promise<{ x: number; y: number }> {
  const { quads } = await sendAbout(page, 'DOM.getContentQuads', { objectId });
  const { x, y, width, height } = boxAround(quads[0]) ?? (await getBox(page, objectId));
  return { x: x + width / 2, y: y + height / 2 };
}

export async function getBox(page: Page, objectId: ObjectId): Promise<Box> {
  const { model } = await sendAbout(page, 'DOM.getBoxModel', { objectId });
  const box = boxAround(model.content) ?? boxAround(model.border);
  if (!box) throw new Error('no box model');
  return box;
}

/** A quad is four corners, each as x and then y. */
function boxAround(quad: readonly number[] = []): Box | undefined {
  if (quad.length < 8) return undefined;
  const xs = quad.filter((_, index) => index % 2 === 0);
  const ys = quad.filter((_, index) => index % 2 === 1);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}
