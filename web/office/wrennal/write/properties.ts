/*
 * Turns the settings of runs, paragraphs, tables, rows and cells into the elements that hold them
 * in a word-processing part. Lists of Setting records say which fields belong to which child
 * element and how it is written, and TYPES picks the list by element name. propsXml hands back the
 * text as it was read if the props are unedited; otherwise it compares them with what they were
 * edited from, has settingXml write the children whose fields differ, and merges these into the
 * old element. Lengths come in as points, and small helpers scale them to the units of the format.
 */
import { equal } from '../../suite/core/data.ts';
import { kid } from '../../suite/drawing/read/elements.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { attributes, merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { parse } from '../../suite/package/source-text.ts';
import { raw } from '../../suite/package/standalone.ts';
import { basisPlaceOf, type Origin, originalOf, originOf, textAt } from '../../suite/source/origins.ts';
import type {
  Border,
  CellProps,
  Frame,
  ParaProps,
  PropsChange,
  Revision,
  RowProps,
  RunProps,
  Sides,
  TableLook,
  TableProps,
  Width,
} from '../model/props.ts';

/**
 * Settings as elements. A setting that is as it was read keeps its text, and a changed one keeps whatever the app does not
 * know of it.
 */

type Attributes = Record<string, string | number | null | undefined>;

/**
 * propsXml looks at nothing but the keys to decide whether a setting is written again. If write or
 * content reads a field that is not among them, a change of that field alone leaves the old
 * element in the file.
 */
interface Setting<Props> {
  /**
   * Local name without the prefix. The old child is found by it, the merge is keyed by it and a
   * new tag is named by it.
   */
  name: string;
  /** The fields that it writes. */
  keys: readonly (keyof Props)[];
  /** Null removes the element. */
  write: (props: Props) => Attributes | null;
  /** For an element whose content is the setting. */
  content?: (props: Props, context: PropsContext) => string;
}

/** What writing settings needs of the part that they go into. */
export interface PropsContext {
  /** The text of the part. */
  text: string;
  /** The text of an element that was read elsewhere, fit for this part. */
  carry: (place: Origin) => string;
}

/**
 * A twip is a twentieth of a point, so 12.5 points give 250. Undefined passes through, which lets
 * callers choose between leaving an attribute out and writing null with "?? null".
 */
export const twips = (points: number | undefined): number | undefined =>
  points === undefined ? undefined : Math.round(points * 20);
const parts = (share: number | undefined, of: number) => (share === undefined ? undefined : Math.round(share * of));

/** An element that is there for "yes", and says so for "no". */
const flag = <Props>(name: string, key: keyof Props): Setting<Props> => ({
  name,
  keys: [key],
  // Three outcomes: undefined removes the element, so that the style decides again; true gives the
  // element without w:val, which means "on"; false writes w:val="0", which also overrules a style
  // that says "on".
  write: (props) => (props[key] === undefined ? null : { 'w:val': props[key] ? null : 0 }),
});

const value = <Props>(
  name: string,
  key: keyof Props,
  of: (set: never) => string | number | undefined = (set) => set,
): Setting<Props> => ({
  name,
  keys: [key],
  // Only undefined counts as not set, so a spacing of 0 is still written. A converter may return
  // undefined too, and then the element goes as well.
  write: (props) => {
    const written = props[key] === undefined ? undefined : of(props[key] as never);
    return written === undefined ? null : { 'w:val': written };
  },
});

/** What was set before a tracked change of settings. It goes once the change is accepted or rejected. */
const settingsBefore = <Props extends { change?: PropsChange<Props> }>(
  name: 'rPr' | 'pPr',
  /** Elements that are no part of such a change. */
  left: Extra = {},
): Setting<Props> => ({
  name: `${name}Change`,
  keys: ['change'],
  // Without a "before" there is nothing to go back to, and the whole change element is removed.
  write: ({ change }) => (change?.before ? revisionAttributes(change) : null),
  // Calls propsXml again for the older settings, which may have a source text of their own. An
  // empty result is replaced by an empty element, since the change element has to contain one even
  // if nothing was set before.
  content: ({ change }, context) => propsXml(name, (change?.before ?? {}) as never, context, left) || `<w:${name}/>`,
});

/**
 * Font sizes, kerning and raising are counted in half points: 10.5 becomes 21.
 */
const half = (points: number) => Math.round(points * 2);

export const revisionAttributes = ({ id, author, date }: Revision): Attributes => ({
  'w:id': id,
  'w:author': author,
  'w:date': date,
});

/**
 * Widths are in eighths of a point, so half a point gives w:sz="4". A border of type "none" is
 * written as "nil" and not left out, because a missing side would let the border of a style show
 * through.
 */
const borderAttributes = ({ type, width, color, space }: Border): Attributes =>
  type === 'none'
    ? { 'w:val': 'nil' }
    : { 'w:val': type, 'w:sz': Math.round(width * 8), 'w:space': space ?? 0, 'w:color': color };

/**
 * The colour is a plain fill here, so the theme's attributes are set to null along with it. With
 * no colour, the element itself is removed.
 */
const shadeAttributes = (color: string | undefined): Attributes | null =>
  color === undefined
    ? null
    : {
        'w:val': 'clear',
        'w:color': 'auto',
        'w:fill': color,
        'w:themeFill': null,
        'w:themeFillTint': null,
        'w:themeFillShade': null,
      };

/**
 * The order of the sides given is the order of the elements in the text, and the schema prescribes
 * one. Sides without a border yield nothing.
 */
const bordersContent = (borders: object | undefined, sides: readonly string[]): string =>
  sides
    .map((side) => {
      const border = (borders as Record<string, Border | undefined> | undefined)?.[side];
      return border ? tag(`w:${side}`, borderAttributes(border)) : '';
    })
    .join('');

const SCRIPTS = { super: 'superscript', sub: 'subscript', base: 'baseline' };
/** What says where a colour or a font comes from in the theme, and would win over the one that was chosen. */
const UNTHEMED = { 'w:themeColor': null, 'w:themeTint': null, 'w:themeShade': null };

const RUN: readonly Setting<RunProps>[] = [
  value('rStyle', 'style'),
  {
    name: 'rFonts',
    keys: ['font', 'fontEA', 'fontCS', 'hint'],
    // One font covers both w:ascii and w:hAnsi. Each font that is set nulls its own theme
    // attribute, whereas a script without a font is not mentioned at all. A hint alone is enough
    // to keep the element.
    write: ({ font, fontEA, fontCS, hint }) =>
      font || fontEA || fontCS || hint
        ? {
            ...(font && { 'w:ascii': font, 'w:hAnsi': font, 'w:asciiTheme': null, 'w:hAnsiTheme': null }),
            ...(fontEA && { 'w:eastAsia': fontEA, 'w:eastAsiaTheme': null }),
            ...(fontCS && { 'w:cs': fontCS, 'w:cstheme': null }),
            'w:hint': hint ?? null,
          }
        : null,
  },
  flag('b', 'b'),
  flag('i', 'i'),
  flag('caps', 'caps'),
  flag('smallCaps', 'smallCaps'),
  flag('strike', 'strike'),
  flag('dstrike', 'dstrike'),
  flag('outline', 'outline'),
  flag('shadow', 'shadow'),
  flag('emboss', 'emboss'),
  flag('imprint', 'imprint'),
  flag('snapToGrid', 'grid'),
  flag('vanish', 'hidden'),
  {
    name: 'color',
    keys: ['color'],
    write: ({ color }) => (color === undefined ? null : { 'w:val': color, ...UNTHEMED }),
  },
  value('spacing', 'spacing', twips),
  value('w', 'scale', (scale: number) => Math.round(scale * 100)),
  value('kern', 'kern', half),
  value('position', 'raise', half),
  value('sz', 'sz', half),
  value('szCs', 'szCS', half),
  value('highlight', 'hl'),
  {
    name: 'u',
    keys: ['u', 'uColor'],
    // The colour of the line depends on the line: without "u" the element goes, even if uColor is
    // set.
    write: ({ u, uColor }) => (u === undefined ? null : { 'w:val': u, 'w:color': uColor ?? null, ...UNTHEMED }),
  },
  { name: 'bdr', keys: ['border'], write: ({ border }) => (border ? borderAttributes(border) : null) },
  { name: 'shd', keys: ['shade'], write: ({ shade }) => shadeAttributes(shade) },
  value('vertAlign', 'va', (va: keyof typeof SCRIPTS) => SCRIPTS[va]),
  flag('rtl', 'rtl'),
  value('em', 'em'),
  {
    name: 'lang',
    keys: ['lang', 'langEA'],
    write: ({ lang, langEA }) => (lang || langEA ? { 'w:val': lang, 'w:eastAsia': langEA } : null),
  },
  settingsBefore('rPr'),
];

/**
 * A missing level counts as 0, the outermost. Without an id just the level is written.
 */
const itemContent = (num: ParaProps['num']): string =>
  tag('w:ilvl', { 'w:val': num?.level ?? 0 }) + (num?.id === undefined ? '' : tag('w:numId', { 'w:val': num.id }));

/** Of which list a paragraph is an item. */
export const itemXml = (num: ParaProps['num']): string => tag('w:numPr', {}, itemContent(num));

/**
 * Only "justify" has another name in the format, "both".
 */
const ALIGN = { left: 'left', center: 'center', right: 'right', justify: 'both', distribute: 'distribute' };
const SIDES = ['top', 'left', 'bottom', 'right', 'between'];

const frameAttributes = (frame: Frame): Attributes => ({
  'w:dropCap': frame.dropCap,
  'w:lines': frame.lines,
  'w:w': twips(frame.width),
  'w:h': twips(frame.height),
  'w:hSpace': twips(frame.gapX),
  'w:vSpace': twips(frame.gapY),
  'w:wrap': frame.wrap,
  'w:hAnchor': frame.anchorX,
  'w:vAnchor': frame.anchorY,
  'w:x': twips(frame.x),
  'w:xAlign': frame.xAlign,
  'w:y': twips(frame.y),
  'w:yAlign': frame.yAlign,
});

/**
 * The run settings of the paragraph mark and the section's end have no entry here; callers pass
 * them to propsXml as extra content. The last entry blanks both in the older settings, and also a
 * change nested within the change.
 */
const PARAGRAPH: readonly Setting<ParaProps>[] = [
  value('pStyle', 'style'),
  flag('keepNext', 'keepNext'),
  flag('keepLines', 'keepLines'),
  flag('pageBreakBefore', 'pageBreakBefore'),
  { name: 'framePr', keys: ['frame'], write: ({ frame }) => (frame ? frameAttributes(frame) : null) },
  flag('widowControl', 'widow'),
  {
    name: 'numPr',
    keys: ['num'],
    // An empty record means "keep the element, it has no attributes"; null would remove it. The
    // setting itself is in the content.
    write: ({ num }) => (num ? {} : null),
    content: ({ num }) => itemContent(num),
  },
  {
    name: 'pBdr',
    keys: ['borders'],
    write: ({ borders }) => (borders ? {} : null),
    content: ({ borders }) => bordersContent(borders, SIDES),
  },
  { name: 'shd', keys: ['shade'], write: ({ shade }) => shadeAttributes(shade) },
  {
    name: 'tabs',
    keys: ['tabs'],
    // An empty list of tabs removes the element, just as a missing one does.
    write: ({ tabs }) => (tabs?.length ? {} : null),
    content: ({ tabs = [] }) =>
      tabs
        .map(({ at, type, leader }) => tag('w:tab', { 'w:val': type, 'w:leader': leader, 'w:pos': twips(at) }))
        .join(''),
  },
  {
    name: 'wordWrap',
    keys: ['breakWords'],
    // The sense is turned round: the element stands for breaking between words only, so breakWords
    // true writes 0, and false writes the element without a value.
    write: ({ breakWords }) => (breakWords === undefined ? null : { 'w:val': breakWords ? 0 : null }),
  },
  flag('suppressLineNumbers', 'uncounted'),
  flag('bidi', 'rtl'),
  flag('snapToGrid', 'grid'),
  {
    name: 'spacing',
    keys: ['sp'],
    // What is not set is given as null rather than left out. The unit of w:line depends on the
    // rule: under "auto" it is a share of 240, so 1.5 lines give 360, and under the other rules it
    // is a length in twips, so 18 points give 360 too. Hence the rule is written whenever there is
    // a line value.
    write: ({ sp }) =>
      sp
        ? {
            'w:before': twips(sp.before) ?? null,
            'w:beforeLines': parts(sp.beforeLines, 100) ?? null,
            'w:beforeAutospacing': sp.beforeAuto === undefined ? null : Number(sp.beforeAuto),
            'w:after': twips(sp.after) ?? null,
            'w:afterLines': parts(sp.afterLines, 100) ?? null,
            'w:afterAutospacing': sp.afterAuto === undefined ? null : Number(sp.afterAuto),
            'w:line':
              sp.line === undefined ? null : Math.round((sp.rule ?? 'auto') === 'auto' ? sp.line * 240 : sp.line * 20),
            'w:lineRule': sp.line === undefined ? null : (sp.rule ?? 'auto'),
          }
        : null,
  },
  {
    name: 'ind',
    keys: ['ind'],
    // The format has no negative first line but a separate hanging indent. A first of -18 gives
    // w:hanging="360" and null for w:firstLine; 0 counts as a first line. w:start and w:end are
    // other names for the left and right indents and are nulled, so that they do not compete with
    // them.
    write: ({ ind }) =>
      ind
        ? {
            'w:left': twips(ind.left) ?? null,
            'w:leftChars': parts(ind.leftChars, 100) ?? null,
            'w:right': twips(ind.right) ?? null,
            'w:rightChars': parts(ind.rightChars, 100) ?? null,
            'w:start': null,
            'w:end': null,
            'w:firstLine': ind.first !== undefined && ind.first >= 0 ? twips(ind.first) : null,
            'w:hanging': ind.first !== undefined && ind.first < 0 ? twips(-ind.first) : null,
            'w:firstLineChars': ind.firstChars !== undefined && ind.firstChars >= 0 ? parts(ind.firstChars, 100) : null,
            'w:hangingChars': ind.firstChars !== undefined && ind.firstChars < 0 ? parts(-ind.firstChars, 100) : null,
          }
        : null,
  },
  flag('contextualSpacing', 'contextual'),
  value('jc', 'align', (align: keyof typeof ALIGN) => ALIGN[align]),
  value('outlineLvl', 'outline'),
  settingsBefore('pPr', { rPr: '', sectPr: '', pPrChange: '' }),
];

/**
 * Points are written in twips, shares in fiftieths of a percent: a share of 0.5 becomes 2500 of
 * 5000.
 */
export const widthAttributes = (width: Width): Attributes => {
  if (width === 'auto') return { 'w:w': 0, 'w:type': 'auto' };
  return 'pt' in width
    ? { 'w:w': twips(width.pt), 'w:type': 'dxa' }
    : { 'w:w': Math.round(width.share * 5000), 'w:type': 'pct' };
};

/**
 * A margin of 0 is written, as only undefined means that the side is left to the table or style.
 */
const marginsContent = (margins: Sides | undefined): string =>
  (['top', 'left', 'bottom', 'right'] as const)
    .map((side) =>
      margins?.[side] === undefined ? '' : tag(`w:${side}`, { 'w:w': twips(margins[side]), 'w:type': 'dxa' }),
    )
    .join('');

/**
 * Used for tables and cells alike; insideH and insideV are the lines between cells.
 */
const TABLE_SIDES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'];

function lookAttributes({ firstRow, lastRow, firstCol, lastCol, rowBands, colBands }: TableLook): Attributes {
  // The place in this array sets the bit, from 0x20 for the first row up to 0x400 for the columns'
  // bands. The last two are negated because the format records the absence of bands. First row,
  // first column and row bands give 0x20 + 0x80 + 0x400, written as "04A0".
  const bits = [firstRow, lastRow, firstCol, lastCol, !rowBands, !colBands].reduce(
    (sum, isSet, i) => sum + (isSet ? 0x20 << i : 0),
    0,
  );
  // The same choices are given twice, as a hexadecimal mask and as single attributes, so both have
  // to come from the same fields.
  return {
    'w:val': bits.toString(16).toUpperCase().padStart(4, '0'),
    'w:firstRow': Number(firstRow ?? false),
    'w:lastRow': Number(lastRow ?? false),
    'w:firstColumn': Number(firstCol ?? false),
    'w:lastColumn': Number(lastCol ?? false),
    'w:noHBand': Number(!rowBands),
    'w:noVBand': Number(!colBands),
  };
}

const TABLE: readonly Setting<TableProps>[] = [
  value('tblStyle', 'style'),
  flag('bidiVisual', 'rtl'),
  { name: 'tblW', keys: ['width'], write: ({ width }) => (width ? widthAttributes(width) : null) },
  value('jc', 'align'),
  {
    name: 'tblInd',
    keys: ['indent'],
    write: ({ indent }) => (indent === undefined ? null : { 'w:w': twips(indent), 'w:type': 'dxa' }),
  },
  {
    name: 'tblBorders',
    keys: ['borders'],
    write: ({ borders }) => (borders ? {} : null),
    content: ({ borders }) => bordersContent(borders, TABLE_SIDES),
  },
  { name: 'shd', keys: ['shade'], write: ({ shade }) => shadeAttributes(shade) },
  {
    name: 'tblLayout',
    keys: ['fixed'],
    write: ({ fixed }) => (fixed === undefined ? null : { 'w:type': fixed ? 'fixed' : 'autofit' }),
  },
  {
    name: 'tblCellMar',
    keys: ['margins'],
    write: ({ margins }) => (margins ? {} : null),
    content: ({ margins }) => marginsContent(margins),
  },
  { name: 'tblLook', keys: ['look'], write: ({ look }) => (look ? lookAttributes(look) : null) },
];

/**
 * Zero skipped grid columns are the same as none, so "before" and "after" test for a truthy number
 * and not for undefined.
 */
const ROW: readonly Setting<RowProps>[] = [
  { name: 'gridBefore', keys: ['before'], write: ({ before }) => (before ? { 'w:val': before } : null) },
  { name: 'gridAfter', keys: ['after'], write: ({ after }) => (after ? { 'w:val': after } : null) },
  flag('cantSplit', 'whole'),
  {
    name: 'trHeight',
    keys: ['height', 'heightRule'],
    // The rule means nothing without a height, so the height alone decides whether the element
    // stays.
    write: ({ height, heightRule }) =>
      height === undefined ? null : { 'w:val': twips(height), 'w:hRule': heightRule },
  },
  flag('tblHeader', 'header'),
  { name: 'ins', keys: ['ins'], write: ({ ins }) => (ins ? revisionAttributes(ins) : null) },
  { name: 'del', keys: ['del'], write: ({ del }) => (del ? revisionAttributes(del) : null) },
];

/**
 * A span of 1 is the default and is never written; going back from 2 to 1 removes the element.
 */
const CELL: readonly Setting<CellProps>[] = [
  { name: 'tcW', keys: ['width'], write: ({ width }) => (width ? widthAttributes(width) : null) },
  { name: 'gridSpan', keys: ['span'], write: ({ span = 1 }) => (span > 1 ? { 'w:val': span } : null) },
  {
    name: 'vMerge',
    keys: ['merge'],
    // "start" opens a vertical merge. Any other value gives the element without w:val, which the
    // format reads as a continuation of the cell above.
    write: ({ merge: merged }) => (merged ? { 'w:val': merged === 'start' ? 'restart' : null } : null),
  },
  {
    name: 'tcBorders',
    keys: ['borders'],
    write: ({ borders }) => (borders ? {} : null),
    content: ({ borders }) => bordersContent(borders, TABLE_SIDES),
  },
  { name: 'shd', keys: ['shade'], write: ({ shade }) => shadeAttributes(shade) },
  flag('noWrap', 'noWrap'),
  {
    name: 'tcMar',
    keys: ['margins'],
    write: ({ margins }) => (margins ? {} : null),
    content: ({ margins }) => marginsContent(margins),
  },
  value('textDirection', 'direction'),
  value('vAlign', 'valign'),
];

/**
 * For each element, the schema type that merge is given and the list of its settings. An element
 * must be in PropsOf as well to be accepted by propsXml.
 */
const TYPES = {
  rPr: ['w:CT_RPr', RUN],
  pPr: ['w:CT_PPr', PARAGRAPH],
  tblPr: ['w:CT_TblPr', TABLE],
  trPr: ['w:CT_TrPr', ROW],
  tcPr: ['w:CT_TcPr', CELL],
} as const;

interface PropsOf {
  rPr: RunProps;
  pPr: ParaProps;
  tblPr: TableProps;
  trPr: RowProps;
  tcPr: CellProps;
}

/** Content that a caller writes itself: the mark's settings and the section's end of a paragraph. */
export type Extra = Readonly<Record<string, string>>;

function settingXml<Props>(
  { name, write, content }: Setting<Props>,
  props: Props,
  old: string | undefined,
  context: PropsContext,
): string | readonly string[] {
  // The empty array stands for "no element" in what merge is given.
  const written = write(props);
  if (!written) return [];
  const inner = content?.(props, context);
  const own = Object.fromEntries(Object.entries(written).filter(([, set]) => set !== null && set !== undefined));
  // A new element, or one with content, is built afresh from the attributes that have a value. An
  // old element without content is edited in its own text instead, and gets the nulls too, so that
  // it is told which attributes to drop.
  return old === undefined || inner !== undefined ? tag(`w:${name}`, own as never, inner) : attributes(old, written);
}

/** Settings as an element; an empty text when there are none. */
export function propsXml<Name extends keyof PropsOf>(
  name: Name,
  props: PropsOf[Name],
  context: PropsContext,
  extra: Extra = {},
): string {
  const origin = originOf(props);
  const hasExtra = Object.keys(extra).length > 0;
  // Untouched settings skip parsing and merging. Extra content rules this out, because it has to
  // be merged in even if the settings are the same.
  if (origin && !hasExtra) return origin.text === context.text ? textAt(origin) : context.carry(origin);
  const [type, settings] = TYPES[name] as unknown as [string, readonly Setting<PropsOf[Name]>[]];
  const place = basisPlaceOf(props);
  // Props that were not read from anywhere are compared with an empty record, so each field that
  // is set counts as a change.
  const before = (originalOf(props) ?? {}) as PropsOf[Name];
  // The stand-alone element declares its prefix, or it could not be parsed.
  const old = place ? context.carry(place) : `<w:${name} xmlns:w="${NS.w}"/>`;
  const root = parse(old);
  // Compares by field against the older props. If only the size went from 11 to 12, w:sz is the
  // sole child written, with the value 24.
  const changed = settings.filter(({ keys }) => keys.some((key) => !equal(before[key], props[key])));
  const owned = Object.fromEntries(
    changed.map((setting) => {
      const child = kid(root, setting.name);
      return [`{${NS.w}}${setting.name}`, settingXml(setting, props, child ? raw(child) : undefined, context)];
    }),
  );
  // Runs after the settings, so an extra child wins over a setting of the same name. An empty text
  // removes the child.
  for (const [child, xml] of Object.entries(extra)) owned[`{${NS.w}}${child}`] = xml || [];
  const merged = merge(old, owned, type);
  // An element that came out empty is dropped only if it is new. One that stood in the source
  // stays, even with nothing in it.
  return /^<[^>]*\/>$/.test(merged) && !place ? '' : merged;
}
