/*
 * Collects the fonts, number formats, cell formats and palette of a binary workbook and turns them
 * into styles on request. Records go through add in file order, and fonts and cell formats are
 * known by their position, so none may be skipped or reordered. Cell formats stay raw and fonts
 * keep colour numbers, since the palette may follow them; style, font and color therefore give
 * final answers once all records are in.
 */
import { builtInFormats } from '../../../../../src/common/number-formats/built-in.ts';
import { hexOf } from '../../model/colors.ts';
import type { Alignment, Border, Color, Edge, Fill, Font, Style } from '../../model/style.ts';
import { textAt, u16, u32, u8, type XlsRecord } from './records.ts';

const RECORDS = { font: 0x0031, format: 0x041e, cellFormat: 0x00e0, palette: 0x0092 };

const LINES =
  'none thin medium dashed dotted thick double hair mediumDashed dashDot mediumDashDot dashDotDot mediumDashDotDot slantDashDot'.split(
    ' ',
  );
const PATTERNS = (
  'none solid mediumGray darkGray lightGray darkHorizontal darkVertical darkDown darkUp darkGrid darkTrellis ' +
  'lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis gray125 gray0625'
).split(' ');
const ACROSS = ['general', 'left', 'center', 'right', 'fill', 'justify', 'centerContinuous', 'distributed'] as const;
const DOWN = ['top', 'center', 'bottom', 'justify', 'distributed'] as const;
const UNDERLINES: Record<number, NonNullable<Font['u']>> = {
  0x01: 'single',
  0x02: 'double',
  0x21: 'singleAccounting',
  0x22: 'doubleAccounting',
};

/** The formats of a binary workbook's cells, by its own numbers. */
export class XlsFormats {
  readonly fonts: Font[] = [];
  private readonly codes = new Map<number, string>();
  private readonly cells: DataView[] = [];
  private readonly palette: string[] = [];
  private readonly builtIn: Readonly<Record<number, string>>;

  constructor(language: string) {
    this.builtIn = builtInFormats(language);
  }

  /** Takes in one of the workbook's own records. */
  add({ id, data }: XlsRecord): void {
    if (id === RECORDS.font) this.fonts.push(this.readFont(data));
    else if (id === RECORDS.format) this.codes.set(u16(data, 0), textAt(data, 2));
    else if (id === RECORDS.cellFormat) this.cells.push(data);
    else if (id === RECORDS.palette) {
      // Each entry takes four bytes, of which three are used. Entries fill the palette from number
      // 8 on, so the second one is colour 9.
      for (let i = 0; i < u16(data, 0); i++) {
        const digits = [0, 1, 2].map((part) =>
          u8(data, 2 + i * 4 + part)
            .toString(16)
            .padStart(2, '0'),
        );
        this.palette[i + 8] = `#${digits.join('').toUpperCase()}`;
      }
    }
  }

  /** A colour by its number; none for those of the system. */
  color(number: number): Color | undefined {
    const rgb = hexOf({ theme: null, palette: this.palette }, { indexed: number });
    return rgb === undefined ? undefined : { rgb };
  }

  private readFont(data: DataView): Font {
    const flags = u16(data, 2);
    const underline = UNDERLINES[u8(data, 10)];
    const raised = ([undefined, 'superscript', 'subscript'] as const)[u16(data, 8)];
    // The palette may come later, so colours are looked up when they are asked for.
    const indexed = u16(data, 4);
    // Sizes are twentieths of a point, so 280 gives 14, and a weight of 600 or more is bold.
    // Colour numbers from 64 on are left out, so such text has no colour of its own.
    return {
      name: textAt(data, 14, 1),
      sz: u16(data, 0) / 20,
      ...(u16(data, 6) >= 600 && { b: true }),
      ...(flags & 2 && { i: true }),
      ...(flags & 8 && { strike: true }),
      ...(underline && { u: underline }),
      ...(raised && { va: raised }),
      ...(indexed < 64 && { color: { indexed } }),
      ...(u8(data, 11) && { family: u8(data, 11) }),
    };
  }

  /** Fonts are counted without the fifth, which no file has. */
  font(number: number): Font {
    // Font 5 is thus at index 4 and font 6 at index 5. A number without a font falls back to Arial
    // 10.
    const font = this.fonts[number > 4 ? number - 1 : number] ?? { name: 'Arial', sz: 10 };
    const { color, ...rest } = font;
    const ink = color?.indexed === undefined ? undefined : this.color(color.indexed);
    return { ...rest, ...(ink && { color: ink }) };
  }

  style(number: number): Style | null {
    const data = this.cells[number];
    if (!data) return null;
    const [flags, format] = [u16(data, 4), u16(data, 2)];
    // The workbook's own codes go before the built-in ones, so a file can give a built-in number
    // another meaning.
    return {
      font: this.font(u16(data, 0)),
      fill: this.fill(data),
      border: this.border(u32(data, 10), u32(data, 14)),
      code: this.codes.get(format) ?? this.builtIn[format] ?? 'General',
      align: alignment(data),
      locked: (flags & 1) !== 0,
      hidden: (flags & 2) !== 0,
      quoted: (flags & 8) !== 0,
      base: 'Normal',
    };
  }

  private fill(data: DataView): Fill {
    // The pattern is in the top six bits: 0x04000000 >>> 26 is 1, solid.
    const pattern = PATTERNS[u32(data, 14) >>> 26] ?? 'none';
    // Two colours of seven bits share these bytes: 0x20c0 holds 64 in front and 65 behind.
    const [fg, bg] = [u16(data, 18) & 127, (u16(data, 18) >> 7) & 127].map((number) => this.color(number));
    if (pattern === 'none') return { pattern };
    return { pattern, ...(fg && { fg }), ...(bg && { bg }) };
  }

  /** From the two numbers that hold all of it. */
  border(first: number, second: number): Border {
    // Masks both numbers itself, so callers just shift the right bits down. A first number of 0x61
    // gives a thin left edge (1) and a double right one (6). Styles 14 and 15 have no name and
    // give no edge.
    const edge = (style: number, color: number): Edge | undefined => {
      const name = LINES[style & 15];
      const ink = this.color(color & 127);
      return name && name !== 'none' ? { style: name, ...(ink && { color: ink }) } : undefined;
    };
    const edges = {
      left: edge(first, first >>> 16),
      right: edge(first >>> 4, first >>> 23),
      top: edge(first >>> 8, second),
      bottom: edge(first >>> 12, second >>> 7),
      diagonal: edge(second >>> 21, second >>> 14),
      diagonalDown: (first >>> 30) & 1 ? true : undefined,
      diagonalUp: first >>> 31 ? true : undefined,
    };
    // Drops the undefined entries, so that a missing edge has no key at all.
    return Object.fromEntries(Object.entries(edges).filter(([, value]) => value !== undefined));
  }
}

function alignment(data: DataView): Alignment {
  const [place, turn, more] = [u8(data, 6), u8(data, 7), u8(data, 8)];
  // A place of 0x2a means centred across (2), at the bottom (2) and, through bit 8, wrapped.
  const [h, v] = [ACROSS[place & 7], DOWN[(place >> 4) & 7]];
  const [indent, reading] = [more & 15, more >> 6];
  // Defaults are left out. Turns of 91 to 180 run downwards, so 135 becomes -45, while 255 is no
  // angle and stays as it is.
  return {
    ...(h && h !== 'general' && { h }),
    ...(v && v !== 'bottom' && { v }),
    ...(place & 8 && { wrap: true }),
    ...(more & 16 && { shrink: true }),
    ...(indent && { indent }),
    ...(turn && { rotation: turn > 90 && turn !== 255 ? 90 - turn : turn }),
    ...(reading && { reading }),
  };
}
