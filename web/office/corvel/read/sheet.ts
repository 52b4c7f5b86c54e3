/*
 * Turns the XML of one sheet's part into the fields of a Sheet that the caller has already made.
 * The part is parsed once: cells are read from the raw text between the offsets of sheetData, and
 * the rest is looked up in the tree. Comments, tables and the drawing lie in other parts, reached
 * through the sheet's relationships. Later steps build on earlier ones: the selection is worked
 * out after the merges, and marking filtered rows needs the rows, the sheet's filter and its
 * tables.
 */
import { relationshipType } from '../../suite/package/relationships.ts';
import { parse, placed } from '../../suite/package/source-text.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import type { Row, SharedText } from '../model/cell.ts';
import { activeCell, withMerges } from '../model/merges.ts';
import { parseRange, parseRanges } from '../model/ranges.ts';
import type { Comment } from '../model/rules.ts';
import type { Overlay } from '../model/style.ts';
import type { AutoFilter } from '../model/tables.ts';
import {
  type Column,
  FREE_ACTIONS,
  PROTECTED_ACTIONS,
  type Sheet,
  type SheetProtection,
  type SheetView,
} from '../model/workbook.ts';
import { readDrawing } from './drawing.ts';
import { childOf, childrenOf, colorOf, flagOf, numberOf } from './fonts.ts';
import { readPageSetup } from './page-setup.ts';
import { readConditional, readLinks, readMerges, readValidations } from './rules.ts';
import { damaged, SheetDataReader } from './sheet-data.ts';
import { unescaped } from './shared-strings.ts';
import { readFilter, readTable } from './tables.ts';

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** How much text of parts that belong to several sheets is read again. Only hostile files have such parts. */
const MAX_REPEATED = 2 ** 25;

export type ReadText = (part: string) => string | null;

/** Refuses a workbook whose sheets all name the same large part, which would take forever. */
export function textReader(pkg: SourcePackage): ReadText {
  // Both variables live as long as the returned function, so one reader has to serve a whole
  // workbook for repeats to add up across its sheets.
  const seen = new Set<string>();
  let repeated = 0;
  return (part) => {
    const text = pkg.text(part);
    // The first reading of a part is free and each later one adds its full length. A part of
    // exactly 2 ** 23 characters can be read five times, as four repeats just reach 2 ** 25; the
    // sixth reading throws.
    if (seen.has(part)) repeated += text?.length ?? 0;
    if (repeated > MAX_REPEATED) throw damaged();
    seen.add(part);
    return text;
  };
}

export interface SheetContext {
  textOf: ReadText;
  strings: readonly SharedText[];
  overlays: readonly Overlay[];
}

/** Fills a sheet from its part. */
export function readSheet(target: Sheet, { textOf, strings, overlays }: SheetContext): void {
  const sheet = target as Mutable<Sheet>;
  const { pkg } = sheet.wb;
  const text = sheet.part === null ? null : textOf(sheet.part);
  // Without a package, a part or its text the sheet keeps the values it was constructed with.
  if (!pkg || sheet.part === null || text === null) return;
  const root = parse(text);
  const relationships = pkg.rels(sheet.part);
  const partOf = (id: string | undefined) => relationships.find((relationship) => relationship.id === id)?.part;
  // Goes through textOf, so comment and table parts named by several sheets count towards the same
  // limit.
  const treeOf = (part: string) => {
    const source = textOf(part);
    return source === null ? null : parse(source);
  };
  // Finds parts by the end of their relationship type. Comments need this, as no id is looked up
  // for them in the sheet's own XML.
  const partsOf = (kind: string) =>
    relationships.flatMap(({ type, part }) => (relationshipType(type)?.endsWith(`/${kind}`) && part ? [part] : []));

  const data = childOf(root, 'sheetData');
  if (data) {
    const { openEnd, end } = placed(data);
    // The reader works on text rather than on the tree, so it must be told how tags are written:
    // "x:" when the element is <x:sheetData>, nothing when it has no prefix.
    const reader = new SheetDataReader(text, strings, { prefix: data.prefix ? `${data.prefix}:` : '' });
    sheet.rows = reader.rows(openEnd, end);
    sheet.shared = reader.shared;
  }
  const properties = childOf(root, 'sheetPr');
  const format = childOf(root, 'sheetFormatPr');
  const outline = childOf(properties, 'outlinePr');
  sheet.tab = colorOf(childOf(properties, 'tabColor'));
  sheet.outline = { below: flagOf(outline, 'summaryBelow', true), right: flagOf(outline, 'summaryRight', true) };
  sheet.rowHeight = numberOf(format, 'defaultRowHeight') ?? sheet.rowHeight;
  const digits = numberOf(format, 'baseColWidth');
  // An explicit defaultColWidth wins, then the width worked out from baseColWidth, then the
  // sheet's preset. For 8 digits widthFor takes 61 pixels, rounds them up to 64 and returns 64 /
  // 7, about 9.14. A count of zero is treated like a missing one.
  const usual = digits ? widthFor(digits) : sheet.columnWidth;
  sheet.columnWidth = numberOf(format, 'defaultColWidth') ?? usual;
  sheet.hiddenRows = flagOf(format, 'zeroHeight');
  sheet.columns = childrenOf(childOf(root, 'cols'), 'col').map(columnOf);
  sheet.merges = readMerges(root);
  sheet.conditional = readConditional(root, overlays);
  sheet.validations = readValidations(root);
  sheet.links = readLinks(root, (id) => relationships.find((relationship) => relationship.id === id)?.target);
  sheet.filter = readFilter(childOf(root, 'autoFilter'), overlays, childOf(root, 'sortState'));
  sheet.protection = protectionOf(childOf(root, 'sheetProtection'));
  sheet.page = readPageSetup(root);
  const view = viewOf(childOf(childOf(root, 'sheetViews'), 'sheetView'));
  // A chart that has a sheet to itself stands on plain paper.
  sheet.view = sheet.kind === 'worksheet' ? view : { ...view, headings: false, gridLines: false };
  const selection = selectionOf(childOf(childOf(root, 'sheetViews'), 'sheetView'));
  // The merges have to be in place by now, because withMerges and activeCell take them from the
  // sheet.
  const ranges = selection.ranges.map((range) => withMerges(sheet, range));
  sheet.selection = { ...activeCell(sheet, ranges, selection), ranges };
  sheet.comments = partsOf('comments').flatMap((part) => commentsOf(treeOf(part)));
  // Ids without a matching part drop out here, and tables without a readable range in the next
  // step.
  const tables = childrenOf(childOf(root, 'tableParts'), 'tablePart').flatMap((entry) => partOf(linkOf(entry)) ?? []);
  sheet.tables = tables.flatMap((part) => {
    const tree = treeOf(part);
    const table = tree && readTable(tree, overlays);
    return table ? [table] : [];
  });
  sheet.drawing = readDrawing(sheet.wb, partOf(linkOf(childOf(root, 'drawing'))));
  // Runs last, since it changes the rows already stored. Tables carry filters of their own beside
  // the sheet's.
  for (const filter of [sheet.filter, ...sheet.tables.map((table) => table.filter)]) markFiltered(sheet.rows, filter);
}

/** Without a width of its own a column has room for so many digits, rounded up to eight pixels. */
export const widthFor = (digits: number): number => (Math.ceil((digits * 7 + 5) / 8) * 8) / 7;

/**
 * Matches the local name, so the id is found whatever prefix the file gives the relationships
 * namespace.
 */
const linkOf = (element: XmlElement | undefined): string | undefined =>
  element?.attributes.find(({ localName }) => localName === 'id')?.value;

/**
 * The file counts columns from 1 and includes both ends, the model counts from 0: min 2 and max 4
 * become c1 1 and c2 3. A style or outline level of 0 is left out as the default, but a width of 0
 * is kept.
 */
function columnOf(element: XmlElement): Column {
  const [c1, c2] = [numberOf(element, 'min') ?? 1, numberOf(element, 'max') ?? 1];
  const [width, s, outline] = ['width', 'style', 'outlineLevel'].map((name) => numberOf(element, name));
  const column: Column = {
    c1: c1 - 1,
    c2: c2 - 1,
    ...(width !== undefined && { width }),
    ...(flagOf(element, 'customWidth') && { customWidth: true }),
    ...(flagOf(element, 'hidden') && { hidden: true }),
    ...(s && { s }),
    ...(outline && { outline }),
    ...(flagOf(element, 'collapsed') && { collapsed: true }),
  };
  return readFrom(column, element);
}

function viewOf(element: XmlElement | undefined): SheetView {
  const pane = childOf(element, 'pane');
  const isFrozen = pane?.getAttribute('state')?.startsWith('frozen') ?? false;
  // The split counts rows or columns only in a frozen pane. In one that is merely split it is a
  // distance, so it must not be taken for a count and gives 0.
  const split = (name: string) => (isFrozen ? (numberOf(pane, name) ?? 0) : 0);
  const corner = parseRange(element?.getAttribute('topLeftCell') ?? '');
  return {
    zoom: numberOf(element, 'zoomScale') ?? 100,
    frozen: { rows: split('ySplit'), columns: split('xSplit') },
    top: { r: corner?.r1 ?? 0, c: corner?.c1 ?? 0 },
    gridLines: flagOf(element, 'showGridLines', true),
    headings: flagOf(element, 'showRowColHeaders', true),
    formulas: flagOf(element, 'showFormulas'),
    zeros: flagOf(element, 'showZeros', true),
    rightToLeft: flagOf(element, 'rightToLeft'),
  };
}

function selectionOf(view: XmlElement | undefined): Sheet['selection'] {
  const active = childOf(view, 'pane')?.getAttribute('activePane') ?? 'topLeft';
  // A view may hold one selection per pane. The one that counts belongs to the active pane, and on
  // both sides a missing name means topLeft.
  const found = childrenOf(view, 'selection').find((entry) => (entry.getAttribute('pane') ?? 'topLeft') === active);
  const cell = parseRange(found?.getAttribute('activeCell') ?? 'A1') ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
  const ranges = parseRanges(found?.getAttribute('sqref'));
  // Without a usable sqref the active cell itself is the selection, so there is at least one
  // range.
  return { r: cell.r1, c: cell.c1, ranges: ranges.length > 0 ? ranges : [cell] };
}

/** The file's switches say what is forbidden. */
function protectionOf(element: XmlElement | undefined): SheetProtection | null {
  if (!flagOf(element, 'sheet')) return null;
  // A switch that is on forbids its action. A missing one forbids it too, unless the action is
  // among FREE_ACTIONS, so the default differs by name.
  const allowed = PROTECTED_ACTIONS.filter((name) => !flagOf(element, name, !FREE_ACTIONS.has(name)));
  const [hash, old] = ['hashValue', 'password'].map((name) => element?.getAttribute(name));
  // A hashValue wins over the older password attribute. The empty algorithm marks the older kind,
  // which has no salt or spin count.
  const password = hash
    ? {
        algorithm: element?.getAttribute('algorithmName') ?? '',
        hash,
        salt: element?.getAttribute('saltValue') ?? '',
        spins: numberOf(element, 'spinCount') ?? 0,
      }
    : old
      ? { algorithm: '', hash: old }
      : null;
  return { allowed: new Set(allowed), password };
}

function commentsOf(root: XmlElement | null): Comment[] {
  const authors = childrenOf(childOf(root, 'authors'), 'author').map(({ textContent }) => textContent);
  return childrenOf(childOf(root, 'commentList'), 'comment').flatMap((element) => {
    const place = parseRange(element.getAttribute('ref') ?? '');
    // Formatted text is split into runs, so the pieces are collected at any depth and joined in
    // order.
    const text = childOf(element, 'text')
      ?.getElementsByTagNameNS('*', 't')
      .map(({ textContent }) => unescaped(textContent))
      .join('');
    // Authors are referred to by position, and a missing authorId means the first.
    const author = authors[numberOf(element, 'authorId') ?? 0] ?? '';
    return place ? [readFrom({ r: place.r1, c: place.c1, author, text: text ?? '' }, element)] : [];
  });
}

/** Files only say that a row is hidden. Those under an active filter are its own. */
function markFiltered(rows: readonly (Row | undefined)[], filter: AutoFilter | null): void {
  if (!filter || filter.columns.size === 0) return;
  // The header row stays out and the last row is included: for A1:C10, r1 is 0 and r2 is 9, so the
  // slice covers indexes 1 to 9. Rows may be missing from the array.
  for (const row of rows.slice(filter.range.r1 + 1, filter.range.r2 + 1)) {
    if (!row?.hidden) continue;
    // Changes the row object itself. A row is then no longer hidden, so a second filter over the
    // same rows passes it by.
    const changed = row as Mutable<Row>;
    [changed.hidden, changed.filtered] = [false, true];
  }
}
