/*
 * Builds HTML and SVG elements from a tag, attributes and children, with short helpers to find and
 * empty elements. `h` and `s` share `append` for the children and differ in the function they hand
 * it: `h` passes strings through the translation, `s` leaves them as they are. Attributes are set
 * before children are added, so children follow whatever `text` or `html` put in.
 */
import { t } from '../page/i18n.ts';

export const svgNS = 'http://www.w3.org/2000/svg';

/**
 * Arrays may nest to any depth; `append` flattens them.
 */
type Child = Node | string | number | boolean | null | undefined | Child[];
type Listener = (event: never) => unknown;
type Attribute = string | number | boolean | null | undefined | Listener | Partial<CSSStyleDeclaration> | DOMStringMap;
export type Attributes = Record<string, Attribute>;

/**
 * The attributes whose strings are words for the reader; other attribute strings are set
 * untranslated.
 */
const TRANSLATED = new Set(['title', 'placeholder', 'aria-label', 'data-tip']);

/**
 * Makes an element. Its texts and labels are translated, unless `translate` is "no". `class`, `style`, `text`, `html`
 * and `dataset` set these; "onclick" and the like add a listener; null, undefined and false leave an attribute out.
 */
export function h<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attrs?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  // `translate` is also set on the element like other attributes, where browsers read it too.
  const verbatim = attrs?.translate === 'no';
  const shown = (text: string) => (verbatim ? text : t(text));
  for (const [name, value] of Object.entries(attrs ?? {})) {
    // Zero and the empty string are kept.
    if (value === null || value === undefined || value === false) continue;
    setAttribute(element, name, typeof value === 'string' && TRANSLATED.has(name) ? shown(value) : value, shown);
  }
  append(element, children, shown);
  return element;
}

function setAttribute(
  element: HTMLElement,
  name: string,
  value: NonNullable<Attribute>,
  shown: (text: string) => string,
): void {
  // The branch order matters: objects for `style` and `dataset` are copied before the last branch
  // could turn them into text. `html` is parsed as markup and not translated, "onclick" listens
  // for "click", and true becomes an empty attribute, as `disabled` needs.
  if (name === 'class') element.className = String(value);
  else if (name === 'style' && typeof value === 'object') Object.assign(element.style, value);
  else if (name === 'style') element.style.cssText = String(value);
  else if (name === 'html') element.innerHTML = String(value);
  else if (name === 'text') element.textContent = shown(String(value));
  else if (name === 'dataset' && typeof value === 'object') Object.assign(element.dataset, value);
  else if (typeof value === 'function') element.addEventListener(name.replace(/^on/, ''), value as EventListener);
  else element.setAttribute(name, value === true ? '' : String(value));
}

function append(element: Element, children: readonly Child[], shown: (text: string) => string): void {
  for (const child of children) {
    // Zero is shown as "0", and so true would appear as the word "true".
    if (child === null || child === undefined || child === false) continue;
    if (Array.isArray(child)) append(element, child, shown);
    else if (child instanceof Node) element.append(child);
    else element.append(typeof child === 'string' ? shown(child) : String(child));
  }
}

type SvgAttribute = string | number | boolean | null | undefined | Record<string, string>;

/** Makes an SVG element. Nothing of it is translated. */
export function s<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attrs?: Record<string, SvgAttribute> | null,
  ...children: (Child | Child[])[]
): SVGElementTagNameMap[K] {
  // The namespace is needed: `createElement` would make an HTML element of that name, which draws
  // no shape.
  const element = document.createElementNS(svgNS, tag);
  for (const [name, value] of Object.entries(attrs ?? {})) {
    if (value === null || value === undefined || value === false) continue;
    // Any object counts as styles here, whatever the attribute's name. Unlike in `h`, true is
    // written as "true".
    if (typeof value === 'object') Object.assign(element.style, value);
    else element.setAttribute(name, String(value));
  }
  append(element, children, (text) => text);
  return element;
}

/**
 * The first match or null. `E` is the caller's word and is not checked.
 */
export function $<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E | null {
  return root.querySelector<E>(selector);
}

/**
 * Gives a real array, so `map` and `filter` work on it.
 */
export function $$<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E[] {
  return [...root.querySelectorAll<E>(selector)];
}

/**
 * Hands back the same element, so that a call can go on with it.
 */
export function clear<E extends Element>(element: E): E {
  element.replaceChildren();
  return element;
}
