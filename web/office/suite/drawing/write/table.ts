/*
 * Brings a table's markup up to date with its changed record by patching the old text instead of
 * building it anew. tableXml settles the table's properties, then has rows written by rowXml,
 * which has cells written by cellXml; rows and cells find their old elements through matched.
 * Without an old element the same path runs on a small skeleton. An edit makes the positions of an
 * earlier parse stale, so the text is parsed again before the next edits are placed.
 */
import { equal } from '../../core/data.ts';
import { attributes, type Markup, merge } from '../../package/merge.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import { replaceItems } from '../../source/replace-list.ts';
import type { Table, TableCell, TableRow } from '../model.ts';
import { kid, kids } from '../read/elements.ts';
import type { WriteContext } from './context.ts';
import { lineXml, ownedFill } from './look.ts';
import { a, changeChild, declared, tag, toEmu } from './markup.ts';
import { emuOf, EMPTY_BODY, matched, type Old, textXml } from './text.ts';

const BORDERS = { l: 'lnL', t: 'lnT', r: 'lnR', b: 'lnB', down: 'lnTlToBr', up: 'lnBlToTr' } as const;
/**
 * Both children are there from the start, so that the two changeChild steps in cellXml find
 * something to work on.
 */
const NEW_CELL = `<a:tc><a:txBody>${EMPTY_BODY}</a:txBody><a:tcPr/></a:tc>`;

function cellPropsXml(old: string, before: TableCell | undefined, after: TableCell, context: WriteContext): string {
  const { insets = {}, anchor, vert } = after.text;
  const was = before?.text;
  // The margins go as a set: when one inset differs, all four are passed, with undefined for a
  // side that has none.
  const values = {
    ...(!equal(was?.insets ?? {}, insets) && {
      marL: emuOf(insets.l),
      marR: emuOf(insets.r),
      marT: emuOf(insets.t),
      marB: emuOf(insets.b),
    }),
    ...(was?.anchor !== anchor && { anchor }),
    ...(was?.vert !== vert && { vert }),
  };
  const owned: Record<string, Markup> = equal(before?.fill, after.fill) ? {} : ownedFill(after.fill, context.media);
  for (const [side, name] of Object.entries(BORDERS) as [keyof typeof BORDERS, string][]) {
    const [old_, line] = [before?.borders?.[side], after.borders?.[side]];
    if (equal(old_, line)) continue;
    // lineXml builds an a:ln, which is renamed for its side, so for l both tags become a:lnL. The
    // lookahead leaves longer names that begin with a:ln alone. An empty list stands for a border
    // that is gone, while a missing key leaves the old one as it is.
    owned[a(name)] = line ? lineXml(null, undefined, line).replaceAll(/(<\/?)a:ln(?=[\s/>])/g, `$1a:${name}`) : [];
  }
  const changed = attributes(old, values);
  return merge(changed, owned, 'a:CT_TableCellProperties');
}

function cellXml(cell: TableCell, old: Old<TableCell> | undefined, context: WriteContext): string {
  const before = old?.record;
  // A span of 1 counts as none: cols 1 gives undefined, cols 2 gives a gridSpan of 2. A merged
  // value that is neither v nor h sets both hMerge and vMerge.
  const spans = {
    gridSpan: cell.cols && cell.cols > 1 ? cell.cols : undefined,
    rowSpan: cell.rows && cell.rows > 1 ? cell.rows : undefined,
    hMerge: cell.merged && cell.merged !== 'v' ? 1 : undefined,
    vMerge: cell.merged && cell.merged !== 'h' ? 1 : undefined,
  };
  const isSame = before && before.cols === cell.cols && before.rows === cell.rows && before.merged === cell.merged;
  const start = old ? raw(old.element) : declared(NEW_CELL);
  const spanned = isSame ? start : attributes(start, spans);
  // How the text lies in its cell is said by the cell.
  const { insets: _, anchor: __, vert: ___, ...body } = cell.text;
  // The same three fields leave the old text too, or the body would seem changed. For a new cell
  // the fallback only feeds the destructuring, since textXml then gets undefined.
  const { insets: ____, anchor: _____, vert: ______, ...oldBody } = before?.text ?? cell.text;
  const written = changeChild(
    spanned,
    (root) => kid(root, 'txBody'),
    (xml) => textXml(xml, before && oldBody, body, context),
  );
  // An old cell may lack a:tcPr. An empty one then goes in before the closing tag, so that the
  // last step has a child to change.
  const full = kid(parse(written), 'tcPr')
    ? written
    : written.replace(/<\/([\w:]+)>$/, `${declared('<a:tcPr/>')}</$1>`);
  return changeChild(
    full,
    (root) => kid(root, 'tcPr'),
    (xml) => cellPropsXml(xml, before, cell, context),
  );
}

function rowXml(row: TableRow, old: Old<TableRow> | undefined, context: WriteContext): string {
  // A new row has separate opening and closing tags because its cells go in at openEnd, which in a
  // self-closed element would lie behind the row.
  const xml = old ? raw(old.element) : declared('<a:tr h="0"></a:tr>');
  const sized = old?.record.h === row.h ? xml : attributes(xml, { h: toEmu(row.h) });
  const root = parse(sized);
  const { text, openEnd } = placed(root);
  const elements = kids(root, 'tc');
  const { same, oldOf } = matched(elements, old?.record.cells ?? [], row.cells);
  const place = { text, items: elements.map(placed), start: openEnd };
  return patch(
    text,
    replaceItems(place, row.cells, same, (cell) => cellXml(cell, oldOf(cell), context)),
  );
}

const FLAGS = {
  firstRow: 'firstRow',
  lastRow: 'lastRow',
  firstCol: 'firstCol',
  lastCol: 'lastCol',
  rows: 'bandRow',
  cols: 'bandCol',
} as const;

function tablePropsXml(old: string, before: Table | undefined, after: Table): string {
  const flags = Object.entries(FLAGS).map(([key, name]) => [
    name,
    after.bands[key as keyof typeof FLAGS] ? 1 : undefined,
  ]);
  const values = {
    ...(!equal(before?.bands, after.bands) && Object.fromEntries(flags)),
    ...(before?.rtl !== after.rtl && { rtl: after.rtl ? 1 : undefined }),
  };
  const changed = attributes(old, values);
  if (before?.style === after.style) return changed;
  const style = after.style ? declared(`<a:tableStyleId>${after.style}</a:tableStyleId>`) : [];
  return merge(changed, { [a('tableStyleId')]: style }, 'a:CT_TableProperties');
}

/** Brings a table up to date: rows and cells that did not change keep their own text. */
export function tableXml(old: string | null, before: Table | undefined, after: Table, context: WriteContext): string {
  const xml = old ?? declared('<a:tbl><a:tblPr/><a:tblGrid></a:tblGrid></a:tbl>');
  const styled = changeChild(
    xml,
    (root) => kid(root, 'tblPr'),
    (props) => tablePropsXml(props, before, after),
  );
  const root = parse(styled);
  const { text } = placed(root);
  const elements = kids(root, 'tr');
  const { same, oldOf } = matched(elements, before?.rows ?? [], after.rows);
  const place = { text, items: elements.map(placed), start: text.lastIndexOf('</') };
  const edits = replaceItems(place, after.rows, same, (row) => rowXml(row, oldOf(row), context));
  const grid = kid(root, 'tblGrid');
  if (grid && !equal(before?.columns, after.columns)) {
    edits.push({ ...placed(grid), value: gridXml(kids(grid, 'gridCol').map(raw), after.columns) });
  }
  return patch(text, edits);
}

/**
 * Columns are paired by position: with one old column and two widths, the first keeps its element
 * and children and gets a new w, and the second starts from an empty a:gridCol.
 */
const gridXml = (old: readonly string[], columns: readonly number[]): string =>
  declared(
    tag('a:tblGrid', {}, ...columns.map((w, i) => attributes(old[i] ?? declared('<a:gridCol/>'), { w: toEmu(w) }))),
  );
