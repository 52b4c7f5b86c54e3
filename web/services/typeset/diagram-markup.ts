import { isWebUrl } from '../../../src/common/urls.ts';

const MAX_LENGTH = 4_000_000;
const MAX_ELEMENTS = 30_000;
const INLINE_PICTURE = /^(?:#|data:image\/(?:png|jpe?g|gif|webp)[;,])/i;

/**
 * Makes the SVG text of a diagram, in which a model or a stranger had a say, fit for the page: it fetches nothing, runs
 * nothing, and its links open elsewhere. Throws when it would hold up the page.
 */
export function diagramContent(svg: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = svg.length > MAX_LENGTH ? '' : svg;
  const elements = template.content.querySelectorAll('*');
  if (elements.length === 0 || elements.length > MAX_ELEMENTS) throw new Error('The diagram is too large');
  for (const element of elements) {
    if (element.localName === 'style' && fetchesFromOutside(element.textContent)) element.remove();
    for (const name of element.getAttributeNames()) {
      const value = element.getAttribute(name) ?? '';
      if (/^on/i.test(name) || fetchesFromOutside(value)) element.removeAttribute(name);
      if (/^(?:xlink:)?href$|^src$/i.test(name)) keepSafeAddress(element, name, value.trim());
    }
  }
  return template.content;
}

function keepSafeAddress(element: Element, name: string, address: string): void {
  if (element.localName !== 'a') {
    if (!INLINE_PICTURE.test(address)) element.removeAttribute(name);
  } else if (isWebUrl(address)) {
    element.setAttribute('target', '_blank');
    element.setAttribute('rel', 'noopener noreferrer');
  } else {
    element.removeAttribute(name);
  }
}

/** Whether a piece of CSS names anything but a part of the same drawing. */
function fetchesFromOutside(css: string): boolean {
  const plain = css.replace(/\\(?:([\da-f]{1,6})\s?|(.))/gi, (_, code: string | undefined, character: string) =>
    code ? String.fromCharCode(Number.parseInt(code, 16)) : character,
  );
  return /url\(\s*(?!["']?\s*#)|image-set\(|@import/i.test(plain);
}
