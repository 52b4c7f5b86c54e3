/*
 * Works out where a worksheet's markup differs from the model and writes the part with just that
 * replaced. prepareSheet compares the sheet with its state when read and gathers edits, which are
 * stretches of the old text with new values, and owned, which holds whole elements by name. This
 * registers texts and formats in the pools. The returned write comes later, when relationships can
 * be added: it patches the edits in first, because their positions count in the old text, and then
 * merges the owned elements.
 */
import type { Markup } from '../../suite/package/merge.ts';
import { merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import type { RelationshipBuilder } from '../../suite/package/output.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { basisPlaceOf, originalOf, originOf, xmlOf } from '../../suite/source/origins.ts';
import { outlineLevels } from '../data/outline.ts';
import type { HeaderFooter, PageSetup } from '../model/page-setup.ts';
import { cellName, parseRange, rangeName } from '../model/ranges.ts';
import type { ConditionalFormat, Validation } from '../model/rules.ts';
import {
  type Column,
  FREE_ACTIONS,
  PROTECTED_ACTIONS,
  type Sheet,
  type SheetProtection,
  type SheetView,
} from '../model/workbook.ts';
import { asRead } from '../read/as-read.ts';
import { childOf, childrenOf, numberOf } from '../read/fonts.ts';
import { extended, rangeList } from '../read/rules.ts';
import { unescaped } from '../read/shared-strings.ts';
import { NEW_SHEET } from './new-workbook.ts';
import { conditionalXml, linkXml, validationXml } from './rules.ts';
import { type CellPools, RowWriter, withAttributes } from './sheet-data.ts';
import { colorXml } from './styles.ts';
import { filterXml, sortXml } from './tables.ts';
import { escaped, tag } from './text.ts';

export interface PreparedSheet {
  changed: boolean;
  formulasMoved: boolean;
  /** The sheet's part. `parts` are markup that leads to parts of their own, by the names of the elements. */
  write: (rels: RelationshipBuilder, parts?: Readonly<Record<string, Markup>>) => string;
}

/**
 * Gives an element's name in the form that merge is handed, with the namespace in braces.
 */
const key = (name: string): string => `{${NS.s}}${name}`;

/** Works out what of a sheet is to be written, so that the texts and formats it needs are known before any part is. */
export function prepareSheet(
  sheet: Sheet,
  pools: CellPools,
  isSelected: boolean | null,
  kept: readonly XmlEdit[] = [],
): PreparedSheet {
  // Null when there is no read state to compare with; the sheet then counts as changed in all its
  // fields.
  const old = asRead(sheet);
  const text = (sheet.part !== null && sheet.wb.pkg?.text(sheet.part)) || NEW_SHEET;
  const root = parse(text);
  const data = childOf(root, 'sheetData');
  const rows = data ? rowsOf(sheet, text, data, pools) : { edits: [], formulasMoved: false };
  const owned = data ? ownedElements(sheet, old, root, pools) : {};
  // Without a read state the first test compares the list with itself and fails, so a new sheet
  // with links needs the second.
  const linksChanged = sheet.links !== (old?.links ?? sheet.links) || (!old && sheet.links.length > 0);
  const view = viewEdits(sheet, old?.view, root, isSelected);
  // This needs owned to be complete, since entries in extensions follow the ids and ranges of the
  // new conditionalFormatting markup.
  const extensions = old ? extensionEdits(sheet, old, root, owned) : [];
  const edits = [...rows.edits, ...view, ...extensions, ...kept];
  const changed = !old || edits.length > 0 || linksChanged || Object.keys(owned).length > 0;

  function write(rels: RelationshipBuilder, parts: Readonly<Record<string, Markup>> = {}): string {
    // A copy, so that links and parts added for one output don't get into owned.
    const all: Record<string, Markup> = { ...owned };
    if (linksChanged) {
      // Links wait until now because their addresses need relationships, which exist just while
      // the part is written.
      const links = sheet.links.map((link) => linkXml(link, (url) => rels.add(`${NS.rel}/hyperlink`, url, true)));
      all.hyperlinks = links.length > 0 ? `<hyperlinks xmlns:r="${NS.rel}">${links.join('')}</hyperlinks>` : [];
    }
    // Given parts come last and win over an element of the same name.
    for (const [name, markup] of Object.entries(parts)) all[name] = markup;
    const named = Object.entries(all).map(([name, markup]) => [key(name), inNamespace(markup, root)]);
    return merge(patch(text, edits), Object.fromEntries(named), 's:CT_Worksheet');
  }
  return { changed, formulasMoved: rows.formulasMoved, write };
}

/** In a part whose own elements have a prefix, names without one would mean nothing. */
export function inNamespace(markup: Markup, root: XmlElement): Markup {
  if (!root.prefix) return markup;
  // Declaring the namespace on the first tag is enough, as unprefixed children inherit it. Markup
  // that was copied from the part begins with a prefixed name, which the pattern doesn't match,
  // and stays as it is.
  const declare = (text: string) => (/^<\w+[\s>/]/.test(text) ? text.replace(/^<\w+/, `$& xmlns="${NS.s}"`) : text);
  return typeof markup === 'string' ? declare(markup) : markup.map(declare);
}

function rowsOf(sheet: Sheet, text: string, data: XmlElement, pools: CellPools) {
  const place = placed(data);
  // In a self-closing tag the slash is the last character but one. There is no old content then,
  // so start and end fall together for the RowWriter.
  const isEmpty = text[place.openEnd - 2] === '/';
  const end = isEmpty ? place.openEnd : text.lastIndexOf('</', place.end - 1);
  const prefix = data.prefix ? `${data.prefix}:` : '';
  const writer = new RowWriter(sheet, { text, start: place.openEnd, end, prefix }, pools);
  const content = writer.write();
  // Read after write, which sets it even when the content comes out unchanged.
  const { formulasMoved } = writer;
  if (content === null) return { edits: [], formulasMoved };
  // A self-closing sheetData has no room for rows, so the whole element is replaced by one with an
  // opening and a closing tag.
  const edit = isEmpty
    ? { start: place.start, end: place.end, value: `<${data.nodeName}>${content}</${data.nodeName}>` }
    : { start: place.openEnd, end, value: content };
  return { edits: [edit], formulasMoved };
}

/**
 * Without items the container goes as well, which an empty list expresses. Otherwise count follows
 * from the items and can't disagree with them.
 */
const listOf = (name: string, items: readonly string[], attributes = {}): Markup =>
  items.length > 0 ? tag(name, { count: items.length, ...attributes }, ...items) : [];

/** The elements of all fields that are no longer as they were read. */
function ownedElements(
  sheet: Sheet,
  old: Readonly<Sheet> | null,
  root: XmlElement,
  pools: CellPools,
): Record<string, Markup> {
  const owned: Record<string, Markup> = {};
  // Fields are compared by identity, so an edit has to put a new array or object in place. A
  // change inside the old one goes unnoticed here.
  const isChanged = (field: keyof Sheet) => (old ? old[field] !== sheet[field] : true);
  const { styles } = pools;
  // Formats of columns are registered even when the cols element stays as it is, since its text
  // goes on using them.
  for (const column of sheet.columns) if (column.s) styles.use(column.s);

  // Here it matters just whether pages are fitted at all; the numbers of pages are said in
  // pageSetup.
  if (isChanged('tab') || isChanged('outline') || Boolean(old?.page.fit) !== Boolean(sheet.page.fit)) {
    owned.sheetPr = propertiesXml(sheet, childOf(root, 'sheetPr'));
  }
  const used = sheet.used();
  const known = parseRange(childOf(root, 'dimension')?.getAttribute('ref') ?? '');
  // Some programs read no further than this says.
  if (used && known && (used.r2 > known.r2 || used.c2 > known.c2)) {
    // The range can grow but not shrink: A1:C10 with cells used down to B12 becomes A1:C12, as
    // column C already lies beyond B.
    owned.dimension = tag('dimension', {
      ref: rangeName({ ...known, r2: Math.max(used.r2, known.r2), c2: Math.max(used.c2, known.c2) }),
    });
  }
  const format = childOf(root, 'sheetFormatPr');
  const levels = outlineLevels(sheet);
  // Other programs show no groups beyond those that this announces.
  const isDeeper =
    levels.rows > (numberOf(format, 'outlineLevelRow') ?? 0) ||
    levels.columns > (numberOf(format, 'outlineLevelCol') ?? 0);
  if (isChanged('rowHeight') || isChanged('columnWidth') || isChanged('hiddenRows') || isDeeper) {
    // An entry that is missing or undefined leaves the attribute as the file has it, while null
    // and false take it away. That is why undefined ones are filtered out before withAttributes,
    // which would treat them like null.
    const values = {
      ...(isDeeper && { outlineLevelRow: levels.rows || null, outlineLevelCol: levels.columns || null }),
      defaultRowHeight: sheet.rowHeight,
      defaultColWidth: !old || isChanged('columnWidth') ? sheet.columnWidth : undefined,
      customHeight: isChanged('rowHeight') && Boolean(old),
      zeroHeight: sheet.hiddenRows,
    };
    const text = format ? textOf(format) : '<sheetFormatPr/>';
    const stays = Object.entries(values).filter(([, value]) => value !== undefined);
    owned.sheetFormatPr = withAttributes(text, Object.fromEntries(stays));
  }
  if (isChanged('columns')) {
    owned.cols =
      sheet.columns.length > 0
        ? tag('cols', {}, ...sheet.columns.map((column) => columnXml(column, sheet.columnWidth)))
        : [];
  }
  if (isChanged('merges')) {
    owned.mergeCells = listOf(
      'mergeCells',
      sheet.merges.map((range) => tag('mergeCell', { ref: rangeName(range) })),
    );
  }
  const added = EXTENDED.flatMap((name) => extended(root, `${name}s`, name));
  // Records that live in an extension are patched there by extensionEdits. Writing them among the
  // plain elements too would make them count twice.
  const apart = new Set<object>(inExtensions(sheet, added).values());
  const isOwn = (record: object) => !apart.has(record);
  if (isChanged('conditional')) {
    owned.conditionalFormatting = sheet.conditional.filter(isOwn).map((format) => conditionalXml(format, styles));
  }
  if (isChanged('validations')) {
    owned.dataValidations = listOf('dataValidations', sheet.validations.filter(isOwn).map(validationXml));
  }
  if (isChanged('filter')) {
    owned.autoFilter = sheet.filter ? filterXml(sheet.filter, styles) : [];
    owned.sortState = sheet.filter?.sorted ? sortXml(sheet.filter, styles) : [];
  }
  if (isChanged('protection')) owned.sheetProtection = sheet.protection ? protectionXml(sheet.protection) : [];
  if (isChanged('page')) {
    // Both states are built upon the same old elements, so comparing their markup shows which
    // elements a change of the page really affects. The others keep their text.
    const before = old && pageElements(old.page, root);
    for (const [name, markup] of Object.entries(pageElements(sheet.page, root))) {
      if (!before || String(before[name]) !== String(markup)) owned[name] = markup;
    }
  }
  return owned;
}

function textOf(element: XmlElement): string {
  const { text, start, end } = placed(element);
  return text.slice(start, end);
}

function propertiesXml({ tab, outline, page }: Sheet, old: XmlElement | undefined): string {
  const own = new Set(['tabColor', 'outlinePr', 'pageSetUpPr']);
  // Children that the model doesn't cover are carried over as text, and the old attributes below
  // likewise, since the element is replaced as a whole.
  const others = (old?.children ?? []).filter(({ localName }) => !own.has(localName)).map(textOf);
  const content = [
    colorXml('tabColor', tab),
    outline.below && outline.right
      ? ''
      : tag('outlinePr', { summaryBelow: outline.below ? null : 0, summaryRight: outline.right ? null : 0 }),
    page.fit ? tag('pageSetUpPr', { fitToPage: true }) : '',
    ...others,
  ];
  const attributes = Object.fromEntries((old?.attributes ?? []).map(({ name, value }) => [name, value]));
  return tag('sheetPr', attributes, ...content);
}

/** `usual` is the width of columns that say none, as those that only have a format. */
const columnXml = (column: Column, usual: number): string =>
  xmlOf(column, ({ c1, c2, width, customWidth, hidden, s, outline, collapsed }) =>
    tag('col', {
      min: c1 + 1,
      max: c2 + 1,
      width: width ?? Math.trunc(usual * 256) / 256,
      style: s,
      hidden,
      customWidth,
      outlineLevel: outline,
      collapsed,
    }),
  );

function protectionXml({ allowed, password }: SheetProtection): string {
  // A password with a named algorithm takes four attributes; one without has just its hash, in a
  // single attribute.
  const secret = password?.algorithm
    ? {
        algorithmName: password.algorithm,
        hashValue: password.hash,
        saltValue: password.salt,
        spinCount: password.spins,
      }
    : { password: password?.hash };
  // In the file 1 means forbidden. Actions in FREE_ACTIONS are allowed by default and the others
  // forbidden, and whatever agrees with its default is left out. So an allowed action outside that
  // set gets 0, and a forbidden one inside it gets 1.
  const flags = PROTECTED_ACTIONS.map((name) => {
    const forbidden = !allowed.has(name);
    return [name, forbidden === !FREE_ACTIONS.has(name) ? null : forbidden ? 1 : 0] as const;
  });
  return tag('sheetProtection', { ...secret, sheet: true, ...Object.fromEntries(flags) });
}

function pageElements(page: PageSetup, root: XmlElement): Record<string, Markup> {
  const old = childOf(root, 'pageSetup');
  // Starting from the old tag keeps attributes that the model doesn't hold. A scale of 100 and a
  // count of one page are defaults and left out, whereas a count of 0 is written.
  const setup = withAttributes(old ? textOf(old) : '<pageSetup/>', {
    paperSize: page.paper,
    scale: page.scale === 100 ? null : page.scale,
    firstPageNumber: page.firstPage,
    fitToWidth: page.fit && page.fit.width !== 1 ? page.fit.width : null,
    fitToHeight: page.fit && page.fit.height !== 1 ? page.fit.height : null,
    pageOrder: page.overThenDown ? 'overThenDown' : null,
    orientation: page.landscape ? 'landscape' : 'portrait',
    blackAndWhite: page.blackAndWhite,
    useFirstPageNumber: page.firstPage !== null,
  });
  const options = tag('printOptions', {
    horizontalCentered: page.centerAcross,
    verticalCentered: page.centerDown,
    headings: page.headings,
    gridLines: page.gridLines,
  });
  // max is the last zero-based index that a break reaches across: a row break runs over the
  // columns up to 16383, a column break over the rows up to 1048575.
  const breaks = (name: string, places: readonly number[], max: number) =>
    listOf(
      name,
      places.map((id) => tag('brk', { id, max, man: true })),
      { manualBreakCount: places.length },
    );
  // An empty list means that the element isn't wanted. For printOptions that is the case when no
  // flag is set, which shows in a tag without attributes.
  return {
    printOptions: options === '<printOptions/>' ? [] : options,
    pageMargins: tag('pageMargins', page.margins),
    pageSetup: setup,
    headerFooter: headerXml(page.header, page.footer, childOf(root, 'headerFooter')),
    rowBreaks: breaks('rowBreaks', page.rowBreaks, 16383),
    colBreaks: breaks('colBreaks', page.columnBreaks, 1048575),
  };
}

function headerXml(header: HeaderFooter, footer: HeaderFooter, old: XmlElement | undefined): Markup {
  const text = (name: string, value: string | undefined) => (value ? tag(name, {}, escaped(value)) : '');
  // An empty string counts as well as a text: a first page that is to have no header needs its
  // flag, although the empty element itself isn't written.
  const [even, first] = (['even', 'first'] as const).map(
    (which) => header[which] !== undefined || footer[which] !== undefined,
  );
  // The schema fixes this order.
  const content = [
    text('oddHeader', header.odd),
    text('oddFooter', footer.odd),
    text('evenHeader', header.even),
    text('evenFooter', footer.even),
    text('firstHeader', header.first),
    text('firstFooter', footer.first),
  ].join('');
  // The element is needed without content too when one of the flags is set. Two attributes that
  // the model doesn't hold are taken from the old element.
  return content || even || first
    ? tag(
        'headerFooter',
        {
          differentOddEven: even,
          differentFirst: first,
          scaleWithDoc: old?.getAttribute('scaleWithDoc') ?? null,
          alignWithMargins: old?.getAttribute('alignWithMargins') ?? null,
        },
        content,
      )
    : [];
}

/** `isSelected` is null while the file's own choice of the shown sheet stands. */
function viewEdits(
  { view, selection }: Sheet,
  old: SheetView | undefined,
  root: XmlElement,
  isSelected: boolean | null,
): XmlEdit[] {
  // A part without a view gets no edit.
  const element = childOf(childOf(root, 'sheetViews'), 'sheetView');
  if (!element) return [];
  const { text, start, end } = placed(element);
  const { frozen, top } = view;
  const selects = isSelected === null ? {} : { tabSelected: isSelected };
  const isMoved = JSON.stringify(view) !== JSON.stringify(old ?? view) || !old;
  // What is shown by default is left out when on and written as 0 when off; a zoom of 100 is left
  // out too. If the view hasn't changed, at most the selected state is set.
  const attributes = isMoved
    ? {
        showFormulas: view.formulas,
        showGridLines: view.gridLines ? null : 0,
        showRowColHeaders: view.headings ? null : 0,
        showZeros: view.zeros ? null : 0,
        rightToLeft: view.rightToLeft,
        zoomScale: view.zoom === 100 ? null : view.zoom,
        zoomScaleNormal: view.zoom === 100 ? null : view.zoom,
        ...selects,
      }
    : selects;
  // Nothing is lost by leaving here: the frozen counts belong to view, so an unchanged view can't
  // have new ones.
  if (Object.keys(attributes).length === 0) return [];
  let value = withAttributes(text.slice(start, end), attributes);
  const isRefrozen = frozen.rows !== (old?.frozen.rows ?? 0) || frozen.columns !== (old?.frozen.columns ?? 0);
  if (isRefrozen) {
    // The active pane lies behind the frozen part: one frozen row gives bottomLeft, a row and a
    // column give bottomRight. With top at A1, one frozen row makes A2 the first cell of that
    // pane.
    const pane = `${frozen.rows ? 'bottom' : 'top'}${frozen.columns ? 'Right' : 'Left'}`;
    const isFrozen = frozen.rows > 0 || frozen.columns > 0;
    const content = [
      isFrozen
        ? tag('pane', {
            xSplit: frozen.columns || null,
            ySplit: frozen.rows || null,
            topLeftCell: cellName(top.r + frozen.rows, top.c + frozen.columns),
            activePane: pane,
            state: 'frozen',
          })
        : '',
      tag('selection', {
        pane: isFrozen ? pane : null,
        activeCell: cellName(selection.r, selection.c),
        sqref: cellName(selection.r, selection.c),
      }),
    ].map((markup) => String(inNamespace(markup, root)));
    // The view's old children are all replaced. Its opening tag, with the attributes set above,
    // stays and loses its slash if it was self-closing.
    const open = value.slice(0, value.indexOf('>') + 1).replace(/\s*\/>$/, '>');
    value = `${open}${content.join('')}</${element.nodeName}>`;
  }
  return value === text.slice(start, end) ? [] : [{ start, end, value }];
}

/** The records that stand in the sheet's extensions, also after edits, by the place of their elements. */
function inExtensions(sheet: Sheet, elements: readonly XmlElement[]): Map<number, ConditionalFormat | Validation> {
  const starts = new Set(elements.map((element) => placed(element).start));
  const found = new Map<number, ConditionalFormat | Validation>();
  for (const record of [...sheet.conditional, ...sheet.validations]) {
    const start = basisPlaceOf(record)?.start;
    // The first record from a place owns the element there. Another one with the same origin isn't
    // listed and is therefore written among the plain rules.
    if (start !== undefined && starts.has(start) && !found.has(start)) found.set(start, record);
  }
  return found;
}

const EXTENDED = ['conditionalFormatting', 'dataValidation'];

/**
 * Newer kinds of rules stand in extensions at the sheet's end, and details of older ones too. They follow the rules that
 * they belong to.
 */
function extensionEdits(
  sheet: Sheet,
  old: Readonly<Sheet>,
  root: XmlElement,
  owned: Readonly<Record<string, Markup>>,
): XmlEdit[] {
  const ranges = new Map<string, string>();
  // A plain rule names its entry in the extension by an id in braces. This notes for each id in
  // the rewritten formats the ranges where it counts now.
  for (const markup of [owned.conditionalFormatting ?? []].flat()) {
    const sqref = /\ssqref="([^"]*)"/.exec(markup)?.[1] ?? '';
    for (const [, id = ''] of markup.matchAll(/id>\s*(\{[^}]*\})\s*</g)) ranges.set(id, sqref);
  }
  // These places tell an entry whose record has been deleted from one that was never read as a
  // record.
  const read = new Set([...old.conditional, ...old.validations].map((record) => originOf(record)?.start));
  const edits: XmlEdit[] = [];
  for (const name of EXTENDED) {
    const elements = extended(root, `${name}s`, name);
    const records = inExtensions(sheet, elements);
    /** Where the element's rules count now; null when they are gone, undefined while nothing has changed. */
    const rangesNow = (element: XmlElement): string | null | undefined => {
      const { start } = placed(element);
      const record = records.get(start);
      // A record that still has its origin is unedited, so its entry can stay. An edited one
      // brings its present ranges.
      if (record) return originOf(record) ? undefined : rangeList(record.ranges);
      if (read.has(start)) return null;
      // What remains are entries that add details to plain rules. While the plain formats aren't
      // rewritten, these stay too.
      if (!owned.conditionalFormatting || name !== 'conditionalFormatting') return undefined;
      // Such an entry takes over the ranges of the plain rule that names its id, and goes if none
      // of the rewritten ones does.
      const id = element.children.map((rule) => rule.getAttribute('id') ?? '').find((entry) => ranges.has(entry));
      return id === undefined ? null : ranges.get(id);
    };
    const gone = elements.filter((element) => rangesNow(element) === null);
    // An empty list is not allowed, so the whole extension goes with its last entry.
    const isAll = gone.length === elements.length;
    // Two steps up from an entry is the extension around its list. The set makes sure that it is
    // removed once and not once per entry; without entries it is empty and nothing happens.
    const removed = isAll ? new Set(gone.flatMap(({ parentNode }) => parentNode?.parentNode ?? [])) : gone;
    for (const element of removed) edits.push({ ...boundsOf(element), value: '' });
    for (const element of elements) {
      const sqref = rangesNow(element);
      if (sqref === null || sqref === undefined) continue;
      const holder = childOf(element, 'sqref');
      if (holder && holder.textContent !== sqref) edits.push(textEdit(holder, sqref));
      const record = records.get(placed(element).start);
      // An entry without a record just follows its ranges. With one, its rules or formulas are
      // brought up to date as well.
      if (record) edits.push(...('rules' in record ? ruleEdits(element, record) : formulaEdits(element, record)));
    }
  }
  return edits;
}

/** An extension has its formulas in elements of their own. */
function formulaEdits(element: XmlElement, { formulas }: { formulas: readonly string[] }): XmlEdit[] {
  // Rules hold their f elements directly, validations hold them inside formula1 and formula2.
  // Either way the places line up with the record's formulas by position.
  const places = element.children.flatMap((child) => {
    if (child.localName === 'f') return child;
    return /^formula[12]$/.test(child.localName) ? childrenOf(child, 'f') : [];
  });
  return places.flatMap((place, at) => {
    const formula = formulas[at];
    // A place for which the record has no formula is left alone, and an equal text causes no edit.
    return formula === undefined || unescaped(place.textContent) === formula ? [] : textEdit(place, escaped(formula));
  });
}

function ruleEdits(element: XmlElement, record: ConditionalFormat): XmlEdit[] {
  // Rules are matched by where their old elements start, because their order and number may have
  // changed. Rules without such a place match no element.
  const [now, before] = [record.rules, originalOf(record)?.rules ?? []].map(
    (rules) => new Map(rules.map((rule) => [basisPlaceOf(rule)?.start, rule])),
  );
  return childrenOf(element, 'cfRule').flatMap((holder) => {
    const { text, start, end, openEnd } = placed(holder);
    const [rule, old] = [now?.get(start), before?.get(start)];
    // What isn't understood stays.
    if (!old) return [];
    // The rule was read from here but is no longer in the record, so its element goes.
    if (!rule) return [{ start, end, value: '' }];
    const { priority } = rule;
    // The priority edit covers the opening tag alone and the formula edits lie behind it, so they
    // can't overlap.
    return [
      ...(priority === old.priority
        ? []
        : [{ start, end: openEnd, value: withAttributes(text.slice(start, openEnd), { priority }) }]),
      ...('formulas' in rule ? formulaEdits(holder, rule) : []),
    ];
  });
}

/**
 * Picks just the two positions, so that the result can be spread into an edit.
 */
function boundsOf(element: XmlElement): { start: number; end: number } {
  const { start, end } = placed(element);
  return { start, end };
}

/**
 * Replaces the whole element under its old name, prefix included. The markup goes in as it is, so
 * formulas have to be escaped by the caller.
 */
const textEdit = (element: XmlElement, markup: string): XmlEdit => ({
  ...boundsOf(element),
  value: `<${element.nodeName}>${markup}</${element.nodeName}>`,
});
