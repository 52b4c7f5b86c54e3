import { captureAC } from '../../package/alternates.ts';
import { parse as parseStrictly } from '../../package/source-text.ts';
import { transitionalXML } from '../../package/strict.ts';
import { parse as parseTree, type XmlElement } from '../../package/xml-tree.ts';

/** The prefixes whose vocabularies the apps read. */
const UNDERSTOOD = new Set('wps wpg wp14 w14 w15 a14 wpc v o w10 mc wne m'.split(' '));
const CONTROLS = /[\0-\x08\v\f\x0e-\x1f]/g;

const wrappers = new WeakMap<XmlElement, XmlElement>();

/** The element that holds an object's place in its list: the object itself, or the alternatives that it is one of. */
export function standing(element: XmlElement): XmlElement {
  return wrappers.get(element) ?? element;
}

/** The root of a part's text, in which every set of alternatives is replaced by the one that the apps read. */
export function parse(text: string, onDocument?: (document: XmlElement) => void): XmlElement {
  const source = transitionalXML(text.charCodeAt(0) === 0xfeff ? text.slice(1) : text);
  const root = parseLeniently(source);
  const document = root.parentNode ?? root;
  onDocument?.(document);
  // Going through all elements takes longer than parsing them.
  if (source.includes('AlternateContent')) resolveAC(document, source);
  return document.firstElementChild ?? root;
}

function parseLeniently(text: string): XmlElement {
  try {
    return parseStrictly(text);
  } catch {
    return parseTree(text.replace(CONTROLS, ''), { keepWhitespace: true, source: true });
  }
}

const isUnderstood = (choice: XmlElement): boolean =>
  (choice.getAttribute('Requires') ?? '').split(/\s+/).every((prefix) => prefix === '' || UNDERSTOOD.has(prefix));

/** Of an `AlternateContent`, the branch that the apps read. */
export function chosen(alternatives: XmlElement): XmlElement | undefined {
  const choices = alternatives.children.filter(({ localName }) => localName === 'Choice');
  const fallback = alternatives.children.find(({ localName }) => localName === 'Fallback');
  return choices.find(isUnderstood) ?? fallback ?? choices[0];
}

/** Replaces alternatives by the content of the chosen one, inner ones first. */
export function resolveAC(document: XmlElement, text?: string): void {
  captureAC(document, text);
  for (const alternatives of document.getElementsByTagNameNS('*', 'AlternateContent').reverse()) {
    if (!alternatives.parentNode) continue;
    const branch = chosen(alternatives);
    const [only, ...others] = branch?.children ?? [];
    if (only && others.length === 0) wrappers.set(only, alternatives);
    alternatives.replaceWith(...(branch?.childNodes ?? []));
  }
}
