/*
 * Turns a table element and a list of table styles into plain records. A table is read from the
 * outside in, from columns and rows to each cell's text, fill and borders, with one optional
 * context handed down the whole way. Styles are read apart from it: a table holds only the id of
 * its style, which is a key of the map built from the style list. Much of what the XML leaves
 * unsaid is left out of the records too, without a default.
 */
import type { XmlElement } from '../../package/xml-tree.ts';
import { readFrom } from '../../source/origins.ts';
import type {
  DrawingContext,
  Fill,
  Line,
  RunProps,
  Table,
  TableCell,
  TablePart,
  TablePartStyle,
  TableRow,
  TableStyle,
  TextBody,
} from '../model.ts';
import { colorOf } from './colors.ts';
import { at, bool, emu, kid, kids, num, present } from './elements.ts';
import { fill, fillIn, line, styleRefs } from './fills.ts';
import { textBody } from './text.ts';

/**
 * The fallback is undefined, so that a missing attribute stays apart from one that says false.
 */
const flag = (element: XmlElement | null, name: string) => bool(at(element, name), undefined);

function cellText(element: XmlElement, props: XmlElement | null, context?: DrawingContext): TextBody {
  const body = kid(element, 'txBody');
  const margin = (name: string) => {
    const value = at(props, name);
    return value === null ? undefined : emu(value);
  };
  const insets = present({ l: margin('marL'), t: margin('marT'), r: margin('marR'), b: margin('marB') });
  // The order counts: margins, anchor and direction of the cell's own properties come last and win
  // over those of the text body. The insets are replaced as a whole, not side by side. A cell
  // without a text body still gets one empty paragraph.
  return {
    ...(body ? textBody(body, context) : { paragraphs: [{ props: {}, runs: [] }] }),
    ...present({
      insets: Object.keys(insets).length > 0 ? insets : undefined,
      anchor: (at(props, 'anchor') as TextBody['anchor']) ?? undefined,
      vert: at(props, 'vert') ?? undefined,
    }),
  };
}

const BORDERS = { l: 'lnL', t: 'lnT', r: 'lnR', b: 'lnB', down: 'lnTlToBr', up: 'lnBlToTr' };

function cell(element: XmlElement, context?: DrawingContext): TableCell {
  const props = kid(element, 'tcPr');
  const borders = present(
    Object.fromEntries(Object.entries(BORDERS).map(([side, name]) => [side, line(kid(props, name), context)])),
  );
  // A cell covered by a merge is not dropped but stays in its row with a mark: hMerge alone gives
  // 'h', vMerge alone 'v', the two together 'both'.
  const [beside, below] = [flag(element, 'hMerge'), flag(element, 'vMerge')];
  const merged = beside && below ? 'both' : beside ? 'h' : below ? 'v' : undefined;
  const record: TableCell = {
    text: cellText(element, props, context),
    ...present({
      fill: fillIn(props, context),
      borders: Object.keys(borders).length > 0 ? borders : undefined,
      cols: num(element, 'gridSpan'),
      rows: num(element, 'rowSpan'),
      merged,
    }),
  };
  return readFrom(record, element, context?.from);
}

export function table(element: XmlElement, context?: DrawingContext): Table {
  const props = kid(element, 'tblPr');
  const rows = kids(element, 'tr').map((row): TableRow => {
    const record = { h: emu(at(row, 'h')), cells: kids(row, 'tc').map((child) => cell(child, context)) };
    return readFrom(record, row, context?.from);
  });
  const record: Table = {
    columns: kids(kid(element, 'tblGrid'), 'gridCol').map((column) => emu(at(column, 'w'))),
    rows,
    bands: present({
      firstRow: flag(props, 'firstRow'),
      lastRow: flag(props, 'lastRow'),
      firstCol: flag(props, 'firstCol'),
      lastCol: flag(props, 'lastCol'),
      rows: flag(props, 'bandRow'),
      cols: flag(props, 'bandCol'),
    }),
    ...present({ style: kid(props, 'tableStyleId')?.textContent.trim(), rtl: flag(props, 'rtl') }),
  };
  return readFrom(record, element, context?.from);
}

const PARTS: readonly TablePart[] = [
  'wholeTbl',
  'band1H',
  'band2H',
  'band1V',
  'band2V',
  'firstRow',
  'lastRow',
  'firstCol',
  'lastCol',
  'nwCell',
  'neCell',
  'swCell',
  'seCell',
];

const STYLE_BORDERS = { l: 'left', t: 'top', r: 'right', b: 'bottom', insideH: 'insideH', insideV: 'insideV' };

function partStyle(element: XmlElement, context?: DrawingContext): TablePartStyle {
  const [text, cells] = [kid(element, 'tcTxStyle'), kid(element, 'tcStyle')];
  const borderOf = (name: string): Line | undefined => {
    // A line written out in the border wins; the border's style reference counts only when there
    // is none.
    const border = kid(kid(cells, 'tcBdr'), name);
    return line(kid(border, 'ln'), context) ?? styleRefs(border, context).line;
  };
  const borders = present(
    Object.fromEntries(Object.entries(STYLE_BORDERS).map(([side, name]) => [side, borderOf(name)])),
  );
  const color = colorOf(text, context);
  const textFill: Fill | undefined = color ? { t: 'solid', ...color } : undefined;
  // "on" gives true, another value false, and a missing attribute undefined, so that the part then
  // says nothing about bold or italic.
  const isOn = (name: string) => (at(text, name) === null ? undefined : at(text, name) === 'on');
  const run: RunProps = present({ fill: textFill, b: isOn('b'), i: isOn('i') });
  return present({
    fill: fill(kid(cells, 'fill')?.firstElementChild, context) ?? styleRefs(cells, context).fill,
    borders: Object.keys(borders).length > 0 ? borders : undefined,
    text: Object.keys(run).length > 0 ? run : undefined,
  });
}

/** The styles of a `tblStyleLst`, by their ids. */
export function tableStyles(root: XmlElement, context?: DrawingContext): Map<string, TableStyle> {
  // Of two styles with the same id, the later one stays in the map.
  return new Map(
    kids(root, 'tblStyle').map((style) => {
      // A part gets a key only if the style has its element, in the order of PARTS and not of the
      // XML.
      const parts = PARTS.flatMap((name) => {
        const part = kid(style, name);
        return part ? [[name, partStyle(part, context)] as const] : [];
      });
      return [at(style, 'styleId') ?? '', Object.fromEntries(parts)];
    }),
  );
}
