import { s } from '../../core/dom.ts';
import { media } from '../../files/media.ts';

/** A picture of the document as an element, also where the browser can't draw the file that the document holds. */
export function mediaImage(id: string, attributes: Record<string, string | number | undefined>): SVGImageElement {
  const element = s('image', { href: media.url(id), preserveAspectRatio: 'none', ...attributes });
  void media.converted(id)?.then((url) => element.setAttribute('href', url));
  return element;
}
