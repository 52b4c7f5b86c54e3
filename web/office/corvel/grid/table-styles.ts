/*
 * Works out which overlays a table's named style lays over a cell. tableOverlays finds the table
 * around the cell, lookOf turns the style's name into a look and keeps it, and overlaysIn picks
 * the parts of that look which apply there. Colours stay theme indexes with tints, so a look
 * depends on the name alone and can serve any workbook. The kept looks are shared between calls,
 * so callers must not change the overlays they receive.
 */
import { contains } from '../model/ranges.ts';
import type { Border, Color, Edge, Overlay } from '../model/style.ts';
import type { Table } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';

/** What a table's style says of its parts. */
interface TableLook {
  whole?: Overlay;
  header?: Overlay;
  totals?: Overlay;
  firstColumn?: Overlay;
  stripe?: Overlay;
  columnStripe?: Overlay;
}

const solid = (color: Color): Overlay['fill'] => ({ pattern: 'solid', fg: color });
const edge = (style: string, color: Color): Edge => ({ style, color });
const around = (line: Edge): Border => ({ left: line, right: line, top: line, bottom: line });
const [WHITE, BLACK]: [Color, Color] = [{ theme: 0 }, { theme: 1 }];
const BOLD = { b: true };

/**
 * The 60 built-in styles are seven colours of a dozen designs: the number's remainder is the colour, black and white first
 * and then the theme's six accents.
 */
function designOf(kind: string, number: number): TableLook {
  // Subtracting 1 first puts number 1 at colour 0 of design 0. Medium 9 gives remainder 1 and
  // quotient 1, which is theme colour 4 in the second design; remainders 1 to 6 reach theme
  // colours 4 to 9.
  const accent = (number - 1) % 7;
  const color: Color = accent === 0 ? BLACK : { theme: 3 + accent };
  // A negative tint darkens and a positive one lightens, so the black variant gets its pale grey
  // from white, and the others from their own accent.
  const pale: Color = accent === 0 ? { theme: 0, tint: -0.15 } : { ...color, tint: 0.8 };
  const design = Math.floor((number - 1) / 7);
  const line = edge('thin', color);
  if (kind === 'Light') {
    if (design === 0) {
      const text = { font: { color } };
      return {
        whole: { ...text, border: { top: line, bottom: line } },
        header: { font: { ...BOLD, color }, border: { bottom: line } },
        totals: { font: { ...BOLD, color }, border: { top: line } },
        stripe: { fill: solid(pale) },
      };
    }
    const stripe = design === 1 ? { border: { top: line, bottom: line } } : { fill: solid(pale) };
    return {
      whole: { border: around(line) },
      header:
        design === 1
          ? { fill: solid(color), font: { ...BOLD, color: WHITE } }
          : { font: BOLD, border: { bottom: edge('medium', color) } },
      totals: { font: BOLD, border: { top: edge('double', color) } },
      stripe,
    };
  }
  if (kind === 'Medium') {
    const header = { fill: solid(color), font: { ...BOLD, color: WHITE } };
    const soft: Color = accent === 0 ? { theme: 0, tint: -0.35 } : { ...color, tint: 0.4 };
    if (design === 0) {
      const light = edge('thin', soft);
      return {
        whole: { border: { ...around(light) } },
        header,
        totals: { font: BOLD, border: { top: edge('double', color) } },
        stripe: { fill: solid(pale) },
      };
    }
    if (design === 1) {
      const white = edge('thin', WHITE);
      const middle: Color = accent === 0 ? { theme: 0, tint: -0.35 } : { ...color, tint: 0.6 };
      return {
        whole: { fill: solid(pale), border: around(white) },
        header,
        totals: header,
        firstColumn: header,
        stripe: { fill: solid(middle) },
        columnStripe: { fill: solid(middle) },
      };
    }
    if (design === 2) {
      return {
        whole: { border: { top: edge('medium', BLACK), bottom: edge('medium', BLACK) } },
        header,
        totals: { font: BOLD, border: { top: edge('double', BLACK) } },
        firstColumn: header,
        stripe: { fill: solid({ theme: 0, tint: -0.15 }) },
      };
    }
    // Higher designs all end here, so Medium 22 and Medium 28 differ in colour alone.
    return {
      whole: { fill: solid(pale), border: around(edge('thin', soft)) },
      header: { font: BOLD },
      totals: { font: BOLD, border: { top: edge('medium', color) } },
      stripe: { fill: solid(accent === 0 ? { theme: 0, tint: -0.35 } : { ...color, tint: 0.6 }) },
    };
  }
  const dark: Color = accent === 0 ? { theme: 1, tint: 0.45 } : { ...color, tint: -0.25 };
  return {
    whole: { fill: solid(accent === 0 ? { theme: 1, tint: 0.25 } : color), font: { color: WHITE } },
    header: { fill: solid(BLACK), font: { ...BOLD, color: WHITE } },
    totals: { fill: solid(dark), font: { ...BOLD, color: WHITE } },
    firstColumn: { fill: solid(dark), font: BOLD },
    stripe: { fill: solid(dark) },
  };
}

const looks = new Map<string, TableLook>();

function lookOf(name: string | undefined): TableLook {
  const known = looks.get(name ?? '');
  if (known) return known;
  // A missing name, or one of another form, matches nothing and leaves kind undefined. The result
  // is an empty look, which is kept under that name as well.
  const [, kind, number] = /^TableStyle(Light|Medium|Dark)(\d+)$/.exec(name ?? '') ?? [];
  const look = kind ? designOf(kind, Number(number)) : {};
  looks.set(name ?? '', look);
  return look;
}

/** What the tables of a sheet lay over a cell; the most important last. */
export function tableOverlays(sheet: Sheet, r: number, c: number): Overlay[] {
  // The first table that contains the cell decides alone; looks of several tables are not
  // combined.
  for (const table of sheet.tables) if (contains(table.range, r, c)) return overlaysIn(table, r, c);
  return [];
}

function overlaysIn({ range, headerRow, totalsRow, style }: Table, r: number, c: number): Overlay[] {
  const look = lookOf(style.name);
  // Counts from the first row below the header. With a header at r1 = 4, row 4 gives -1, row 5
  // gives 0 and takes a stripe, and row 6 gives 1 and takes none. Without a header the count
  // starts at r1, so it is not negative inside the range.
  const row = r - range.r1 - (headerRow ? 1 : 0);
  const parts = [look.whole];
  if (row < 0) parts.push(look.header);
  else if (totalsRow && r === range.r2) parts.push(look.totals);
  else {
    // The order of these pushes is the order of precedence: row stripes come after column stripes,
    // and the end columns after both.
    if (style.columnStripes && (c - range.c1) % 2 === 0) parts.push(look.columnStripe ?? look.stripe);
    if (style.rowStripes && row % 2 === 0) parts.push(look.stripe);
    if (style.firstColumn && c === range.c1) parts.push(look.firstColumn ?? { font: BOLD });
    // TableLook has no part for the last column, so it borrows the look of the first, or plain
    // bold.
    if (style.lastColumn && c === range.c2) parts.push(look.firstColumn ?? { font: BOLD });
  }
  return parts.filter((part) => part !== undefined);
}
