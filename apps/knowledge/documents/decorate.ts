// What a rendered document gets beyond its Markdown.

import { percentDecode } from '../../../src/common/urls.ts';
import { runtimeAsset } from '../entries/files.ts';
import { markChapters } from '../paper/chapters.ts';

const ASSET = /^(?:\.\/)?assets\/([^/?#]+)(?:[?#].*)?$/;

/** The file that a reference such as "assets/picture.png" means. One that leads out of the entry's folder means none. */
export function assetPath(reference: string, kb: string, entryId: string): string | undefined {
  const written = ASSET.exec(reference)?.[1];
  if (written === undefined) return undefined;
  const name = percentDecode(written) ?? written;
  return /[\\/\0]/.test(name) || name === '.' || name === '..' ? undefined : runtimeAsset(kb, entryId, name);
}

interface Place {
  kb: string;
  id: string;
  fileUrl: (path: string) => string;
}

/**
 * Shows pictures that are stored with the entry. The editor turns what it shows back into Markdown, so `src` has to
 * stay.
 */
export function showAssets(root: ParentNode, { kb, id, fileUrl }: Place): void {
  for (const image of root.querySelectorAll('img')) {
    const path = assetPath(image.getAttribute('src') ?? '', kb, id);
    const srcset = path && `${fileUrl(path)} 1x`;
    if (srcset && image.srcset !== srcset) image.srcset = srcset;
  }
}

interface PreviewOptions extends Partial<Place> {
  fileUrl: (path: string) => string;
  /** Takes away the heading that only repeats the title. */
  stripTitle?: boolean;
  /** Sets the headings of chapters apart. */
  chapters?: boolean;
  openFile?: (file: { path: string; name: string }) => void;
}

/** Finishes a rendered preview, which nobody turns back into Markdown. It may be called again on the same one. */
export function finishMarkdownPreview(host: ParentNode, options: PreviewOptions): void {
  const { kb = '', id, fileUrl, openFile } = options;
  const body = host.querySelector('.omd-preview-body');
  if (!body) return;
  if (options.stripTitle) body.querySelector(':scope > h1')?.remove();
  if (options.chapters) markChapters(body);
  wrapTables(body);
  if (!id) return;
  for (const element of body.querySelectorAll('img[src], a[href]')) {
    const attribute = element.localName === 'img' ? 'src' : 'href';
    const path = assetPath(element.getAttribute(attribute) ?? '', kb, id);
    if (!path) continue;
    element.setAttribute(attribute, fileUrl(path));
    if (!(element instanceof HTMLImageElement) || !openFile) continue;
    element.style.cursor = 'zoom-in';
    element.addEventListener('click', () => openFile({ path, name: path.split('/').at(-1) ?? '' }));
  }
}

/** Wide tables scroll by themselves. */
function wrapTables(body: Element): void {
  for (const table of body.querySelectorAll('table')) {
    if (table.parentElement?.classList.contains('md-table-wrap')) continue;
    const wrap = body.ownerDocument.createElement('div');
    wrap.className = 'md-table-wrap';
    table.replaceWith(wrap);
    wrap.append(table);
  }
}
