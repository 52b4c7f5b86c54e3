/*
 * Writes a range of cells as an HTML table and reads copied tables back into a grid. On the way
 * out a cell carries its shown text, its look as inline CSS and, in extra attributes, the value
 * behind the text. On the way in those attributes are used when their format is one that can be
 * read, and otherwise the caller gets the text without a value. Merged cells travel as row and
 * column spans, which the reader spreads over the grid again.
 */
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { hexToRgb, rgbToHex } from '../../suite/core/color.ts';
import { esc } from '../../suite/core/text.ts';
import { hexOf } from '../model/colors.ts';
import type { SheetRange } from '../model/ranges.ts';
import { shownText } from '../model/shown-text.ts';
import type { StyleChange } from '../model/style.ts';
import type { Sheet } from '../model/workbook.ts';

/** Cells as a table for other programs. */
export function htmlOf(sheet: Sheet, range: SheetRange): string {
  const rows: string[] = [];
  for (let { r1: r } = range; r <= range.r2; r++) {
    if (sheet.rows[r]?.hidden || sheet.rows[r]?.filtered) continue;
    const cells: string[] = [];
    for (let { c1: c } = range; c <= range.c2; c++) {
      const merge = sheet.merges.find(({ r1, c1, r2, c2 }) => r >= r1 && r <= r2 && c >= c1 && c <= c2);
      // HTML expects a merged cell once, at its top left corner; writing the covered ones too
      // would push the rest of the row to the right.
      if (merge && (merge.r1 !== r || merge.c1 !== c)) continue;
      const spans = merge ? ` rowspan="${merge.r2 - r + 1}" colspan="${merge.c2 - c + 1}"` : '';
      // Line breaks are put in after escaping, which would otherwise turn their tags into visible
      // text.
      cells.push(
        `<td${spans}${dataOf(sheet, r, c)} style="${cssOf(sheet, r, c)}">${esc(shownText(sheet, r, c)).replaceAll('\n', '<br>')}</td>`,
      );
    }
    rows.push(`<tr>${cells.join('')}</tr>`);
  }
  return `<table style="border-collapse:collapse">${rows.join('')}</table>`;
}

/** What a cell holds, of which its text may show only a part. The attributes are those of other spreadsheets. */
function dataOf(sheet: Sheet, r: number, c: number): string {
  // Empty cells, booleans and errors get no attributes, so their shown text is all that travels.
  const v = sheet.get(r, c)?.v;
  const { code } = sheet.styleOf(r, c);
  const isText = typeof v === 'string';
  // In the other system, the same number means another day.
  if (!isText && (typeof v !== 'number' || (sheet.wb.date1904 && isDate(code)))) return '';
  // FORMAT below must accept this beginning, or tables copied from here would lose their numbers
  // when pasted. General leaves the code empty, which reads back as no code at all.
  const format = ` sdnum="1033;0;${code === 'General' ? '' : esc(code)}"`;
  return isText ? ` x:str${code === '@' ? format : ''}` : ` sdval="${v}"${format}`;
}

function cssOf(sheet: Sheet, r: number, c: number): string {
  const { font, fill, align } = sheet.styleOf(r, c);
  const [color, background] = [
    hexOf(sheet.wb, font.color),
    'pattern' in fill && fill.pattern === 'solid' ? hexOf(sheet.wb, fill.fg) : null,
  ];
  // HTML aligns to the left by default, so a number without an alignment of its own is sent as
  // right-aligned.
  const isNumber = typeof sheet.get(r, c)?.v === 'number';
  const rules = [
    font.sz && `font-size:${font.sz}pt`,
    font.b && 'font-weight:bold',
    font.i && 'font-style:italic',
    (font.u || font.strike) &&
      `text-decoration:${[font.u && 'underline', font.strike && 'line-through'].filter(Boolean).join(' ')}`,
    color && `color:${color}`,
    background && `background:${background}`,
    (align.h || isNumber) && `text-align:${align.h === 'center' || align.h === 'left' ? align.h : 'right'}`,
  ];
  return rules.filter(Boolean).join(';');
}

export interface PastedCell {
  text: string;
  /** Where the table says what the text shows: the whole number, or a text that is none, whatever it looks like. */
  value?: number | string;
  /**
   * How many rows and columns it spans. Both are 0 in a place that another cell covers.
   */
  rows: number;
  columns: number;
  format: StyleChange;
}

/** The cells of a copied table by row and column. Null when there is no table in it. */
export function cellsOf(html: string): (PastedCell | undefined)[][] | null {
  // A document that is only parsed runs nothing and loads nothing.
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table');
  if (!table) return null;
  const grid: (PastedCell | undefined)[][] = [];
  for (const [r, row] of Array.from(table.rows).entries()) {
    // The row may be there already, begun by a cell above that spans into it.
    grid[r] ??= [];
    let c = 0;
    for (const element of row.cells) {
      // Nothing else moves c on: this passes the cell just written as well as places taken from
      // above. Below a first cell that spans two rows, the next row's first element lands in
      // column 1.
      while (grid[r]?.[c]) c++;
      // A span is cut at the table's end: 5 rows, begun in the second of three, count as 2.
      const [rows, columns] = [Math.min(element.rowSpan || 1, table.rows.length - r), element.colSpan || 1];
      const text = textOf(element);
      const { value, code } = valueOf(element, text);
      const format = { ...formatOf(element), ...(code && { code }) };
      const cell = { text, rows, columns, format, ...(value !== undefined && { value }) };
      for (let i = 0; i < rows; i++) {
        for (let j = 0; j < columns; j++) {
          grid[r + i] ??= [];
          const line = grid[r + i];
          // Covered places share the format object of their cell, so changing it in one would
          // change it in all of them.
          if (line) line[c + j] = i || j ? { text: '', rows: 0, columns: 0, format } : cell;
        }
      }
    }
  }
  return grid;
}

/** A format that is written as files have it. Some languages have letters of their own. */
const FORMAT = /^(?:1033|2052);(?:(?:0|1033|2052)?;(.*))?$/s;

/** What the table says of a cell besides its text. */
function valueOf(element: HTMLTableCellElement, text: string): { value?: number | string; code?: string } {
  const [format, code = ''] = FORMAT.exec(element.getAttribute('sdnum') ?? '') ?? [];
  // An empty attribute has to become NaN here, since Number('') is 0 and would pass for a value.
  const number = Number(element.getAttribute('sdval') || Number.NaN);
  // A number counts only beside a format that can be read. Without one, nothing would tell that
  // 46086 is meant as a day.
  if (format !== undefined && !Number.isNaN(number)) return { value: number, ...(code && { code }) };
  if (code === '@') return { value: text, code };
  return element.hasAttribute('x:str') ? { value: text } : {};
}

function textOf(element: HTMLElement): string {
  // Works on a copy, because formatOf looks for br elements in the same cell afterwards to decide
  // on wrapping.
  const copy = element.cloneNode(true) as HTMLElement;
  // The mark keeps real breaks apart from line ends in the HTML source, which are mere blanks and
  // become a space.
  for (const br of copy.querySelectorAll('br')) br.replaceWith('\u2028');
  const text = copy.textContent.replaceAll(/\s+/g, (blank) => (blank.includes('\u2028') ? '\n' : ' '));
  return text.trim().replaceAll('\u2028', '\n').replaceAll('\u00a0', ' ');
}

/**
 * Reads rgb() and hex colours. Names such as red, and an empty value, give undefined, and the cell
 * then gets no colour.
 */
function colorOf(value: string): { rgb: string } | undefined {
  const [, r, g, b] = /rgba?\((\d+),\s*(\d+),\s*(\d+)/.exec(value) ?? [];
  if (r !== undefined) return { rgb: rgbToHex(Number(r), Number(g), Number(b)) };
  return /^#(?:[\da-f]{3}|[\da-f]{6})$/i.test(value) ? { rgb: rgbToHex(...hexToRgb(value)) } : undefined;
}

/**
 * A white background and left alignment leave no trace in the result, while font and align are
 * there even when empty.
 */
function formatOf(element: HTMLTableCellElement): StyleChange {
  const { style } = element;
  const isBold = element.localName === 'th' || style.fontWeight === 'bold' || Number(style.fontWeight) >= 600;
  const [color, background] = [colorOf(style.color), colorOf(style.backgroundColor || element.bgColor)];
  const wholly = (tag: string) => element.children.length === 1 && element.querySelector(`:scope > ${tag}`) !== null;
  const align = style.textAlign || element.align;
  return {
    font: {
      ...((isBold || wholly('b') || wholly('strong')) && { b: true }),
      ...((style.fontStyle === 'italic' || wholly('i') || wholly('em')) && { i: true }),
      ...(color && { color }),
    },
    ...(background && background.rgb !== '#FFFFFF' && { fill: { pattern: 'solid', fg: background } }),
    align: {
      ...((align === 'center' || align === 'right') && { h: align }),
      ...(element.querySelector('br') && { wrap: true }),
    },
  };
}
