/*
 * Turns the 2003 kind of XML into a workbook by filling in an empty one made with the same sheet
 * names. The styles are gathered by their ID first and worked out when a column, row or cell asks
 * for them. fillSheet then goes through each sheet's columns, rows and cells, counting positions
 * on where the file leaves them out. References in formulas, names, arrays and filters go through
 * fromNumbered, since this format names cells by number.
 */
import { dateToSerial } from '../../../../src/common/number-formats/serial-dates.ts';
import { parse, type XmlElement } from '../../suite/package/xml-tree.ts';
import { digitWidth } from '../grid/metrics.ts';
import { Cell, type CellValue, type Formula, Row } from '../model/cell.ts';
import { LAST_COLUMN, LAST_ROW, parseRange, type SheetRange } from '../model/ranges.ts';
import type { Comment, Link } from '../model/rules.ts';
import type { Alignment, Border, Edge, Font, StyleChange } from '../model/style.ts';
import type { Column, DefinedName, Sheet, Workbook } from '../model/workbook.ts';
import { forgetRead } from '../read/as-read.ts';
import { damaged, spread } from '../read/sheet-data.ts';
import { type ReadOptions, readWorkbook } from '../read/workbook.ts';
import { newPackage } from '../write/new-workbook.ts';
import { fromNumbered } from './numbered-references.ts';
import { LINE_STYLES, SPREADSHEET_NS } from './xml-2003.ts';

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

const PT_TO_PX = 4 / 3;

/**
 * These helpers compare local names only, so a prefix such as "ss:" makes no difference. They take
 * undefined as well, which lets calls be nested without checks when an element is absent.
 */
const kids = (element: XmlElement | undefined, name: string): XmlElement[] =>
  element?.children.filter(({ localName }) => localName === name) ?? [];
const kid = (element: XmlElement | undefined, name: string) => kids(element, name)[0];
const value = (element: XmlElement | undefined, name: string): string | undefined =>
  element?.attributes.find(({ localName }) => localName === name)?.value;
/**
 * Undefined means that the attribute is absent, so callers can tell this from 0 and put in their
 * own default. Text that is no number gives NaN.
 */
const number = (element: XmlElement | undefined, name: string): number | undefined => {
  const text = value(element, name);
  return text === undefined ? undefined : Number(text);
};
/**
 * Only the number 1 counts as set; "0", "true" and an absent attribute all give false.
 */
const flag = (element: XmlElement | undefined, name: string): boolean => number(element, name) === 1;

/** Some programs write their formats by name. */
const CODES: Readonly<Record<string, string>> = {
  'General Number': 'General',
  'General Date': 'm/d/yyyy h:mm',
  'Short Date': 'm/d/yyyy',
  'Medium Date': 'd-mmm-yy',
  'Long Date': 'dddd, mmmm dd, yyyy',
  'Short Time': 'h:mm',
  'Medium Time': 'h:mm AM/PM',
  'Long Time': 'h:mm:ss AM/PM',
  Currency: '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)',
  'Euro Currency': '[$€-2] #,##0.00_);[Red]\\([$€-2] #,##0.00\\)',
  Fixed: '0.00',
  Standard: '#,##0.00',
  Percent: '0.00%',
  Scientific: '0.00E+00',
  'Yes/No': '"Yes";"Yes";"No"',
  'True/False': '"True";"True";"False"',
  'On/Off': '"On";"On";"Off"',
};

/**
 * Only six hex digits after "#" are taken. A word in place of a colour gives undefined, and the
 * style then names no colour.
 */
const color = (element: XmlElement | undefined) => {
  const rgb = value(element, 'Color');
  return rgb && /^#[\da-f]{6}$/i.test(rgb) ? { rgb: rgb.toUpperCase() } : undefined;
};

/**
 * The file gives a line as a name and a weight, and LINE_STYLES is searched backwards for the
 * style that has both. "Double" matches by name alone, whatever its weight. A pair not in the
 * table gives undefined, and changeOf then skips that border.
 */
function edgeOf(element: XmlElement): Edge | undefined {
  const [name, weight] = [value(element, 'LineStyle'), number(element, 'Weight') ?? 0];
  const found = Object.entries(LINE_STYLES).find(
    ([, [one, own]]) => one === name && (own === weight || one === 'Double'),
  );
  const ink = color(element);
  return found && { style: found[0], ...(ink && { color: ink }) };
}

/**
 * Gathers what one Style element says, and nothing more: groups and settings that the file leaves
 * out stay out of the result, so that they come from the base style that styleOf puts this on.
 */
function changeOf(element: XmlElement): StyleChange {
  const [align, font, interior] = ['Alignment', 'Font', 'Interior'].map((name) => kid(element, name));
  const code = value(kid(element, 'NumberFormat'), 'Format');
  const border: Mutable<Border> = {};
  for (const line of kids(kid(element, 'Borders'), 'Border')) {
    const edge = edgeOf(line);
    const position = value(line, 'Position') ?? '';
    if (!edge) continue;
    // Both diagonals share a single edge, with a flag for each direction. If the file has the two
    // with different looks, the later one gives the look of both.
    if (position.startsWith('Diagonal')) {
      border.diagonal = edge;
      border[position === 'DiagonalLeft' ? 'diagonalDown' : 'diagonalUp'] = true;
    } else border[position.toLowerCase() as 'left'] = edge;
  }
  // The file writes "Left" where the model has "left". Only the first letter is changed, so
  // "CenterAcrossSelection" becomes "centerAcrossSelection", which is the spelling that the
  // replacement in the next line looks for.
  const lower = (text: string | undefined) => text && text[0]?.toLowerCase() + text.slice(1);
  const across = lower(value(align, 'Horizontal'))?.replace('centerAcrossSelection', 'centerContinuous');
  const down = lower(value(align, 'Vertical'));
  const [ink, ground, underline] = [color(font), color(interior), value(font, 'Underline')];
  const raised = lower(value(font, 'VerticalAlign'));
  // Text set upright letter by letter has no angle of its own; the model marks it with 255 in the
  // field for the rotation.
  const rotation = flag(align, 'VerticalText') ? 255 : number(align, 'Rotate');
  const protection = kid(element, 'Protection');
  return {
    ...(align && {
      align: {
        ...(across && across !== 'automatic' && { h: across as NonNullable<Alignment['h']> }),
        ...(down && down !== 'automatic' && down !== 'bottom' && { v: down as NonNullable<Alignment['v']> }),
        ...(flag(align, 'WrapText') && { wrap: true }),
        ...(flag(align, 'ShrinkToFit') && { shrink: true }),
        ...(number(align, 'Indent') && { indent: number(align, 'Indent') }),
        ...(rotation && { rotation }),
      },
    }),
    ...(font && {
      font: {
        ...(value(font, 'FontName') && { name: value(font, 'FontName'), scheme: undefined }),
        ...(number(font, 'Size') && { sz: number(font, 'Size') }),
        ...(ink && { color: ink }),
        ...(flag(font, 'Bold') && { b: true }),
        ...(flag(font, 'Italic') && { i: true }),
        ...(flag(font, 'StrikeThrough') && { strike: true }),
        ...(underline && underline !== 'None' && { u: underline.startsWith('Double') ? 'double' : 'single' }),
        ...((raised === 'superscript' || raised === 'subscript') && { va: raised }),
      } satisfies { [K in keyof Font]?: Font[K] | undefined },
    }),
    ...(ground && value(interior, 'Pattern') !== 'None' && { fill: { pattern: 'solid', fg: ground } }),
    ...(Object.keys(border).length > 0 && { border }),
    ...(code !== undefined && { code: CODES[code] ?? code }),
    ...(protection && {
      locked: value(protection, 'Protected') !== '0',
      hidden: flag(protection, 'HideFormula'),
    }),
  };
}

/**
 * The Type attribute decides how the text is read. A cell without Data is null, and a type not
 * listed here keeps its text.
 */
function valueOf(data: XmlElement | undefined, date1904: boolean): CellValue {
  if (!data) return null;
  const text = data.textContent;
  switch (value(data, 'Type')) {
    case 'Number':
      return Number(text);
    case 'Boolean':
      return text === '1';
    case 'Error':
      return { e: text };
    case 'DateTime': {
      // The time may be missing, and its parts then count as 0. A time becomes a fraction of a
      // day: T06:00:00 is 21600 seconds, and 21600 / 86400 adds 0.25 to the serial number of the
      // date. Text in another form is kept as text.
      const [, y, m, d, h = 0, min = 0, s = 0] = /^(\d+)-(\d+)-(\d+)(?:T(\d+):(\d+):([\d.]+))?/.exec(text) ?? [];
      if (y === undefined) return text;
      const time = (Number(h) * 3600 + Number(min) * 60 + Number(s)) / 86_400;
      return dateToSerial(Number(y), Number(m), Number(d), date1904) + time;
    }
    default:
      return text;
  }
}

/** A workbook of the 2003 kind of XML; null for other XML. */
export function readXml2003(text: string, options: ReadOptions): Workbook | null {
  const root = parse(text, { keepWhitespace: true });
  if (root.localName !== 'Workbook' || root.namespaceURI !== SPREADSHEET_NS) return null;
  const entries = kids(root, 'Worksheet');
  // One sheet is made for each Worksheet element in the same order, which is why the loop below
  // can pair them by index.
  const wb = readWorkbook(
    newPackage(entries.map((entry) => value(entry, 'Name') ?? 'Sheet')),
    options,
  ) as Mutable<Workbook>;
  // This has to be set before the sheets are filled, because fillSheet hands it to valueOf for
  // each date.
  wb.date1904 = kid(kid(root, 'ExcelWorkbook'), 'Date1904') !== undefined;
  const styles = new Map<string, number>();
  const ground = new Map(kids(kid(root, 'Styles'), 'Style').map((style) => [value(style, 'ID') ?? '', style]));
  // Gives the number of a style in the workbook, making it at first use and remembering it in
  // styles. A style is put on top of its Parent, or on "Default" if it names none; "Default"
  // itself starts from style 0. An ID that the file doesn't define gives 0.
  const styleOf = (id: string | undefined): number => {
    const known = styles.get(id ?? 'Default');
    if (known !== undefined) return known;
    const element = ground.get(id ?? 'Default');
    if (!element) return 0;
    const parent = value(element, 'Parent');
    const base = id === undefined || id === 'Default' ? 0 : styleOf(parent ?? undefined);
    const made = wb.styles.changed(base, changeOf(element));
    styles.set(id ?? 'Default', made);
    return made;
  };
  for (const [i, entry] of entries.entries()) {
    const sheet = wb.sheets[i];
    if (sheet) fillSheet(sheet, entry, styleOf);
  }
  // Names belong to no cell, so relative references in them are counted from A1. An absolute one
  // such as R2C3 becomes $C$2.
  wb.names = kids(kid(root, 'Names'), 'NamedRange').map((entry): DefinedName => ({
    name: value(entry, 'Name') ?? '',
    text: fromNumbered((value(entry, 'RefersTo') ?? '').replace(/^=/, ''), 0, 0),
    ...(flag(entry, 'Hidden') && { hidden: true }),
  }));
  // Without a selected sheet findIndex gives -1, which the next line turns into the first sheet.
  const selected = entries.findIndex((entry) => kid(kid(entry, 'WorksheetOptions'), 'Selected'));
  wb.active = Math.max(0, selected);
  forgetRead(wb);
  return wb;
}

function fillSheet(target: Sheet, entry: XmlElement, styleOf: (id: string | undefined) => number): void {
  const sheet = target as Mutable<Sheet>;
  const { wb } = sheet;
  const table = kid(entry, 'Table');
  const merges: SheetRange[] = [];
  const links: Link[] = [];
  const comments: Comment[] = [];
  const columns: Column[] = [];
  let next = 0;
  for (const column of kids(table, 'Column')) {
    // Index counts from 1 and the model from 0. Index 2 with Span 2 gives c1 = 1 and c2 = 3, and a
    // following column without an Index starts at 4.
    const c1 = (number(column, 'Index') ?? next + 1) - 1;
    const c2 = c1 + (number(column, 'Span') ?? 0);
    const [points, s] = [number(column, 'Width'), styleOf(value(column, 'StyleID'))];
    // Widths are points in the file and digits in the model: 48 points are 64 pixels, which are
    // then divided by the width of a digit.
    const width = points === undefined ? undefined : (points * PT_TO_PX) / digitWidth(wb);
    columns.push({
      c1,
      c2,
      ...(width !== undefined && { width, customWidth: true }),
      ...(flag(column, 'Hidden') && { hidden: true }),
      ...(s && { s }),
    });
    next = c2 + 1;
  }
  // Starting at -1 makes a first row without an Index row 0, as (-1 + 2) - 1 is 0. Cells are
  // counted the same way below.
  let r = -1;
  for (const line of kids(table, 'Row')) {
    r = (number(line, 'Index') ?? r + 2) - 1;
    if (r > LAST_ROW) throw damaged();
    const row = new Row();
    const id = value(line, 'StyleID');
    Object.assign(row, {
      height: number(line, 'Height'),
      customHeight: value(line, 'AutoFitHeight') === '0',
      hidden: flag(line, 'Hidden'),
      s: id === undefined ? undefined : styleOf(id),
    });
    sheet.rows[r] = row;
    let c = -1;
    for (const element of kids(line, 'Cell')) {
      c = (number(element, 'Index') ?? c + 2) - 1;
      const range = {
        r1: r,
        c1: c,
        r2: r + (number(element, 'MergeDown') ?? 0),
        c2: c + (number(element, 'MergeAcross') ?? 0),
      };
      // Checked before anything is stored, so that a merge reaching beyond the sheet is refused as
      // damaged.
      if (range.r2 > LAST_ROW || range.c2 > LAST_COLUMN) throw damaged();
      if (range.r2 > r || range.c2 > c) merges.push(range);
      const text = value(element, 'Formula')?.replace(/^=/, '');
      const span = value(element, 'ArrayRange');
      // The range is given relative to this cell: RC:R[2]C in A1 becomes A1:A3. Dollar signs of
      // absolute references are taken out before parsing.
      const array = span === undefined ? null : parseRange(fromNumbered(span, r, c).replaceAll('$', ''));
      const formula: Formula | null =
        text === undefined ? null : { text: fromNumbered(text, r, c), r, c, ...(array && { array }) };
      const own = value(element, 'StyleID');
      // A cell without a style of its own takes that of its row, then that of its column, then 0.
      const style =
        own === undefined ? (row.s ?? columns.find(({ c1, c2 }) => c >= c1 && c <= c2)?.s ?? 0) : styleOf(own);
      row.cells[c] = new Cell(valueOf(kid(element, 'Data'), wb.date1904), style, formula);
      const target = value(element, 'HRef');
      if (target) links.push({ range, ...(target.startsWith('#') ? { place: target.slice(1) } : { url: target }) });
      const comment = kid(element, 'Comment');
      if (comment)
        comments.push({ r, c, author: value(comment, 'Author') ?? '', text: kid(comment, 'Data')?.textContent ?? '' });
      // The cells under a merge aren't listed in the file. After one at column 1 with MergeAcross
      // 2, the next cell without an Index is at column 4.
      c = range.c2;
    }
    // Span counts further rows after this one, and the next row without an Index comes after them.
    r += number(line, 'Span') ?? 0;
  }
  // Arrays are spread only when all rows are read: done earlier, a later row would replace the one
  // holding the spread cells. The list of cells is complete before the loop starts, so cells added
  // by spread aren't visited.
  for (const { f } of sheet.rows.flatMap((row) => row?.cells ?? []).flatMap((cell) => cell ?? [])) {
    if (f?.array) spread(sheet.rows, f);
  }
  const options = kid(entry, 'WorksheetOptions');
  // An absent element and text that is no number both count as 0.
  const count = (name: string) => Number(kid(options, name)?.textContent ?? 0) || 0;
  const visible = kid(options, 'Visible')?.textContent;
  if (visible === 'SheetHidden') sheet.state = 'hidden';
  if (visible === 'SheetVeryHidden') sheet.state = 'veryHidden';
  const isFrozen = kid(options, 'FreezePanes') !== undefined;
  sheet.view = {
    ...sheet.view,
    gridLines: kid(options, 'DoNotDisplayGridlines') === undefined,
    ...(isFrozen && { frozen: { rows: count('SplitHorizontal'), columns: count('SplitVertical') } }),
  };
  const layout = kid(kid(options, 'PageSetup'), 'Layout');
  sheet.page = { ...sheet.page, landscape: value(layout, 'Orientation') === 'Landscape' };
  const filter = value(kid(entry, 'AutoFilter'), 'Range');
  // A filter has no cell to start from, so it is read from A1: R1C1:R10C3 becomes A1:C10.
  const range = filter === undefined ? null : parseRange(fromNumbered(filter, 0, 0).replaceAll('$', ''));
  if (range) sheet.filter = { range, columns: new Map() };
  Object.assign(sheet, { merges, links, comments, columns });
}
