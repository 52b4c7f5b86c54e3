/*
 * Turns the settings elements of runs, paragraphs, tables, rows and cells into plain records. Each
 * kind has a table that maps a child element's name to a small function, which returns the fields
 * that the child sets. PropertyReader walks the children, merges these fields and remembers the
 * record under the element's source text. It hands itself to the functions, so theme colours,
 * fonts and nested run settings are read with the same theme and memory. Undefined fields are
 * dropped, which keeps "not set" apart from "set to off".
 */
import { at, kid, kids, present } from '../../suite/drawing/read/elements.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import type { PartPlace } from '../../suite/source/origins.ts';
import { readFrom } from '../../suite/source/origins.ts';
import { placed } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type {
  Align,
  CellProps,
  Frame,
  Indents,
  ParaProps,
  Revision,
  RowProps,
  RunProps,
  Sides,
  Spacing,
  TableLook,
  TableProps,
  Width,
} from '../model/props.ts';
import { border, bordersOf, colorAt, isOn, points, shade, valueOf, whole } from './measures.ts';

type Maybe = XmlElement | null | undefined;

/**
 * Says who made a change and when. A missing id or author becomes an empty string, a missing date
 * is left out.
 */
export function revision(element: Maybe): Revision | undefined {
  if (!element) return undefined;
  const date = at(element, 'date');
  return { id: at(element, 'id') ?? '', author: at(element, 'author') ?? '', ...(date && { date }) };
}

/** What an element's attributes say, by the element's name, as most settings are one element each. */
type Readers<Props> = Record<string, (element: XmlElement, reader: PropertyReader) => Partial<Props> | undefined>;

/**
 * Writes the answer under the record's own name for the setting. An explicit "off" is kept as
 * false and not dropped, so it can be told from silence.
 */
const on =
  <Key extends string>(key: Key) =>
  (element: XmlElement) =>
    ({ [key]: isOn(element) }) as Record<Key, boolean>;
const value =
  <Key extends string>(key: Key) =>
  (element: XmlElement) =>
    ({ [key]: at(element, 'val') ?? undefined }) as Record<Key, string | undefined>;
/**
 * These values count half points, but points() takes a bare number for twentieths: 24 arrives as
 * 1.2 and times 10 gives 12 points. A value with a unit, such as 12pt, is already right.
 */
const half = (element: XmlElement): number | undefined => {
  const size = points(element, 'val');
  return size === undefined ? undefined : /[a-z]$/.test(at(element, 'val') ?? '') ? size : size * 10;
};

const SCRIPTS = { superscript: 'super', subscript: 'sub', baseline: 'base' } as const;

/**
 * The same element name can mean different things by its parent, as spacing does for runs and
 * paragraphs, so each kind needs its own table.
 */
const RUN: Readers<RunProps> = {
  rStyle: value('style'),
  // The font for ascii goes first, and hAnsi fills in only when that gives none.
  rFonts: (element, reader) => ({
    font: reader.font(element, 'ascii') ?? reader.font(element, 'hAnsi'),
    fontEA: reader.font(element, 'eastAsia'),
    fontCS: reader.font(element, 'cs'),
    hint: (at(element, 'hint') as RunProps['hint']) ?? undefined,
  }),
  b: on('b'),
  i: on('i'),
  caps: on('caps'),
  smallCaps: on('smallCaps'),
  strike: on('strike'),
  dstrike: on('dstrike'),
  outline: on('outline'),
  shadow: on('shadow'),
  emboss: on('emboss'),
  imprint: on('imprint'),
  vanish: on('hidden'),
  rtl: on('rtl'),
  snapToGrid: on('grid'),
  color: (element, { theme }) => ({ color: colorAt(element, 'val', theme) }),
  spacing: (element) => ({ spacing: points(element, 'val') }),
  // A percentage becomes a factor: 150 gives 1.5.
  w: (element) => ({ scale: (whole(element, 'val') ?? 100) / 100 }),
  kern: (element) => ({ kern: half(element) }),
  position: (element) => ({ raise: half(element) }),
  sz: (element) => ({ sz: half(element) }),
  szCs: (element) => ({ szCS: half(element) }),
  highlight: value('hl'),
  // An underline element without a value still underlines, with a single line.
  u: (element, { theme }) => ({ u: at(element, 'val') ?? 'single', uColor: colorAt(element, 'color', theme) }),
  bdr: (element, { theme }) => ({ border: border(element, theme) }),
  shd: (element, { theme }) => ({ shade: shade(element, theme) }),
  // A value outside the three gives undefined, and the field is then dropped.
  vertAlign: (element) => ({ va: SCRIPTS[at(element, 'val') as keyof typeof SCRIPTS] }),
  em: value('em'),
  lang: (element) => ({ lang: at(element, 'val') ?? undefined, langEA: at(element, 'eastAsia') ?? undefined }),
  // Only the mark of the change is kept. The former settings inside the element are not read here.
  rPrChange: (element) => ({ change: revision(element) }),
};

/**
 * Values that are not listed give undefined, which leaves the alignment unset.
 */
const ALIGN: Record<string, Align> = {
  left: 'left',
  start: 'left',
  center: 'center',
  right: 'right',
  end: 'right',
  both: 'justify',
  distribute: 'distribute',
  thaiDistribute: 'distribute',
  lowKashida: 'justify',
  mediumKashida: 'justify',
  highKashida: 'justify',
};

/** Of lines and characters, files count the hundredths. */
function hundredths(element: XmlElement, name: string): number | undefined {
  const count = whole(element, name);
  return count === undefined ? undefined : count / 100;
}

function spacing(element: XmlElement): Spacing {
  const rule = at(element, 'lineRule') ?? 'auto';
  // Twentieths are already divided out here. With the automatic rule, 360 arrives as 18 and 18 /
  // 12 makes 1.5 lines; with another rule it stays 18 points, and a minus sign is dropped.
  const line = points(element, 'line');
  const lines = (name: string) => hundredths(element, name);
  // A missing attribute stays undefined, while one that is there without a yes gives false.
  const auto = (name: string) =>
    at(element, name) === null ? undefined : /^(1|true|on)$/.test(at(element, name) ?? '');
  return present({
    before: points(element, 'before'),
    after: points(element, 'after'),
    beforeLines: lines('beforeLines'),
    afterLines: lines('afterLines'),
    beforeAuto: auto('beforeAutospacing'),
    afterAuto: auto('afterAutospacing'),
    // In an automatic line, 240 stands for single spacing.
    line: line === undefined ? undefined : rule === 'auto' ? line / 12 : Math.abs(line),
    rule: line === undefined ? undefined : (rule as Spacing['rule']),
  });
}

function indents(element: XmlElement): Indents {
  // Takes the first name that has a number, and 0 counts as one. The older left and right thus win
  // over start and end.
  const either = (read: (name: string) => number | undefined, ...names: string[]) =>
    names.map(read).find((found) => found !== undefined);
  const measured = (name: string) => points(element, name);
  const counted = (name: string) => hundredths(element, name);
  // A hanging indent is a negative first line: 360 gives -18 points. Any readable hanging, even 0,
  // beats firstLine, whereas hangingChars of 0 gives way to firstLineChars.
  const [hanging, hangingChars] = [measured('hanging'), counted('hangingChars')];
  return present({
    left: either(measured, 'left', 'start'),
    right: either(measured, 'right', 'end'),
    first: hanging === undefined ? measured('firstLine') : -hanging,
    leftChars: either(counted, 'leftChars', 'startChars'),
    rightChars: either(counted, 'rightChars', 'endChars'),
    firstChars: hangingChars ? -hangingChars : counted('firstLineChars'),
  });
}

/**
 * Serves both text frames and floating tables, which name the same things differently. Each shared
 * field tries the frame's attribute first and then the table's.
 */
export function frame(element: XmlElement): Frame {
  const text = (name: string) => at(element, name) ?? undefined;
  const drop = text('dropCap');
  return present({
    width: points(element, 'w'),
    height: points(element, 'h'),
    dropCap: drop === 'drop' || drop === 'margin' ? drop : undefined,
    lines: whole(element, 'lines'),
    x: points(element, 'x') ?? points(element, 'tblpX'),
    y: points(element, 'y') ?? points(element, 'tblpY'),
    xAlign: text('xAlign') ?? text('tblpXSpec'),
    yAlign: text('yAlign') ?? text('tblpYSpec'),
    anchorX: text('hAnchor') ?? text('horzAnchor'),
    anchorY: text('vAnchor') ?? text('vertAnchor'),
    wrap: text('wrap'),
    gapX: points(element, 'hSpace') ?? points(element, 'rightFromText'),
    gapY: points(element, 'vSpace') ?? points(element, 'bottomFromText'),
  });
}

const PARAGRAPH: Readers<ParaProps> = {
  pStyle: value('style'),
  keepNext: on('keepNext'),
  keepLines: on('keepLines'),
  pageBreakBefore: on('pageBreakBefore'),
  widowControl: on('widow'),
  contextualSpacing: on('contextual'),
  bidi: on('rtl'),
  snapToGrid: on('grid'),
  suppressLineNumbers: on('uncounted'),
  // The meaning is turned round: with wordWrap on, lines break between words, so words are not
  // broken.
  wordWrap: (element) => ({ breakWords: !isOn(element) }),
  framePr: (element) => ({ frame: frame(element) }),
  // The id stays text, as the numbering's lists are keyed by text too. Either half may be missing,
  // for instance when only the level is given.
  numPr: (element) => ({
    num: present({ id: valueOf(element, 'numId'), level: whole(kid(element, 'ilvl'), 'val') }) as ParaProps['num'],
  }),
  pBdr: (element, { theme }) => ({
    borders: bordersOf(element, ['top', 'left', 'bottom', 'right', 'between'], theme),
  }),
  shd: (element, { theme }) => ({ shade: shade(element, theme) }),
  // A leader of none turns into an empty string and from there into undefined, the same as no
  // leader. The type is passed on as it stands.
  tabs: (element) => ({
    tabs: kids(element, 'tab').map((tab) => ({
      at: points(tab, 'pos') ?? 0,
      type: at(tab, 'val') ?? 'left',
      ...present({ leader: at(tab, 'leader')?.replace('none', '') || undefined }),
    })),
  }),
  spacing: (element) => ({ sp: spacing(element) }),
  ind: (element) => ({ ind: indents(element) }),
  jc: (element) => ({ align: ALIGN[at(element, 'val') ?? ''] }),
  outlineLvl: (element) => ({ outline: whole(element, 'val') }),
  // These are the settings of the paragraph mark. An ins or del among them concerns the mark
  // itself, so it goes on the paragraph's record beside the run settings.
  rPr: (element, reader) => ({
    rPr: reader.run(element),
    ...present({ ins: revision(kid(element, 'ins')), del: revision(kid(element, 'del')) }),
  }),
  pPrChange: (element) => ({ change: revision(element) }),
};

/**
 * The percent sign is checked before the type, since it decides the scale: 50% gives a share of
 * 0.5, and so does 2500 of type pct, which counts fiftieths of a percent. Otherwise 4680 gives 234
 * points. A width of zero or less counts as automatic.
 */
export function width(element: Maybe): Width | undefined {
  if (!element) return undefined;
  const amount = at(element, 'w') ?? '0';
  const type = at(element, 'type') ?? 'dxa';
  if (type === 'auto' || type === 'nil') return 'auto';
  if (amount.endsWith('%')) return { share: Number.parseFloat(amount) / 100 };
  if (type === 'pct') return { share: Number.parseFloat(amount) / 5000 };
  const pt = points(element, 'w') ?? 0;
  return pt > 0 ? { pt } : 'auto';
}

function margins(element: Maybe): Sides | undefined {
  if (!element) return undefined;
  // The first element that exists is used, so left wins over start when a file has both.
  const side = (...names: string[]) => points(names.map((name) => kid(element, name)).find(Boolean), 'w');
  return present({
    top: side('top'),
    left: side('left', 'start'),
    bottom: side('bottom'),
    right: side('right', 'end'),
  });
}

/**
 * Each entry holds the record's field, the attribute, the bit in the older number, and whether a
 * set bit means yes. The band bits say "no bands", hence their false.
 */
const LOOKS: readonly (readonly [keyof TableLook, string, number, boolean])[] = [
  ['firstRow', 'firstRow', 0x20, true],
  ['lastRow', 'lastRow', 0x40, true],
  ['firstCol', 'firstColumn', 0x80, true],
  ['lastCol', 'lastColumn', 0x100, true],
  ['rowBands', 'noHBand', 0x200, false],
  ['colBands', 'noVBand', 0x400, false],
];

/** Newer files spell out what older ones say in one number. */
function tableLook(element: XmlElement): TableLook {
  // The number is hexadecimal. For 04A0 the bits 0x400, 0x80 and 0x20 are set: first row and first
  // column are on, row bands are on because 0x200 is clear, and column bands are off.
  const bits = Number.parseInt(at(element, 'val') ?? '0', 16);
  return Object.fromEntries(
    LOOKS.map(([key, name, bit, meansYes]) => {
      const own = at(element, name);
      // The choice is made flag by flag: a spelled-out attribute beats its bit, and the others
      // still come from the number.
      const set = own === null ? (bits & bit) !== 0 : /^(1|true|on)$/.test(own);
      return [key, set === meansYes];
    }),
  );
}

export const TABLE_SIDES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'] as const;

const TABLE: Readers<TableProps> = {
  tblStyle: value('style'),
  tblW: (element) => ({ width: width(element) }),
  jc: (element) => ({ align: ALIGN[at(element, 'val') ?? ''] as TableProps['align'] }),
  tblInd: (element) => ({ indent: points(element, 'w') }),
  // Any other type, or none, lets the columns adapt.
  tblLayout: (element) => ({ fixed: at(element, 'type') === 'fixed' }),
  tblBorders: (element, { theme }) => ({ borders: bordersOf(element, TABLE_SIDES, theme) }),
  tblCellMar: (element) => ({ margins: margins(element) }),
  tblCellSpacing: (element) => ({ spacing: points(element, 'w') }),
  shd: (element, { theme }) => ({ shade: shade(element, theme) }),
  tblLook: (element) => ({ look: tableLook(element) }),
  bidiVisual: on('rtl'),
  tblpPr: (element) => ({ float: frame(element) }),
  tblStyleRowBandSize: (element) => ({ bandRows: whole(element, 'val') }),
  tblStyleColBandSize: (element) => ({ bandCols: whole(element, 'val') }),
};

const ROW: Readers<RowProps> = {
  // Without a rule the height is a minimum.
  trHeight: (element) => ({
    height: points(element, 'val'),
    heightRule: (at(element, 'hRule') as RowProps['heightRule']) ?? 'atLeast',
  }),
  tblHeader: on('header'),
  cantSplit: on('whole'),
  gridBefore: (element) => ({ before: whole(element, 'val') }),
  gridAfter: (element) => ({ after: whole(element, 'val') }),
  ins: (element) => ({ ins: revision(element) }),
  del: (element) => ({ del: revision(element) }),
};

const CELL: Readers<CellProps> = {
  tcW: (element) => ({ width: width(element) }),
  // No table has more columns; a damaged number would take all memory.
  gridSpan: (element) => ({ span: Math.min(1000, Math.max(1, whole(element, 'val') ?? 1)) }),
  // Only restart opens a merged cell. An element without a value continues the one above.
  vMerge: (element) => ({ merge: at(element, 'val') === 'restart' ? 'start' : 'continue' }),
  tcBorders: (element, { theme }) => ({ borders: bordersOf(element, TABLE_SIDES, theme) }),
  shd: (element, { theme }) => ({ shade: shade(element, theme) }),
  tcMar: (element) => ({ margins: margins(element) }),
  // The value both is treated as top, as is a missing one.
  vAlign: (element) => ({ valign: (at(element, 'val')?.replace('both', 'top') as CellProps['valign']) ?? 'top' }),
  textDirection: value('direction'),
  noWrap: on('noWrap'),
};

/**
 * Handed out for every missing element and shared by all who ask, so it is frozen.
 */
const NOTHING = Object.freeze({});

/**
 * Reads the settings of one part. Equal texts give one record, since a long document says the same thousands of times.
 */
export class PropertyReader {
  readonly theme: Theme | undefined;
  private readonly from: PartPlace | undefined;
  /**
   * Belongs to one reader, and so to one theme and one part. The key holds neither, so sharing
   * this map between readers would mix up their colours and fonts.
   */
  private readonly known = new Map<string, object>();

  constructor(theme?: Theme, from?: PartPlace) {
    this.theme = theme;
    this.from = from;
  }

  /**
   * Arrow functions keep their reader even when passed on without it.
   */
  run = (element: Maybe): RunProps => this.read(element, RUN);
  paragraph = (element: Maybe): ParaProps => this.read(element, PARAGRAPH);
  table = (element: Maybe): TableProps => this.read(element, TABLE);
  row = (element: Maybe): RowProps => this.read(element, ROW);
  cell = (element: Maybe): CellProps => this.read(element, CELL);

  /** A font by its name, or by its part in the theme, as "minorEastAsia". */
  font(element: XmlElement, script: string): string | undefined {
    // The attribute for complex scripts is spelled cstheme, while the others add Theme to the
    // script's name, as in asciiTheme.
    const themed = at(element, script === 'cs' ? 'cstheme' : `${script}Theme`);
    const { fonts } = this.theme ?? {};
    // Without a theme reference, or without theme fonts to resolve it, the font named directly is
    // used.
    if (!themed || !fonts) return at(element, script) ?? undefined;
    const isMajor = themed.startsWith('major');
    if (themed.endsWith('EastAsia'))
      return (isMajor ? fonts.majorEA : fonts.minorEA) ?? at(element, script) ?? undefined;
    // For Bidi references the directly named font is used and not the theme's. What remains below
    // is Latin, so minorHAnsi gives the theme's minor font.
    if (themed.endsWith('Bidi')) return at(element, script) ?? undefined;
    return isMajor ? fonts.major : fonts.minor;
  }

  private read<Props extends object>(element: Maybe, readers: Readers<Props>): Props {
    if (!element) return NOTHING as Props;
    const { text, start, end } = placed(element);
    // The key is the element's own markup, including its name. The kind of settings is not part of
    // it, so equal markup must be read as the same kind each time.
    const key = text.slice(start, end);
    const known = this.known.get(key);
    // Callers share this very object, so changing it would change every place with the same
    // settings. Its origin is the element that was read first.
    if (known) return known as Props;
    const props: Record<string, unknown> = {};
    for (const child of element.children) {
      const found = readers[child.localName]?.(child, this) ?? NOTHING;
      // When two children set the same field the later one wins, but an undefined value does not
      // wipe out an earlier one. Children without a reader add nothing.
      for (const [name, set] of Object.entries(found)) if (set !== undefined) props[name] = set;
    }
    const record = readFrom(props, element, this.from);
    this.known.set(key, record);
    return record as Props;
  }
}
