/*
 * Supplies table styles for ids that a document may name without defining. An id found in the map
 * yields a banded style built around one theme colour, and the grid id yields plain lines without
 * fills. Each style is built on first request and then kept, so callers share one object and must
 * not change it.
 */
import type { Color, Line, TablePartStyle, TableStyle } from '../model.ts';
import { shownColor } from '../read/colors.ts';

/** The styles that files name without holding them, by their ids, each with the colour that it is in. */
const MEDIUM: Readonly<Record<string, string>> = {
  '{073A0DAA-6AF3-43AB-8588-CEC1D06C72B9}': 'dk1',
  '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}': 'accent1',
  '{21E4AEA4-8DFA-4A89-87EB-49C32662AFE0}': 'accent2',
  '{F5AB1C69-6EDB-4FF4-983F-18BD219EF322}': 'accent3',
  '{00A15C55-8517-42AA-B614-E9B94910E393}': 'accent4',
  '{7DF18680-E054-41AD-8BC1-D1AEF772440D}': 'accent5',
  '{93296810-A885-4BE3-A3E7-6D5BEEA58F35}': 'accent6',
};
const GRID = '{5940675A-B579-460E-94D1-54222C63F5DA}';

/** The style of new tables. */
export const STANDARD_TABLE_STYLE = '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}';

function themeColor(scheme: string, tint?: number): Color {
  // Tints come in as percentages and are stored in thousandths of a percent, so 40 becomes 40000.
  // The reference stays beside the resolved colour, so that the theme colour is still known.
  const ref = { scheme, ...(tint !== undefined && { mods: [{ name: 'tint', val: tint * 1000 }] }) };
  return { c: shownColor({ c: '', ref }), a: 1, ref };
}

const solid = (scheme: string, tint?: number) => ({ t: 'solid' as const, ...themeColor(scheme, tint) });
const line = (scheme: string, w: number): Line => ({ ...themeColor(scheme), w, dash: 'solid' });

const allSides = (border: Line) => ({
  l: border,
  t: border,
  r: border,
  b: border,
  insideH: border,
  insideV: border,
});

function medium(scheme: string): TableStyle {
  const strong: TablePartStyle = { fill: solid(scheme), text: { b: true, fill: solid('lt1') } };
  const band: TablePartStyle = { fill: solid(scheme, 40) };
  return {
    wholeTbl: { fill: solid(scheme, 20), borders: allSides(line('lt1', 1)), text: { fill: solid('dk1') } },
    band1H: band,
    band1V: band,
    firstCol: strong,
    lastCol: strong,
    firstRow: { ...strong, borders: { b: line('lt1', 3) } },
    lastRow: { ...strong, borders: { t: line('lt1', 3) } },
  };
}

const made = new Map<string, TableStyle>();

/** A style that every program knows by its id. */
export function commonTableStyle(id: string | undefined): TableStyle | undefined {
  const scheme = MEDIUM[id ?? ''];
  // Unknown ids leave here, before the cache is touched, so it holds only styles that exist.
  if (id === undefined || (!scheme && id !== GRID)) return undefined;
  const known = made.get(id) ?? (scheme ? medium(scheme) : { wholeTbl: { borders: allSides(line('tx1', 1)) } });
  made.set(id, known);
  return known;
}
