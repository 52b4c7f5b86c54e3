import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Row } from '../model/cell.ts';
import { contains } from '../model/ranges.ts';
import { shownText } from '../model/shown-text.ts';
import type { Sheet } from '../model/workbook.ts';
import { roughWidth } from './fonts.ts';
import { cssOf, type Looks } from './looks.ts';
import { columnPixels } from './metrics.ts';
import { piecesOf, wrappedLines } from './text-lines.ts';

/** What a line takes of a row, with a little air around it. */
const LINE = 1.29;
const SIDES = 6;

const measured = new WeakMap<Row, number>();

/** The height that a row's contents ask for, in pixels at 100 %. */
export function contentHeight(sheet: Sheet, row: Row, r: number, looks: Looks): number {
  const known = row.stale ? undefined : measured.get(row);
  if (known !== undefined) return known;
  let height = Math.round(sheet.rowHeight * PX_PER_PT);
  // The usual height is made for the plain font, whatever it is.
  const plainSize = looks.of(0).font.sz ?? 11;
  for (const [c, cell] of row.cells.entries()) {
    if (!cell) continue;
    const { style, font } = looks.of(cell.s);
    const size = font.sz ?? 11;
    if (size > plainSize) height = Math.max(height, Math.round(size * PX_PER_PT * LINE));
    const { wrap, rotation } = style.align;
    if (rotation && rotation !== 255 && cell.v !== null) {
      const angle = (Math.abs(rotation) * Math.PI) / 180;
      const width = roughWidth(cssOf(looks.of(cell.s), 1), shownText(sheet, r, c, cell));
      height = Math.max(height, Math.round(width * Math.sin(angle) + size * PX_PER_PT * Math.cos(angle)) + SIDES);
    }
    if (!wrap || typeof cell.v !== 'string') continue;
    if (sheet.merges.some((merge) => contains(merge, r, c))) continue;
    const width = columnPixels(sheet.wb, sheet.column(c)?.width ?? sheet.columnWidth) - SIDES;
    const lines = wrappedLines(piecesOf(sheet.wb, shownText(sheet, r, c, cell), looks.of(cell.s), cell.rich, 1), width);
    height = Math.max(height, Math.round(lines.length * size * PX_PER_PT * 1.2) + 2);
  }
  measured.set(row, height);
  return height;
}

/** How high a row shows. Its own height counts, and without one that of its contents. */
export function shownHeight(sheet: Sheet, row: Row, r: number, looks: Looks): number {
  if (row.hidden || row.filtered) return 0;
  if (row.height !== undefined) return Math.round(row.height * PX_PER_PT);
  return contentHeight(sheet, row, r, looks);
}
