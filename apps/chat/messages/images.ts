import { fileNameOf } from '../../../src/common/ref-markers.ts';

/** A workspace file, any other address, or a drawn diagram. */
export type ImageTarget = { name: string } & ({ path: string } | { url: string } | { svgXml: string });

export function svgBlob(svgXml: string): Blob {
  return new Blob([svgXml], { type: 'image/svg+xml' });
}

/** The picture that the element is, or is a part of. Icons and formulas are none. */
export function imgAt(target: Element): ImageTarget | null {
  const url = target.closest('img')?.getAttribute('src');
  if (url) {
    const address = URL.parse(url, document.baseURI);
    const path = address?.pathname.endsWith('/api/files') && address.searchParams.get('path');
    return path ? { path, name: fileNameOf(path) } : { url, name: url.split('?')[0]?.split('/').at(-1) || 'image' };
  }
  const diagram = target.closest('.diagram-box')?.querySelector('svg');
  return diagram ? { svgXml: standaloneSvg(diagram), name: 'diagram.svg' } : null;
}

/** In the page a diagram is as wide as its column; as a file it needs a size of its own. */
function standaloneSvg(diagram: SVGSVGElement): string {
  const copy = document.importNode(diagram, true);
  const { width, height } = diagram.viewBox.baseVal;
  if (width > 0 && height > 0) {
    copy.setAttribute('width', String(Math.round(width)));
    copy.setAttribute('height', String(Math.round(height)));
    copy.removeAttribute('style');
  }
  return new XMLSerializer().serializeToString(copy);
}
