/*
 * Turns a workbook into the parts of a package, each with a flag for whether it changed and a
 * function that gives its text. Sheets are prepared first, with the shared pools of strings,
 * styles and metadata at hand; then the parts are described, and savePackage gets them together
 * with the names of those to remove. Changes to tables, drawings, names and the order of sheets
 * are found by comparing identity with what asRead gives, so an edit has to replace such an array
 * and not alter it in place.
 */
import type { ChartObject } from '../../suite/drawing/model.ts';
import { writeContext } from '../../suite/drawing/write/part-context.ts';
import type { OfficeFormat } from '../../suite/package/formats.ts';
import type { LossDocument } from '../../suite/package/losses.ts';
import { type Markup, merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import type { RelationshipBuilder } from '../../suite/package/output.ts';
import { relationshipType, XML_DECLARATION } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { patch, type XmlEdit } from '../../suite/package/source-text.ts';
import type { PackageOutput } from '../../suite/package/writer.ts';
import type { Bytes } from '../../suite/package/zip.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { basisOf, originOf, xmlOf } from '../../suite/source/origins.ts';
import { type DocumentPart, savePackage } from '../../suite/source/save-package.ts';
import type { Table } from '../model/tables.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { asRead } from '../read/as-read.ts';
import { childOf, numberOf } from '../read/fonts.ts';
import { liveChart } from '../objects/live-charts.ts';
import { keptEdits } from '../structure/kept-references.ts';
import { commentBoxes, commentsXml } from './comments.ts';
import { drawingXml } from './drawing.ts';
import { CellMetadata } from './metadata.ts';
import { lostPivots, pivotCaches } from './pivot-caches.ts';
import { StringWriter } from './shared-strings.ts';
import { withAttributes } from './sheet-data.ts';
import { inNamespace, type PreparedSheet, prepareSheet } from './sheet.ts';
import { StyleWriter } from './styles.ts';
import { tableXml } from './tables.ts';
import { escaped, tag } from './text.ts';

const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The workbook as a package of the given format. What nobody changed is copied from the file byte for byte. */
export function writeWorkbook(
  wb: Workbook,
  format: OfficeFormat,
  doc: LossDocument = {},
  media: ReadonlyMap<string, Bytes> = new Map(),
): PackageOutput {
  const { pkg } = wb;
  if (!pkg?.main) throw new Error('A workbook is written from a package');
  return new WorkbookWriter(wb, pkg, pkg.main, media).write(format, doc);
}

const NOTHING: Sheet['drawing'] = [];

/** An element of a sheet that leads to a part of its own. */
const linkTo = (rels: RelationshipBuilder, element: string, kind: string, part: string): string =>
  tag(element, { 'xmlns:r': NS.rel, 'r:id': rels.add(`${NS.rel}/${kind}`, `/${part}`) });

/**
 * Serves one save. The pools and the names it hands out grow while it works, so a second write
 * would start from what the first one left.
 */
class WorkbookWriter {
  private readonly wb: Workbook;
  private readonly pkg: SourcePackage;
  private readonly main: string;
  private readonly root: XmlElement;
  private readonly old: Readonly<Workbook> | null;
  private readonly strings: StringWriter;
  private readonly styles: StyleWriter;
  private readonly metadata: CellMetadata;
  /**
   * Names given to new parts, by the object that owns them. Asking again with the same object
   * gives the same name, which is how a part and the links to it agree.
   */
  private readonly names = new Map<object, string>();
  /** What parts that are only kept say of cells that have moved. */
  private readonly kept: Map<string, XmlEdit[]>;
  /** Pictures that no file holds yet. */
  private readonly media: ReadonlyMap<string, Bytes>;

  constructor(wb: Workbook, pkg: SourcePackage, main: string, media: ReadonlyMap<string, Bytes>) {
    const root = pkg.xml(main);
    if (!root) throw new Error('The package has no workbook');
    this.wb = wb;
    this.pkg = pkg;
    this.main = main;
    this.root = root;
    this.old = asRead(wb);
    this.kept = keptEdits(wb);
    this.media = media;
    this.strings = new StringWriter(wb.strings);
    this.styles = new StyleWriter(wb);
    const marks = this.partOf('sheetMetadata');
    this.metadata = new CellMetadata(marks === undefined ? null : pkg.text(marks));
  }

  write(format: OfficeFormat, doc: LossDocument): PackageOutput {
    const { wb, old, main, pkg } = this;
    // Results alone are no reason to change a file.
    if (wb.history.untouched && old) {
      // An untouched workbook lists just its main part, as unchanged, and skips all the preparing.
      const part: DocumentPart = { name: main, source: main, changed: false, write: () => '' };
      return savePackage({ pkg, doc, format, parts: [part] });
    }
    // Each sheet says for itself whether it is selected, so a new active sheet concerns all of
    // them. Otherwise null is passed on instead of yes or no.
    const isMoved = old?.active !== wb.active || this.sheetsChanged();
    // All sheets are prepared before any part is described, because workbookPart and poolParts ask
    // at once whether strings or metadata were added.
    const prepared = wb.sheets.map((sheet) => {
      const isSelected = isMoved ? sheet === wb.activeSheet : null;
      return {
        sheet,
        ...prepareSheet(
          sheet,
          { strings: this.strings, styles: this.styles, metadata: this.metadata },
          isSelected,
          this.kept.get(sheet.part ?? ''),
        ),
      };
    });
    const sheets = prepared.flatMap((entry) => this.sheetParts(entry.sheet, entry));
    // The calculation chain lists the cells that hold formulas. Once formulas or sheets have moved
    // it would point at the wrong ones, so it is dropped; the format lets it be absent.
    const chain = this.partOf('calcChain');
    const removed = [
      ...(old?.sheets ?? []).flatMap(({ part }) =>
        part && !wb.sheets.some((sheet) => sheet.part === part) ? part : [],
      ),
      ...(chain && (prepared.some(({ formulasMoved }) => formulasMoved) || this.sheetsChanged()) ? [chain] : []),
      ...this.lostTables(),
      ...lostPivots(wb).parts,
    ];
    const known = [this.workbookPart(), ...sheets, ...this.poolParts()];
    // Parts that are described above or about to be removed are held back from keptParts, so that
    // none is listed twice or brought back.
    const parts = [...known, ...this.keptParts(new Set([...known.map(({ source }) => source), ...removed]))];
    return savePackage({ pkg, doc, format, parts, removed });
  }

  /**
   * The slash makes the last segment of the type match as a whole, so "styles" doesn't find
   * "tableStyles". Gives the first match, or undefined.
   */
  private partOf(kind: string): string | undefined {
    return this.pkg.rels(this.main).find(({ type }) => relationshipType(type)?.endsWith(`/${kind}`))?.part;
  }

  /**
   * Compares by position and identity, so moving a sheet counts too: A, B against B, A has the
   * same length but differs at 0. A new name for a sheet doesn't count here; workbookPart looks
   * for that.
   */
  private sheetsChanged(): boolean {
    const before = this.old?.sheets ?? [];
    return before.length !== this.wb.sheets.length || before.some((sheet, i) => sheet !== this.wb.sheets[i]);
  }

  private keptParts(known: ReadonlySet<string | undefined>): DocumentPart[] {
    return Array.from(this.kept).flatMap(([name, edits]): DocumentPart[] => {
      const write = () => patch(this.pkg.text(name) ?? '', edits);
      return known.has(name) ? [] : [{ name, source: name, changed: true, write }];
    });
  }

  /** What the package calls a part that has none yet. */
  private newName(owner: object, folder: string, stem: string, extension = 'xml'): string {
    const known = this.names.get(owner);
    if (known) return known;
    // Names in the package and names handed out during this save are both taken. With sheet1 and
    // sheet2 in the package, two new sheets become sheet3 and sheet4.
    const taken = new Set([...this.pkg.names, ...this.names.values()]);
    let number = 1;
    while (taken.has(`${folder}/${stem}${number}.${extension}`)) number++;
    const name = `${folder}/${stem}${number}.${extension}`;
    this.names.set(owner, name);
    return name;
  }

  private sheetParts(sheet: Sheet, prepared: PreparedSheet): DocumentPart[] {
    const old = asRead(sheet);
    const name =
      sheet.part ?? this.newName(sheet, sheet.kind === 'chart' ? 'xl/chartsheets' : 'xl/worksheets', 'sheet');
    // Without an earlier state the first test compares the array with itself and is false, so the
    // second has to catch new sheets that have tables.
    const tablesChanged = sheet.tables !== (old?.tables ?? sheet.tables) || (!old && sheet.tables.length > 0);
    const tables = tablesChanged ? sheet.tables.map((table) => this.tablePart(sheet, table)) : [];
    const drawing = this.drawingPart(sheet);
    // A drawing with a source is already linked from its sheet, so just a new one makes the sheet
    // itself change.
    const isDrawn = drawing !== null && !drawing.source;
    const comments = old ? [] : this.commentParts(sheet);
    // A new chart sheet has no cells, so what was prepared for it is passed over. One that came
    // from the file goes on below and keeps its part.
    if (sheet.kind === 'chart' && !sheet.part) return this.chartSheet(name, drawing);
    const part: DocumentPart = {
      name,
      ...(sheet.part && { source: sheet.part }),
      ...(!sheet.part && { contentType: `${TYPES}.worksheet+xml` }),
      changed: prepared.changed || tablesChanged || isDrawn,
      // Links can be made only here, where the relationships of this very part are at hand.
      // Elements are handed on just for what changed.
      write: (rels) => {
        const links = tables.map((table) =>
          tag('tablePart', { 'r:id': rels.add(`${NS.rel}/table`, `/${table.name}`) }),
        );
        // The empty list is for a sheet that lost its last table, whose element has to go.
        const list: Markup =
          links.length > 0
            ? `<tableParts xmlns:r="${NS.rel}" count="${links.length}">${links.join('')}</tableParts>`
            : [];
        const [texts, boxes] = comments;
        if (texts) rels.add(`${NS.rel}/comments`, `/${texts.name}`);
        return prepared.write(rels, {
          ...(boxes && { legacyDrawing: linkTo(rels, 'legacyDrawing', 'vmlDrawing', boxes.name) }),
          ...(tablesChanged && { tableParts: list }),
          ...(isDrawn && { drawing: linkTo(rels, 'drawing', 'drawing', drawing.name) }),
        });
      },
    };
    return [part, ...tables, ...comments, ...(drawing ? [drawing] : [])];
  }

  /** The comments of a sheet that was copied, or read from another kind of file: their texts, and the boxes for them. */
  private commentParts({ comments }: Sheet): DocumentPart[] {
    // newName keeps one name per owner, so two parts need two owners: the array stands for the
    // texts, its first comment for the boxes. An empty array gives no parts.
    const [first] = comments;
    if (!first) return [];
    return [
      {
        name: this.newName(comments, 'xl', 'comments'),
        contentType: `${TYPES}.comments+xml`,
        changed: true,
        write: () => commentsXml(comments),
      },
      {
        name: this.newName(first, 'xl/drawings', 'vmlDrawing', 'vml'),
        contentType: 'application/vnd.openxmlformats-officedocument.vmlDrawing',
        changed: true,
        write: () => commentBoxes(comments),
      },
    ];
  }

  /** A chart that has a new sheet to itself. */
  private chartSheet(name: string, drawing: DocumentPart | null): DocumentPart[] {
    const write = (rels: RelationshipBuilder) =>
      `${XML_DECLARATION}<chartsheet xmlns="${NS.s}"><sheetViews><sheetView zoomToFit="1" workbookViewId="0"/></sheetViews>` +
      `<pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>` +
      `<pageSetup orientation="landscape"/>${drawing ? linkTo(rels, 'drawing', 'drawing', drawing.name) : ''}</chartsheet>`;
    const part = { name, contentType: `${TYPES}.chartsheet+xml`, changed: true, write };
    return [part, ...(drawing ? [drawing] : [])];
  }

  private drawingPart(sheet: Sheet): DocumentPart | null {
    const old = asRead(sheet);
    // Null means that there is nothing to write: the array is the one that was read, or a new
    // sheet has no objects. A drawing that was emptied still gets its part written.
    if (sheet.drawing === (old?.drawing ?? NOTHING) || (!old && sheet.drawing.length === 0)) return null;
    const { pkg } = this;
    // The slash keeps the "vmlDrawing" of comments from being taken for the sheet's drawing.
    const isDrawing = (type: string | null) => relationshipType(type ?? '')?.endsWith('/drawing') ?? false;
    const source = sheet.part === null ? undefined : pkg.rels(sheet.part).find(({ type }) => isDrawing(type))?.part;
    const text = source === undefined ? null : pkg.text(source);
    const name = source ?? this.newName(sheet.drawing, 'xl/drawings', 'drawing');
    return {
      name,
      ...(source ? { source } : { contentType: 'application/vnd.openxmlformats-officedocument.drawing+xml' }),
      changed: true,
      write: (rels, session) => {
        const from = source === undefined ? undefined : { pkg, part: source };
        const context = writeContext({ session, rels, vocabulary: 'xdr', media: this.media, ...(from && { from }) });
        // Other programs show the values that a chart remembers, until they have looked at its cells.
        const chart = (object: ChartObject) =>
          context.chart(object.chart ? { ...object, chart: liveChart(this.wb, object) } : object);
        return drawingXml(
          sheet.drawing,
          { ...context, chart },
          text === null ? null : { text, objects: old?.drawing ?? [] },
        );
      },
    };
  }

  /** The part that a table was read from, also when it was edited since. */
  private tableSource(sheet: Sheet, table: Table): string | undefined {
    // The part is found by its content: the sheet's table parts are searched for the one that
    // holds the text the table was read from. A new table has no such text and gives undefined.
    const text = basisOf(table);
    if (text === undefined || !sheet.part) return undefined;
    return this.pkg
      .rels(sheet.part)
      .find(({ type, part }) => relationshipType(type)?.endsWith('/table') && this.pkg.text(part ?? '')?.includes(text))
      ?.part;
  }

  private tablePart(sheet: Sheet, table: Table): DocumentPart {
    const source = this.tableSource(sheet, table);
    const text = source === undefined ? null : this.pkg.text(source);
    return {
      name: source ?? this.newName(table, 'xl/tables', 'table'),
      ...(source && { source }),
      ...(!source && { contentType: `${TYPES}.table+xml` }),
      changed: !originOf(table),
      write: () => tableXml(table, text, this.styles),
    };
  }

  private lostTables(): string[] {
    return this.wb.sheets.flatMap((sheet) => {
      const before = asRead(sheet)?.tables ?? [];
      if (before === sheet.tables) return [];
      // An edited table still leads to its old part, so that part counts as kept. What remains are
      // parts whose table is gone from the sheet.
      const kept = new Set(sheet.tables.map((table) => this.tableSource(sheet, table)));
      return before.flatMap((table) => {
        const source = this.tableSource(sheet, table);
        return source && !kept.has(source) ? source : [];
      });
    });
  }

  private workbookPart(): DocumentPart {
    const { wb, old, main, root } = this;
    const sheetsChanged = this.sheetsChanged();
    const renamed = wb.sheets.some(
      (sheet) => asRead(sheet)?.name !== sheet.name || asRead(sheet)?.state !== sheet.state,
    );
    const isMoved = sheetsChanged || old?.active !== wb.active;
    // A name that belongs to one sheet is stored with the sheet's position, so moving sheets
    // changes the names even if nobody edited them.
    const namesChanged = wb.names !== old?.names || (sheetsChanged && wb.names.length > 0);
    const write = (rels: RelationshipBuilder) => {
      const owned: Record<string, Markup> = {};
      if (sheetsChanged || renamed) owned.sheets = tag('sheets', {}, ...this.sheetEntries(rels));
      if (isMoved) owned.bookViews = this.bookViews();
      if (namesChanged) owned.definedNames = this.definedNames();
      const caches = pivotCaches(wb, root, { pivotOmitted: lostPivots(wb).numbers });
      if (caches !== undefined) owned.pivotCaches = caches;
      if (this.metadata.added) rels.add(`${NS.rel}/sheetMetadata`, '/xl/metadata.xml');
      if (this.strings.changed && !this.partOf('sharedStrings')) {
        rels.add(`${NS.rel}/sharedStrings`, '/xl/sharedStrings.xml');
      }
      const named = Object.entries(owned).map(([name, markup]) => [`{${NS.s}}${name}`, inNamespace(markup, root)]);
      return merge(this.pkg.text(main) ?? '', Object.fromEntries(named), 's:CT_Workbook');
    };
    // New parts for metadata or strings need a link from the workbook, so they make this part
    // change even where its text stays the same. The targets in write must match the names in
    // poolParts.
    const needsLinks = this.metadata.added !== null || (this.strings.changed && !this.partOf('sharedStrings'));
    const changed = sheetsChanged || renamed || isMoved || namesChanged || needsLinks;
    return { name: main, source: main, changed, write };
  }

  private sheetEntries(rels: RelationshipBuilder): string[] {
    const ids = (childOf(this.root, 'sheets')?.children ?? []).map((entry) => numberOf(entry, 'sheetId') ?? 0);
    // Ids have to be unique, and gaps aren't filled: with 1 and 4 in the file, a new sheet gets 5.
    let highest = Math.max(0, ...ids);
    return this.wb.sheets.map((sheet) => {
      const state = sheet.state === 'visible' ? null : sheet.state;
      if (originOf(sheet))
        return xmlOf(sheet, () => '').replace(/^[^]*$/, (old) => withAttributes(old, { name: sheet.name, state }));
      highest++;
      // The folder doesn't matter here, not even for a chart sheet: sheetParts has asked for this
      // sheet before, so newName gives back that name. The order of the two calls has to stay.
      const id = rels.add(
        `${NS.rel}/${sheet.kind === 'chart' ? 'chartsheet' : 'worksheet'}`,
        `/${this.newName(sheet, 'xl/worksheets', 'sheet')}`,
      );
      return tag('sheet', { 'xmlns:r': NS.rel, name: sheet.name, sheetId: highest, state, 'r:id': id });
    });
  }

  /**
   * Takes over the attributes of the old view. firstSheet is dropped, as its position may not fit
   * the new order, and an active tab of 0 is left out because 0 is the default.
   */
  private bookViews(): string {
    const view = childOf(childOf(this.root, 'bookViews'), 'workbookView');
    const attributes = Object.fromEntries((view?.attributes ?? []).map(({ name, value }) => [name, value]));
    return tag(
      'bookViews',
      {},
      tag('workbookView', { ...attributes, firstSheet: null, activeTab: this.wb.active || null }),
    );
  }

  private definedNames(): Markup {
    const { names, sheets } = this.wb;
    const entries = names
      .filter(({ sheet }) => !sheet || sheets.includes(sheet))
      .map((name) => {
        // Positions count from 0, and tag writes 0 but not null, so a name of the first sheet
        // stays apart from one of the whole workbook.
        const localSheetId = name.sheet ? sheets.indexOf(name.sheet) : null;
        const { comment, hidden, text } = name;
        const old = basisOf(name);
        // Even an unedited name gets its position set, since the sheets may have moved.
        if (originOf(name) && old) return withAttributes(old, { localSheetId });
        return tag('definedName', { name: name.name, comment, localSheetId, hidden }, escaped(text));
      });
    return entries.length > 0 ? tag('definedNames', {}, ...entries) : [];
  }

  /**
   * Pools that the file has are rewritten under their own names, while strings get a new part just
   * if some were added and the file has none. The write functions read the pools when they are
   * called, not when the list is made.
   */
  private poolParts(): DocumentPart[] {
    const parts: DocumentPart[] = [];
    const [styles, strings] = [this.partOf('styles'), this.partOf('sharedStrings')];
    if (styles) {
      const write = () => this.styles.write(this.pkg.text(styles) ?? '');
      parts.push({ name: styles, source: styles, changed: this.styles.changed, write });
    }
    if (strings) {
      const write = () => this.strings.write(this.pkg.text(strings));
      parts.push({ name: strings, source: strings, changed: this.strings.changed, write });
    } else if (this.strings.changed) {
      const name = 'xl/sharedStrings.xml';
      parts.push({
        name,
        contentType: `${TYPES}.sharedStrings+xml`,
        changed: true,
        write: () => this.strings.write(null),
      });
    }
    const { added } = this.metadata;
    if (added)
      parts.push({
        name: 'xl/metadata.xml',
        contentType: `${TYPES}.sheetMetadata+xml`,
        changed: true,
        write: () => added,
      });
    return parts;
  }
}
