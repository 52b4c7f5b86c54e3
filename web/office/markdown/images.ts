import { resolveBrowserPath } from '../../../src/common/browser-path.ts';
import { officeHost } from '../config.ts';

const BLANK = /\s|\u200b|\u200c|\u200d|\u2060/g;

/** Lets the style sheets centre the paragraphs that hold pictures and nothing else. */
export function markImageParagraphs(root: ParentNode): void {
  for (const paragraph of root.querySelectorAll('p')) {
    const only = holdsOnlyImages(paragraph);
    if (paragraph.classList.contains('omd-image-only') !== only) paragraph.classList.toggle('omd-image-only', only);
  }
}

function holdsOnlyImages(paragraph: Element): boolean {
  let images = 0;
  for (const node of paragraph.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) {
      if (node.textContent?.replace(BLANK, '')) return false;
    } else if (node.nodeType === Node.ELEMENT_NODE) {
      const element = node as Element;
      if (element.matches('img, .vditor-image')) images++;
      else if (!element.matches('br, wbr')) return false;
    }
  }
  return images > 0;
}

/** A picture that stands alone and has a title shows that below itself. */
export function captionImages(root: ParentNode): void {
  for (const picture of root.querySelectorAll('p img[title]')) {
    const caption = picture.getAttribute('title')?.trim();
    const paragraph = picture.closest('p');
    if (!caption || !paragraph || paragraph.textContent.trim() || paragraph.querySelectorAll('img').length > 1)
      continue;
    const figure = Object.assign(document.createElement('figure'), { className: 'vditor-image' });
    const text = Object.assign(document.createElement('figcaption'), { textContent: caption });
    figure.append(...paragraph.childNodes, text);
    paragraph.replaceWith(figure);
  }
}

/** The workspace path in a picture's address, which documents hold without the access token. */
export function workspacePath(src: string, base?: string): string {
  const url = URL.parse(src, base ?? 'http://page.invalid/');
  return url?.pathname.endsWith('/api/files') ? (url.searchParams.get('path') ?? '') : '';
}

/** The address under which a document names a workspace file. */
export function filesAddress(path: string): string {
  return `/api/files?path=${encodeURIComponent(path)}`;
}

/** The path of a picture with a relative address, and nothing for any other. */
export function besideDocument(folder: string, src: string): string {
  if (!src || /^(?:[a-z][a-z\d+.-]*:|[/\\#?~])/i.test(src)) return '';
  try {
    return resolveBrowserPath(folder, decodeURIComponent(src));
  } catch {
    return resolveBrowserPath(folder, src);
  }
}

/**
 * The address at which the page can fetch the picture now; undefined when its own address will do. Relative ones are
 * looked for in the document's folder, where that is known.
 */
export function fetchableSrc(src: string, folder?: string): string | undefined {
  const path = workspacePath(src) || (folder === undefined ? '' : besideDocument(folder, src));
  return path ? officeHost().fileUrl?.(path) : undefined;
}
