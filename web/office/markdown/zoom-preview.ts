import { percentDecode } from '../../../src/common/urls.ts';
import type { OfficeHost } from '../config.ts';
import { workspacePath } from './images.ts';

const DIAGRAM = '.language-mermaid';
const EDITING_SURFACE = '.vditor-wysiwyg, .vditor-ir, .vditor-sv';
const ZOOM_ICON =
  '<svg width="14" height="14" viewBox="0 0 16 16" fill="none" stroke="currentColor" stroke-width="1.5" aria-hidden="true">' +
  '<path d="M2 6V2h4M10 2h4v4M14 10v4h-4M6 14H2v-4"/></svg>';

type Open = NonNullable<OfficeHost['open']>;

/** Opens a document's pictures and diagrams in a window of their own, where they can be enlarged. */
export function bindZoomPreview(root: HTMLElement, open: Open | undefined, title: string): () => void {
  if (!open) return () => {};
  const released = new AbortController();
  const zoom = (event: MouseEvent) => {
    const target = zoomTarget(event.target as Element);
    if (!target) return;
    event.preventDefault();
    event.stopPropagation();
    openZoom(target, open, root.ownerDocument.baseURI);
  };
  root.addEventListener('click', zoom, { signal: released.signal });
  attachZoomButtons(root, title);
  // Diagrams are drawn late, and anew.
  const observer = new MutationObserver(() => attachZoomButtons(root, title));
  observer.observe(root, { childList: true, subtree: true });
  return () => {
    released.abort();
    observer.disconnect();
  };
}

function attachZoomButtons(root: HTMLElement, title: string): void {
  for (const diagram of root.querySelectorAll(DIAGRAM)) {
    if (!diagram.querySelector('svg') || diagram.querySelector(':scope > .omd-zoom')) continue;
    const button = root.ownerDocument.createElement('button');
    Object.assign(button, { type: 'button', className: 'omd-zoom', title, innerHTML: ZOOM_ICON });
    button.setAttribute('aria-label', title);
    diagram.append(button);
  }
}

/** The diagram whose button, or the picture that was pressed. A press in the text being edited only sets the caret. */
function zoomTarget(target: Element): Element | null {
  const button = target.closest('.omd-zoom');
  if (button) return button.closest(DIAGRAM);
  const image = target.closest('img');
  if (!image || image.closest('.vditor-toolbar')) return null;
  return image.closest(EDITING_SURFACE) && !image.closest('.vditor-preview') ? null : image;
}

function openZoom(target: Element, open: Open, base: string): void {
  if (target.localName === 'img') {
    const shown = imagePreviewTarget(target.getAttribute('src') ?? '', base);
    if (shown) open('preview', shown);
    return;
  }
  const xml = diagramSvgXml(target);
  if (!xml) return;
  const url = URL.createObjectURL(new Blob([xml], { type: 'image/svg+xml' }));
  open('preview', { url, name: 'diagram.svg' });
}

/** How the preview app is to open a picture: a workspace file by its path, any other by its address. */
export function imagePreviewTarget(src: string, base?: string) {
  if (!src) return null;
  const path = workspacePath(src, base);
  if (path) return { path, name: lastSegment(path) };
  const name = lastSegment(src.replace(/[?#].*$/s, ''));
  return { url: src, name: percentDecode(name) ?? name, dedupe: src };
}

function lastSegment(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1) || 'image';
}

/** A drawn diagram as a file of its own, in its natural size. */
export function diagramSvgXml(box?: Element | null): string {
  const svg = box?.querySelector('svg:not(.omd-zoom svg)');
  if (!svg) return '';
  const copy = svg.cloneNode(true) as SVGSVGElement;
  const [, , width = 0, height = 0] = (copy.getAttribute('viewBox') ?? '').split(/[\s,]+/).map(Number);
  if (width > 0 && height > 0) {
    copy.setAttribute('width', String(Math.round(width)));
    copy.setAttribute('height', String(Math.round(height)));
    copy.removeAttribute('style');
  }
  return new XMLSerializer().serializeToString(copy);
}
