import { svgNS } from '../core/dom.ts';
import { media } from '../files/media.ts';
import { loadImage } from '../files/read.ts';
import { dataUrl, inlineUrls } from './data-urls.ts';
import { pageStyles } from './page-styles.ts';

export interface PictureOptions {
  /** The page's size in CSS pixels, at 100 %. */
  width: number;
  height: number;
  /** Pixels of the picture for each CSS pixel. */
  scale?: number;
  background?: string;
}

/** What belongs to working on a page, not to the page. */
const NOT_PRINTED = '.no-print,.caret,.selection,.crop,script,style,template';

/**
 * Draws a page just as the browser shows it: its own elements as an SVG image, with sheets, pictures and typefaces inside.
 * Paper, thumbnails and exports all come from here.
 */
export async function pagePicture(page: HTMLElement, options: PictureOptions): Promise<HTMLCanvasElement> {
  const { width, height, scale = 2, background = '#fff' } = options;
  await media.settled();
  const [styles, content] = await Promise.all([pageStyles(page), inlinedCopy(page)]);
  const image = await loadImage(svgOf(page, content, styles, { width, height }));
  const canvas = page.ownerDocument.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The browser has no canvas to draw on');
  context.fillStyle = background;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}

function svgOf(
  page: HTMLElement,
  content: HTMLElement,
  styles: string,
  size: { width: number; height: number },
): string {
  const doc = page.ownerDocument;
  const svg = doc.createElementNS(svgNS, 'svg');
  // Rules for the root, and the variables set on it, hold for this root as well.
  for (const { name, value } of doc.documentElement.attributes) if (name !== 'xmlns') svg.setAttribute(name, value);
  svg.setAttribute('width', String(size.width));
  svg.setAttribute('height', String(size.height));
  const frame = doc.createElementNS(svgNS, 'foreignObject');
  frame.setAttribute('width', '100%');
  frame.setAttribute('height', '100%');
  const sheet = doc.createElement('style');
  sheet.textContent = styles;
  frame.append(sheet, withAncestors(page, content));
  svg.append(frame);
  // A blob: address would taint the canvas.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`;
}

/** The elements above the page, so that rules which name them still apply. They take no part in the layout. */
function withAncestors(page: HTMLElement, content: HTMLElement): HTMLElement {
  Object.assign(content.style, {
    position: 'absolute',
    inset: '0 auto auto 0',
    margin: '0',
    transform: 'none',
    boxShadow: 'none',
  });
  let outer = content;
  for (
    let parent = page.parentElement;
    parent && parent !== page.ownerDocument.documentElement;
    parent = parent.parentElement
  ) {
    const tag = parent === page.ownerDocument.body ? 'div' : parent.localName;
    const shell = page.ownerDocument.createElement(tag);
    for (const { name, value } of parent.attributes) shell.setAttribute(name, value);
    shell.style.cssText += ';display:contents !important;zoom:1 !important;transform:none !important';
    shell.append(outer);
    outer = shell;
  }
  const { font, color, lineHeight } = getComputedStyle(page.ownerDocument.body);
  const body = page.ownerDocument.createElement('div');
  Object.assign(body.style, { font, color, lineHeight });
  body.append(outer);
  return body;
}

async function inlinedCopy(page: HTMLElement): Promise<HTMLElement> {
  const copy = page.cloneNode(true) as HTMLElement;
  const drawn = page.querySelectorAll('canvas');
  for (const [i, canvas] of copy.querySelectorAll('canvas').entries()) {
    const image = page.ownerDocument.createElement('img');
    image.src = drawn[i]?.toDataURL() ?? '';
    image.style.cssText = canvas.style.cssText;
    image.className = canvas.className;
    canvas.replaceWith(image);
  }
  for (const element of copy.querySelectorAll(NOT_PRINTED)) element.remove();
  copy.removeAttribute('contenteditable');
  const pictures = copy.querySelectorAll<HTMLElement | SVGElement>('img[src],image,[style*="url("]');
  await Promise.all(Array.from(pictures, inlineElement));
  return copy;
}

async function inlineElement(element: HTMLElement | SVGElement): Promise<void> {
  for (const name of ['src', 'href', 'xlink:href']) {
    const address = element.matches('img,image') ? element.getAttribute(name) : null;
    if (!address) continue;
    const data = await dataUrl(new URL(address, element.ownerDocument.baseURI).href);
    if (data) element.setAttribute(name, data);
    else element.removeAttribute(name);
  }
  const style = element.getAttribute('style');
  if (style?.includes('url(')) element.setAttribute('style', await inlineUrls(style, element.ownerDocument.baseURI));
}
