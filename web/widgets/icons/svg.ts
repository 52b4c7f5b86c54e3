const SIZE = 'width="1em" height="1em"';
const STROKE = 'fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"';

/** A line icon on the 24-unit grid, drawn in the text colour. */
export function lineIcon(drawing: string): string {
  return `<svg viewBox="0 0 24 24" ${SIZE} ${STROKE} aria-hidden="true">${drawing}</svg>`;
}

/** A mark whose shapes carry their own colours. */
export function mark(drawing: string, grid = 24): string {
  return `<svg viewBox="0 0 ${grid} ${grid}" ${SIZE} aria-hidden="true">${drawing}</svg>`;
}

/** The shapes of an SVG file from an icon package, without its root, title and line breaks. */
export function drawingOf(file: string): string {
  const start = file.indexOf('>', file.indexOf('<svg')) + 1;
  return file.slice(start, file.lastIndexOf('</svg>')).replace(/<title>[^<]*<\/title>|\n */g, '');
}
