/*
 * Turns presses on a table into new column and row sizes or a range of chosen cells, and shows
 * that range in the page. Widths and heights are in points, while the heights of shown rows are
 * measured in pixels and converted. Each change makes a new table record and sets the object's own
 * size from it, so the frame and the sum of its columns and rows agree.
 */
import { N } from '../../page/i18n.ts';
import { edited } from '../../source/origins.ts';
import { drag } from '../../ui/drag.ts';
import type { Placement, TableObject } from '../model.ts';
import type { Dragging } from './drags.ts';
import { changeObjects, placesOf } from './records.ts';
import { type CellRange, ownerOf, sizeColumn, sizeRow, type TableLine, tableSize } from './tables.ts';

const POINTS_PER_PIXEL = 0.75;

/** Rows are as high as their text makes them, which only the page knows. */
function rowHeights(element: Element | null): number[] {
  return Array.from(element?.querySelectorAll('tr') ?? [], (row) => row.offsetHeight * POINTS_PER_PIXEL);
}

/**
 * Each line lies at the running sum of the sizes up to and including its own: columns of 40 and 60
 * give lines at 40 and 100.
 */
export function tableLines({ table }: TableObject, element: Element | null): TableLine[] {
  const lines = (way: TableLine['way'], sizes: readonly number[]) => {
    let at = 0;
    return sizes.map((size, index) => {
      at += size;
      return { way, index, at };
    });
  };
  return [...lines('column', table.columns), ...lines('row', rowHeights(element))];
}

/** The table with rows as high as they show; the same one when they are. */
export function withShownRows(object: TableObject, element: Element | null): TableObject {
  const heights = rowHeights(element);
  // Measured heights are whole pixels, so rounding alone can differ by up to 0.375 points; the
  // half point keeps that from counting as growth. A row that the page doesn't show counts as 0
  // and keeps its height.
  const isHigher = (h: number, i: number) => (heights[i] ?? 0) > h + 0.5;
  const { rows } = object.table;
  if (!rows.some(({ h }, i) => isHigher(h, i))) return object;
  const grown = rows.map((row, i) => (isHigher(row.h, i) ? edited(row, { h: heights[i] ?? row.h }) : row));
  const table = edited(object.table, { rows: grown });
  return edited(object, { table, ...tableSize(table) });
}

export function dragLine(editor: Dragging, press: PointerEvent, { way, index }: TableLine): void {
  // Every step is worked out from the objects as they were at the press, so the steps of one drag
  // don't add up.
  const start = editor.host.objects();
  editor.follow(press, N('Resize'), (dx, dy) => ({
    objects: changeObjects(start, editor.ids, (object) => {
      if (object.kind !== 'table') return object;
      const { columns, rows } = object.table;
      const table =
        way === 'column'
          ? sizeColumn(object.table, index, (columns[index] ?? 0) + dx)
          : sizeRow(object.table, index, (rows[index]?.h ?? 0) + dy);
      return edited(object, { table, ...tableSize(table) });
    }),
  }));
}

/** How far from its edge, in points, a table is taken hold of as a whole. */
const EDGE = 5;

/** Whether a press on a table means its cells, and not the table. */
export function isInCells(editor: Dragging, event: PointerEvent, id: string): boolean {
  const place: Placement | undefined = placesOf(editor.host.objects(), new Set([id])).get(id);
  if (!place || !(event.target instanceof Element) || !event.target.closest('[data-cell]')) return false;
  const { x, y } = editor.handles.pointAt(event);
  const [left, top] = [x - place.x, y - place.y];
  // The comparisons are strict on all four sides, so a table no more than 10 points wide or high
  // has no place that counts as its cells.
  return left > EDGE && top > EDGE && left < place.w - EDGE && top < place.h - EDGE;
}

export const cellAt = (element: Element | null): [r: number, c: number] | null => {
  // Without a cell the empty string splits into a single part, which leaves c undefined and gives
  // null.
  const [r, c] = (element?.closest<HTMLElement>('[data-cell]')?.dataset.cell ?? '').split('.').map(Number);
  return r === undefined || c === undefined ? null : [r, c];
};

/** Chooses the cells that the pointer passes over. */
export function pickCells(
  editor: Dragging,
  press: PointerEvent,
  picked: (range: CellRange) => void,
  click: () => void,
): void {
  const from = cellAt(press.target as Element);
  if (!from) return;
  drag(press, {
    capture: editor.host.drawing.layer,
    move: ({ clientX, clientY }) => {
      // The cell is looked up by position, because a captured pointer reports the capturing
      // element as its target.
      const to = cellAt(document.elementFromPoint(clientX, clientY));
      if (!to) return;
      // A drag may run up or left, so each pair is put in order: from row 3 to row 1 gives r1 = 1
      // and r2 = 3.
      const [rows, columns] = [[from[0], to[0]].sort((a, b) => a - b), [from[1], to[1]].sort((a, b) => a - b)];
      picked({ r1: rows[0] ?? 0, r2: rows[1] ?? 0, c1: columns[0] ?? 0, c2: columns[1] ?? 0 });
    },
    up: (_, { moved }) => {
      if (!moved) click();
    },
  });
  press.preventDefault();
}

/** Marks the chosen cells in the page. */
export function markCells(element: Element | null, { table }: TableObject, range: CellRange | null): void {
  const isPicked = (r: number, c: number) =>
    range !== null && r >= range.r1 && r <= range.r2 && c >= range.c1 && c <= range.c2;
  // A chosen place under a merged cell stands for the cell that covers it, so that one is marked.
  // With no range the set stays empty, and the loop below clears all marks.
  const owners = new Set<string>();
  for (const [r, { cells }] of table.rows.entries()) {
    for (const c of cells.keys()) if (isPicked(r, c)) owners.add(ownerOf(table, r, c).join('.'));
  }
  for (const cell of element?.querySelectorAll<HTMLElement>('[data-cell]') ?? []) {
    cell.classList.toggle('drawn-picked', owners.has(cell.dataset.cell ?? ''));
  }
}
