import { isAbsBrowserPath, parentBrowserPath, resolveBrowserPath } from '../../../src/common/browser-path.ts';
import { DATA_ROOT } from '../../../src/common/file-api.ts';

/**
 * Looks for the pictures of a rendered Markdown file beside that file, as other programs do. What the agent writes often
 * names them from the workspace instead: there `lookElsewhere` finds those that were not beside it.
 */
export function lookNearby(html: string, documentPath: string, fileUrl: (path: string) => string): string {
  const folder = parentBrowserPath(documentPath) ?? '.';
  if (folder === '.' || !html.includes('<img')) return html;
  const template = document.createElement('template');
  template.innerHTML = html;
  for (const picture of template.content.querySelectorAll('img')) {
    const address = picture.getAttribute('src') ?? '';
    const url = URL.parse(address, document.baseURI);
    const path = url?.pathname.endsWith('/api/files') ? url.searchParams.get('path') : null;
    if (!path || isAbsBrowserPath(path) || path.startsWith(DATA_ROOT)) continue;
    picture.dataset.elsewhere = address;
    picture.setAttribute('src', fileUrl(resolveBrowserPath(folder, path)));
  }
  return template.innerHTML;
}

export function lookElsewhere({ target }: Event): void {
  if (!(target instanceof HTMLImageElement) || !target.dataset.elsewhere) return;
  const { elsewhere } = target.dataset;
  delete target.dataset.elsewhere;
  target.src = elsewhere;
}
