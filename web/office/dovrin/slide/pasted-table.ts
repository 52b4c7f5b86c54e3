import { h } from '../../suite/core/dom.ts';
import { newTable } from '../../suite/drawing/edit/tables.ts';
import type { Table, TableObject } from '../../suite/drawing/model.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Size } from '../model/deck.ts';
import { plainText } from '../model/text-places.ts';

export const ROW_HEIGHT = 29;
/** More would not be legible on a slide. */
const MOST_LINES = 75;

/** The texts of the cells that were copied in a spreadsheet or a page. Null when there is anything but a table. */
export function copiedCells(html: string): string[][] | null {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const table = body.querySelector('table');
  if (!table || table.textContent.trim() !== body.textContent.trim()) return null;
  const rows = Array.from(table.rows, ({ cells }) =>
    Array.from(cells).flatMap(({ textContent, colSpan }) => [
      textContent.replace(/\s+/g, ' ').trim(),
      ...Array.from({ length: Math.min(colSpan, MOST_LINES) - 1 }, () => ''),
    ]),
  );
  const columns = Math.max(0, ...rows.map((row) => row.length));
  return rows.length * columns < 2 || Math.max(rows.length, columns) > MOST_LINES ? null : rows;
}

/** A table as other programs take it. */
export function tableHtml({ rows }: Table): string {
  const lines = rows.map(({ cells }) =>
    h(
      'tr',
      null,
      cells.flatMap(({ merged, cols, rows: down, text }) =>
        merged ? [] : [h('td', { translate: 'no', colspan: cols, rowspan: down }, plainText(text))],
      ),
    ),
  );
  return h('table', null, lines).outerHTML;
}

/** A table with these texts in the middle of a slide. */
export function tableWith(cells: readonly (readonly string[])[], id: string, slide: Size): TableObject {
  const columns = Math.max(...cells.map((row) => row.length));
  const size = { w: slide.w * 0.8, h: cells.length * ROW_HEIGHT };
  const empty = newTable(cells.length, columns, size);
  const rows = empty.rows.map((row, r) =>
    edited(row, {
      cells: row.cells.map((cell, c) => {
        const text = cells[r]?.[c];
        return text ? edited(cell, { text: { paragraphs: [{ props: {}, runs: [{ text, props: {} }] }] } }) : cell;
      }),
    }),
  );
  const place = { x: slide.w * 0.1, y: Math.max(0, (slide.h - size.h) / 2) };
  return { kind: 'table', id, name: `Table ${id}`, ...place, ...size, table: edited(empty, { rows }) };
}
