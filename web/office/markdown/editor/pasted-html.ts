import { unwrapElement } from './dom.ts';

/** More columns than anybody writes. */
const MOST_COLUMNS = 100;

/** Writes what other programs put on the clipboard in the way that the editor library reads. */
export function tidyPastedHtml(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // Code from an editor, which the library knows by this.
  if (body.querySelector<HTMLElement>(':scope > [style]')?.style.fontFamily.includes('monospace')) return html;
  for (const bold of body.querySelectorAll<HTMLElement>('b, strong')) {
    if (/^(normal|[1-5]00)$/.test(bold.style.fontWeight)) unwrapElement(bold);
  }
  for (const span of body.querySelectorAll<HTMLElement>('span[style]')) formatBySpan(span);
  for (const table of body.querySelectorAll('table')) splitMergedCells(table);
  // The library takes a single element with one block of code in it for nothing but code.
  for (let only = onlyElement(body); only?.matches('div, article, section, main'); only = onlyElement(body)) {
    unwrapElement(only);
  }
  return body.innerHTML;
}

function onlyElement(parent: Element): Element | null {
  return parent.childElementCount === 1 ? parent.firstElementChild : null;
}

/** Some word processors write formats as styles alone. */
function formatBySpan(span: HTMLElement): void {
  const { fontWeight, fontStyle, textDecorationLine } = span.style;
  if (!span.textContent.trim() || span.closest('pre, code, h1, h2, h3, h4, h5, h6')) return;
  const names = [
    (fontWeight === 'bold' || Number(fontWeight) >= 600) && 'strong',
    fontStyle === 'italic' && 'em',
    textDecorationLine.includes('line-through') && 's',
  ];
  for (const name of names) {
    if (!name || span.closest(name)) continue;
    const format = span.ownerDocument.createElement(name);
    format.append(...span.childNodes);
    span.append(format);
  }
}

/** Markdown has no merged cells: the first one keeps the text, and the others stay empty. */
function splitMergedCells(table: HTMLTableElement): void {
  const rows = [...table.rows];
  const emptyCell = (rowSpan: number) => Object.assign(table.ownerDocument.createElement('td'), { rowSpan });
  for (const row of rows) {
    for (const cell of row.cells) {
      const others = Math.min(cell.colSpan, MOST_COLUMNS) - 1;
      cell.after(...Array.from({ length: others }, () => emptyCell(cell.rowSpan)));
      cell.removeAttribute('colspan');
    }
  }
  for (const [index, row] of rows.entries()) {
    const below = rows[index + 1];
    for (const [column, cell] of [...row.cells].entries()) {
      if (cell.rowSpan > 1) below?.insertBefore(emptyCell(cell.rowSpan - 1), below.cells[column] ?? null);
      cell.removeAttribute('rowspan');
    }
  }
}
