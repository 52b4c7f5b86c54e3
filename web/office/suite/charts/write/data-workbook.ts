import { storedZip } from '../../../../../src/common/stored-zip.ts';
import type { SheetRange } from '../../contract/corvel.ts';
import { kid, kids } from '../../drawing/read/elements.ts';
import { columnName, parseRange } from '../../package/cell-names.ts';
import { attributes, merge } from '../../package/merge.ts';
import { NS } from '../../package/namespaces.ts';
import { relsPath, resolve } from '../../package/part-names.ts';
import { relationshipType } from '../../package/relationships.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import { decode } from '../../package/xml-tree.ts';
import { type Bytes, unpackNow } from '../../package/zip.ts';
import type { ChartRecord, ChartSeries } from '../model.ts';
import { type CellValue, DataSheet } from './data-sheet.ts';
import { namesOf } from './workbook.ts';

export type SeriesRefs = NonNullable<ChartSeries['refs']>;

interface Area extends SheetRange {
  sheet: DataSheet;
  /** As formulas name the sheet, with its "!". */
  name: string;
  /** Its values stand one below the other. */
  down: boolean;
}

const absolute = (r: number, c: number) => `$${columnName(c)}$${r + 1}`;

const areaRef = ({ name, r1, c1, r2, c2 }: Area): string =>
  name + absolute(r1, c1) + (r1 === r2 && c1 === c2 ? '' : `:${absolute(r2, c2)}`);

/** The workbook behind a chart, made by another program. Only the chart's own data are written into it. */
class DataWorkbook {
  private readonly files: Map<string, string | Bytes>;
  private readonly main: string;
  /** By the sheets' names. */
  private readonly parts: ReadonlyMap<string, string>;
  private readonly sheets = new Map<string, DataSheet>();
  /** Where new columns go: beside the data, on the line of their headings. */
  private home: { area: Area; r: number; c: number } | null = null;
  /** What was written for each reference, which several series may share. */
  private readonly stored = new Map<string, { list: string; ref: string }>();

  /** Throws for a file that is no such workbook. */
  constructor(bytes: Bytes) {
    this.files = new Map(unpackNow(bytes) ?? []);
    this.main = this.links('', 'officeDocument')[0]?.part ?? '';
    const root = parse(this.text(this.main));
    const links = new Map(this.links(this.main, 'worksheet').map(({ id, part }) => [id, part]));
    const idOf = (sheet: (typeof root.children)[number]) =>
      sheet.attributes.find(({ prefix, localName }) => prefix && localName === 'id')?.value ?? '';
    this.parts = new Map(
      kids(kid(root, 'sheets'), 'sheet').flatMap((sheet) => {
        const part = links.get(idOf(sheet));
        return part === undefined ? [] : [[(sheet.getAttribute('name') ?? '').toLowerCase(), part]];
      }),
    );
  }

  private text(part: string): string {
    const data = this.files.get(part);
    if (data === undefined) throw new Error(`The chart's workbook has no ${part || 'main part'}`);
    return typeof data === 'string' ? data : decode(data);
  }

  private links(owner: string, kind: string): { id: string; part: string }[] {
    const path = relsPath(owner);
    if (!this.files.has(path)) return [];
    return parse(this.text(path)).children.flatMap((link) => {
      const type = relationshipType(link.getAttribute('Type') ?? '');
      if (!type.endsWith(`/${kind}`) || link.getAttribute('TargetMode') === 'External') return [];
      return [{ id: link.getAttribute('Id') ?? '', part: resolve(owner, link.getAttribute('Target') ?? '').part }];
    });
  }

  /** The cells that a reference means. Null for a name, a formula, or several places at once. */
  area(ref: string): Area | null {
    const [, name = '', quoted, plain, cells = ''] = /^((?:'((?:[^']|'')+)'|([^'!()[\],]+))!)([^!,]+)$/.exec(ref) ?? [];
    const part = this.parts.get((quoted?.replaceAll("''", "'") ?? plain ?? '').toLowerCase());
    const range = parseRange(cells);
    if (part === undefined || !range || range.r2 - range.r1 > 100_000) return null;
    const sheet = this.sheets.get(part) ?? new DataSheet(this.text(part));
    this.sheets.set(part, sheet);
    const { r1, c1, r2, c2 } = range;
    return { ...range, sheet, name, down: c1 === c2 || r2 - r1 > c2 - c1 };
  }

  /** Puts new columns beside these data. */
  settle(refs: readonly string[], heads: readonly string[]): void {
    const areas = refs.flatMap((ref) => this.area(ref) ?? []);
    const area = areas.at(-1);
    if (!area) return;
    const head = heads.flatMap((ref) => this.area(ref) ?? []).find(({ sheet }) => sheet === area.sheet);
    const r = area.down ? (head?.r1 ?? Math.max(0, area.r1 - 1)) : 0;
    const c = Math.max(...areas.filter(({ sheet }) => sheet === area.sheet).map(({ c2 }) => c2)) + 1;
    this.home = { area, r, c };
  }

  /** Writes a list below a heading into the first free column. Gives the places of both. */
  add(head: string, list: readonly CellValue[]): { name: string; list: string } {
    const { home } = this;
    if (!home) throw new Error('The chart has no data in its workbook');
    const { sheet, r1, c2 } = home.area;
    const { r } = home;
    const rows = Array.from({ length: list.length + 1 }, (_, i) => r + i);
    let { c } = home;
    while (!rows.every((row) => sheet.isFree(row, c))) c++;
    for (const [i, value] of [head, ...list].entries()) sheet.put(r + i, c, value, { r: i === 0 ? r : r1, c: c2 });
    const place = (from: number, to: number) => areaRef({ ...home.area, r1: from, c1: c, r2: to, c2: c });
    return { name: place(r, r), list: place(r + 1, r + list.length) };
  }

  /** Brings a list up to date where it stands, or writes it elsewhere when that place can't hold it. Gives its place. */
  store(ref: string, list: readonly CellValue[], before: readonly CellValue[], head: string): string {
    const known = this.stored.get(ref);
    if (known?.list === JSON.stringify(list)) return known.ref;
    const now = (!known && this.update(ref, list, before)) || this.add(head, list).list;
    if (!known) this.stored.set(ref, { list: JSON.stringify(list), ref: now });
    return now;
  }

  private update(ref: string, list: readonly CellValue[], before: readonly CellValue[]): string | null {
    if (JSON.stringify(list) === JSON.stringify(before)) return ref;
    const area = this.area(ref);
    if (!area) return null;
    const { sheet, down, r1, c1, r2, c2 } = area;
    const length = down ? r2 - r1 + 1 : c2 - c1 + 1;
    // Of categories in several levels, the chart shows the last.
    const at = (i: number) => (down ? { r: r1 + i, c: c2 } : { r: r2, c: c1 + i });
    const changed = list.flatMap((value, i) =>
      i >= length || value !== (before[i] ?? null) ? [{ value, ...at(i), i }] : [],
    );
    if (changed.some(({ r, c, i }) => (i < length ? !sheet.mayPut(r, c) : !sheet.isFree(r, c)))) return null;
    for (const { value, r, c, i } of changed) sheet.put(r, c, value, at(Math.max(0, i - 1)));
    for (let i = list.length; i < length; i++) this.clearCell(sheet, at(i));
    const end = at(Math.max(0, list.length - 1));
    return areaRef({ ...area, ...(down ? { r2: end.r } : { c2: end.c }) });
  }

  /** Empties the cells of a list that is gone, but for formulas. */
  clear(ref: string): void {
    const area = this.area(ref);
    if (!area) return;
    for (let r = area.r1; r <= area.r2; r++)
      for (let c = area.c1; c <= area.c2; c++) this.clearCell(area.sheet, { r, c });
  }

  private clearCell(sheet: DataSheet, { r, c }: { r: number; c: number }): void {
    if (!sheet.hasFormula(r, c) && !sheet.isFree(r, c)) sheet.put(r, c, null);
  }

  bytes(): Bytes {
    const { files } = this;
    for (const [part, sheet] of this.sheets) {
      if (!sheet.isChanged) continue;
      for (const { part: table } of this.links(part, 'table')) files.set(table, sheet.table(this.text(table)));
      files.set(part, String(sheet));
    }
    if ([...this.sheets.values()].some(({ lostFormulas }) => lostFormulas)) this.removeChain();
    // What formulas made of the old values is out of date.
    const main = this.text(this.main);
    const calcPr = kid(parse(main), 'calcPr');
    const fresh = attributes(calcPr ? raw(calcPr) : `<calcPr xmlns="${NS.s}"/>`, { fullCalcOnLoad: 1 });
    files.set(this.main, merge(main, { [`{${NS.s}}calcPr`]: fresh }, 's:CT_Workbook'));
    return storedZip(Object.fromEntries(files));
  }

  /** The order in which formulas were calculated names cells that no longer have any. */
  private removeChain(): void {
    for (const { id, part } of this.links(this.main, 'calcChain')) {
      this.files.delete(part);
      this.drop(relsPath(this.main), (link) => link.getAttribute('Id') === id);
      this.drop('[Content_Types].xml', (type) => type.getAttribute('PartName') === `/${part}`);
    }
  }

  private drop(part: string, isGone: (entry: ReturnType<typeof parse>) => boolean): void {
    const root = parse(this.text(part));
    const gone = root.children.filter(isGone).map((entry) => ({ ...placed(entry), value: '' }));
    this.files.set(part, patch(placed(root).text, gone));
  }
}

export const isXy = ({ groups = [] }: ChartRecord, series: ChartSeries) =>
  ['scatter', 'bubble'].includes(groups[series.g ?? 0]?.type ?? '');

/** What stands along the axis: x values, or the names of the categories. */
export const alongAxis = (chart: ChartRecord, series: ChartSeries): readonly CellValue[] =>
  (isXy(chart, series) && series.xs) || namesOf(chart);

/**
 * Writes a chart's changed data into the workbook that it had, in which all else stays. Gives the workbook, and where each
 * series has its lists now; null for a workbook that can't be changed.
 */
export function withData(
  bytes: Bytes,
  chart: ChartRecord,
  before: ChartRecord,
): { bytes: Bytes; refs: readonly SeriesRefs[] } | null {
  try {
    const book = new DataWorkbook(bytes);
    const all = before.series.map(({ refs }) => refs ?? {});
    book.settle(
      all.flatMap(({ cats, vals, sizes }) => [cats, vals, sizes].flatMap((ref) => ref ?? [])),
      all.flatMap(({ name }) => name ?? []),
    );
    const kept = new Set(chart.series.map(({ was }) => was));
    const inUse = new Set(all.flatMap((refs, i) => (kept.has(i) ? Object.values(refs) : [])));
    before.series.forEach(({ refs = {} }, i) => {
      const gone = kept.has(i) ? [] : [refs.name, refs.vals, refs.sizes];
      for (const ref of gone) if (ref && !inUse.has(ref)) book.clear(ref);
    });
    const refs: SeriesRefs[] = [];
    for (const series of chart.series) {
      const old = series.was === undefined ? undefined : before.series[series.was];
      const along = alongAxis(chart, series);
      if (!old) {
        const made = book.add(series.name, series.vals);
        const shared = series.xs ? book.add('X', along).list : refs[0]?.cats;
        refs.push({
          name: made.name,
          vals: made.list,
          ...(shared !== undefined && { cats: shared }),
          ...(series.sizes && { sizes: book.add('Size', series.sizes).list }),
        });
        continue;
      }
      const { name, vals, cats, sizes } = old.refs ?? {};
      refs.push({
        ...(name && { name: book.store(name, [series.name], [old.name], series.name) }),
        ...(vals && { vals: book.store(vals, series.vals, old.vals, series.name) }),
        ...(cats && { cats: book.store(cats, along, alongAxis(before, old), 'X') }),
        ...(sizes && series.sizes && { sizes: book.store(sizes, series.sizes, old.sizes ?? [], 'Size') }),
      });
    }
    return { bytes: book.bytes(), refs };
  } catch {
    // Binary, protected or damaged: the chart gets a new one.
    return null;
  }
}
