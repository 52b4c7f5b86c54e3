// An element pick names a piece of an app's page, so that the agent can be told exactly what the user points at.

import { asRecord, asText } from '../../src/common/json.ts';
import { fileNameOf } from '../../src/common/ref-markers.ts';
import { preview } from '../../src/common/shorten.ts';
import type { ElementPick } from '../core/records/window.ts';

export type PickContext = Partial<Record<'kb' | 'id' | 'title', string>>;

export const PICK_MAX = 8;
export const PICK_LABEL_MAX = 24;
const PICK_TEXT_MAX = 500;

const BLOCKS = 'p, li, h1, h2, h3, h4, h5, h6, pre, blockquote, td, th, button, a, label, summary, dt, dd';
const PREVIEW_AREAS = '[data-pick="preview"], .doc-view:not(.is-editing), .doc-preview, .file-preview';

export function clipLabel(text: string | null | undefined, max = PICK_LABEL_MAX): string {
  return preview(text, max);
}

export function isPickableAppId(appId: string | null | undefined, system = false): boolean {
  return !!appId && appId !== 'chat' && !system;
}

/** Whether the node lies in one of the knowledge app's previews, the only parts of it that can be picked. */
export function inPickPreview(node: Node | null | undefined): boolean {
  return !!elementAt(node)?.closest(PREVIEW_AREAS);
}

/** Null unless the value has a text or a path. */
export function normalizePick(raw: unknown): ElementPick | null {
  const given = asRecord(raw);
  const text = preview(asText(given.text), Infinity);
  const path = asText(given.path).trim();
  if (!text && !path) return null;

  const pick: ElementPick = { text, label: clipLabel(asText(given.label) || text || fileNameOf(path)), path };
  for (const field of ['appId', 'title', 'winId'] as const) {
    const value = asText(given[field]).trim();
    if (value) pick[field] = value;
  }
  return pick;
}

export function pickKey(raw: unknown): string {
  const pick = normalizePick(raw);
  return pick ? [pick.appId ?? '', pick.path, pick.text].join('\n') : '';
}

/** A copy of the list with the pick at its end, unless it is there already or the list is full. */
export function addPick(list: readonly ElementPick[] | null | undefined, raw: unknown): ElementPick[] {
  const picks: ElementPick[] = Array.isArray(list) ? [...list] : [];
  const pick = normalizePick(raw);
  const fits = pick && picks.length < PICK_MAX && !picks.some((other) => pickKey(other) === pickKey(pick));
  return fits ? [...picks, pick] : picks;
}

/** The way down from the root, such as "div/ul/li:2/button". */
export function elementPath(node: Node | null | undefined, root: Node | null | undefined): string {
  const steps: string[] = [];
  for (let element = root ? elementAt(node) : null; element?.parentNode && element !== root;) {
    const { localName } = element;
    const twins = childrenNamed(element.parentNode, localName);
    steps.unshift(twins.length > 1 ? `${localName}:${twins.indexOf(element)}` : localName);
    element = element.parentElement;
    if (element?.classList.contains('app-root')) break;
  }
  return steps.join('/').toLowerCase();
}

export function findByPath(root: ParentNode | null | undefined, path: string | null | undefined): Element | null {
  let found: Element | undefined;
  for (const step of root && path ? path.split('/').filter(Boolean) : []) {
    const colon = step.lastIndexOf(':');
    const [tag, index] = colon < 0 ? [step, 0] : [step.slice(0, colon), Number(step.slice(colon + 1)) || 0];
    found = childrenNamed(found ?? root, tag)[index];
    if (!found) return null;
  }
  return found ?? null;
}

/** The block that a click on the node means: its paragraph, list item or button, else the node itself. */
export function climbPickTarget(node: Node | null | undefined, root: Node | null | undefined): Element | null {
  const start = elementAt(node);
  for (let element = start; element && element !== root; element = element.parentElement) {
    if (element.hasAttribute('data-pick-ignore')) continue;
    if (element.matches('.app-root, .app')) break;
    if (element.matches(BLOCKS)) return element;
  }
  return start === root ? null : start;
}

export function pickFromElement(node: Node | null | undefined, root: Node | null | undefined): ElementPick | null {
  const element = climbPickTarget(node, root);
  if (!element) return null;
  const shown = (element instanceof HTMLElement && element.innerText) || element.textContent;
  return normalizePick({ text: preview(shown, Infinity).slice(0, PICK_TEXT_MAX), path: elementPath(element, root) });
}

/** What the model is told about the picks, and about the knowledge entry that they were made in. */
export function pickLead(picks: readonly unknown[] | null | undefined, context?: PickContext | null): string {
  const targets = (picks ?? []).flatMap((raw) => normalizePick(raw) ?? []).map(({ winId: _, ...pick }) => pick);
  return targetsLead(targets, context);
}

/** The same for targets that are to be told exactly as they are. */
export function targetsLead(targets: readonly object[], context?: PickContext | null): string {
  const lines: string[] = [];
  if (context?.kb || context?.id) {
    lines.push(`Knowledge entry: kb=${context.kb ?? ''} id=${context.id ?? ''} title=${context.title ?? ''}`);
  }
  const numbered = targets.map((target, index) => ({ n: index + 1, ...target }));
  if (numbered.length > 0) lines.push('Selected targets (JSON):', JSON.stringify(numbered));
  return lines.join('\n');
}

/** Steers the model to the indexed text of a knowledge entry, and away from its stored file. */
export function knowledgeRefLead(entry: Partial<Record<'label' | 'title' | 'kb' | 'id' | 'entryId', string>>): string {
  const id = entry.id || entry.entryId;
  if (!id) return '';
  return (
    `Knowledge document: ${entry.label || entry.title || id} (kb=${entry.kb ?? ''} id=${id}). ` +
    `Answer from indexed extracted text using knowledge search under=${id}. ` +
    'Do not read the original file. Do not knowledge get the whole entry.'
  );
}

function elementAt(node: Node | null | undefined): Element | null {
  return node instanceof Element ? node : (node?.parentElement ?? null);
}

function childrenNamed(parent: ParentNode | null | undefined, tag: string): Element[] {
  return [...(parent?.children ?? [])].filter((child) => child.localName.toLowerCase() === tag.toLowerCase());
}
