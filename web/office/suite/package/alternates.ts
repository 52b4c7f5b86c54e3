import { NS } from './namespaces.ts';
import { parse } from './source-text.ts';
import { raw } from './standalone.ts';
import { newId } from './unique-id.ts';
import type { XmlElement } from './xml-tree.ts';

/** An `mc:AlternateContent` with all its alternatives, of which the reader picks one. */
export interface AlternateContentRecord {
  readonly id: string;
  readonly xml: string;
}

const captured = new WeakMap<XmlElement, readonly AlternateContentRecord[]>();
const records = new WeakMap<XmlElement, AlternateContentRecord>();
const NONE: readonly AlternateContentRecord[] = Object.freeze([]);

const isAlternateContent = (element: XmlElement): boolean =>
  element.localName === 'AlternateContent' && element.namespaceURI === NS.mc;

function mark(element: XmlElement, record: AlternateContentRecord): void {
  records.set(element, record);
  for (const inner of element.getElementsByTagName('*')) records.set(inner, record);
}

/**
 * Notes the alternatives of a document before its reader replaces them by the ones it picks, so that a copied object
 * takes all of them along. `text` is what the document was parsed from, for a tree without source records.
 */
export function captureAC(document: XmlElement, text?: string): readonly AlternateContentRecord[] {
  const known = captured.get(document);
  if (known) return known;
  const root = document.nodeName === '#document' ? document.firstElementChild : document;
  if (!root) return NONE;
  const found: AlternateContentRecord[] = [];
  const hasAny =
    isAlternateContent(root) || root.getElementsByTagNameNS('*', 'AlternateContent').some(isAlternateContent);
  if (hasAny) {
    const waiting: [element: XmlElement, twin: XmlElement][] = [[root, text === undefined ? root : parse(text)]];
    for (let pair = waiting.pop(); pair; pair = waiting.pop()) {
      const [element, twin] = pair;
      if (isAlternateContent(element)) {
        const record = Object.freeze({ id: newId(), xml: raw(twin) });
        found.push(record);
        mark(element, record);
        continue;
      }
      const inner = element.children.flatMap((child, at): [XmlElement, XmlElement][] => {
        const other = twin.children[at];
        return other ? [[child, other]] : [];
      });
      waiting.push(...inner.reverse());
    }
  }
  const list = found.length > 0 ? Object.freeze(found) : NONE;
  captured.set(document, list);
  captured.set(root, list);
  return list;
}

/** The alternatives that the element belongs to. */
export const alternate = (element: XmlElement): AlternateContentRecord | undefined => records.get(element);

export const alternates = (document: XmlElement): readonly AlternateContentRecord[] => captured.get(document) ?? NONE;
