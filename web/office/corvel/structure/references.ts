import type { DrawingObject } from '../../suite/drawing/model.ts';
import { changeCharts } from '../../suite/drawing/edit/records.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { type Changes, rewriteFormula, rewriteTree, type TableNode, type Target } from '../formula/rewrite.ts';
import { printFormula } from '../formula/print.ts';
import { storedText, treeOf } from '../formula/stored-text.ts';
import type { Corner, Node, SheetNames } from '../formula/syntax.ts';
import { tableAreas } from '../formula/table-references.ts';
import { REF } from '../formula/values.ts';
import { Cell, type Formula } from '../model/cell.ts';
import { contains, type SheetRange } from '../model/ranges.ts';
import type { ConditionalFormat, ConditionalRule, Threshold, Validation } from '../model/rules.ts';
import type { Table } from '../model/tables.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { keptReferences } from './kept-references.ts';

export interface Located {
  sheet: Sheet;
  range: SheetRange;
}

/** What happens to cells, sheets and names, as references see it. All of it is asked before anything has changed. */
export interface Relocation {
  /**
   * Where the cells of a range are afterwards: the same record while they stay, null when they are gone. `reader` is the
   * cell whose formula counts the last of their rows from itself.
   */
  cells?: (sheet: Sheet, range: SheetRange, reader?: Home) => Located | null;
  /** The sheets that a reference names afterwards: the same record while they stay, null when they are gone. */
  sheets?: (sheets: SheetNames) => SheetNames | null;
  name?: Changes['name'];
  column?: Changes['column'];
  /** A table whose cells are to be named instead. */
  dissolved?: Table;
}

interface Home {
  sheet: Sheet;
  r: number;
  c: number;
}

/** Lets everything that refers to cells, sheets and names of a workbook follow them, as part of a step. */
export class References {
  private readonly wb: Workbook;
  private readonly relocation: Relocation;
  /** New records by old ones, so that the cells which shared one go on to do so. */
  private readonly formulas = new Map<Formula, Map<string, Formula>>();

  constructor(wb: Workbook, relocation: Relocation) {
    this.wb = wb;
    this.relocation = relocation;
  }

  /** Where a single cell is afterwards. */
  private place({ sheet, r, c }: Home): Home | null {
    if (!this.relocation.cells) return { sheet, r, c };
    const next = this.relocation.cells(sheet, { r1: r, c1: c, r2: r, c2: c });
    return next && { sheet: next.sheet, r: next.range.r1, c: next.range.c1 };
  }

  /** What a formula's references become, whose own cell goes from one place to another. */
  changes(from: Home, to: Home = from): Changes {
    const { cells, sheets: renamed, name, column, dissolved } = this.relocation;
    const target = (old: Target): Target | null => {
      const { range, sheets } = old;
      if (sheets?.book) return old;
      if (sheets && renamed) {
        const next = renamed(sheets);
        return next && (next === sheets ? old : { range, sheets: next });
      }
      // Through a stack of sheets, the same cells of each are meant.
      if (sheets?.last !== undefined) return old;
      const sheet = sheets ? this.wb.sheetByName(sheets.first) : from.sheet;
      if (!sheet) return old;
      const next = cells ? cells(sheet, range, old.isRelative ? from : undefined) : { sheet, range };
      if (!next) return null;
      const isOwn = sheets ? next.sheet === sheet : next.sheet === to.sheet;
      if (next.range === range && isOwn) return old;
      return { range: next.range, sheets: isOwn ? sheets : { first: next.sheet.name } };
    };
    return {
      from,
      to,
      target,
      ...(renamed && { sheets: renamed }),
      ...(name && { name }),
      ...(column && { column }),
      ...(dissolved && { cells: (node: TableNode) => this.cellsOf(node, dissolved, from) }),
    };
  }

  /** The cells that a formula means by a table. */
  private cellsOf(node: TableNode, table: Table, { sheet, r, c }: Home): Node {
    const isMeant = node.table
      ? node.table.toLowerCase() === table.name.toLowerCase()
      : sheet.tables.includes(table) && contains(table.range, r, c);
    if (!isMeant) return node;
    try {
      const [area] = tableAreas(node, { wb: this.wb, sheet, r, c });
      if (!area) return node;
      const isRow = node.items.includes('#This Row');
      const corner = (row: number, column: number): Corner => ({
        r: isRow ? row - r : row,
        c: column,
        absR: !isRow,
        absC: true,
      });
      const isOne = area.r1 === area.r2 && area.c1 === area.c2;
      return {
        k: 'ref',
        ...(area.sheet !== sheet && { sheets: { first: area.sheet.name } }),
        from: corner(area.r1, area.c1),
        ...(!isOne && { to: corner(area.r2, area.c2) }),
      };
    } catch {
      // It named a column or a row that isn't there.
      return { k: 'value', v: REF };
    }
  }

  /** A formula for the place where its cell will be. */
  formula(formula: Formula, from: Home, to: Home): Formula {
    const tree = formula.kept ? null : treeOf(formula);
    const { array } = formula;
    if (array) {
      const known = this.formulas.get(formula)?.get('');
      if (known) return known;
      const home = { sheet: from.sheet, r: formula.r, c: formula.c };
      const next = this.place(home) ?? to;
      const changed = tree && rewriteTree(tree, this.changes(home, next));
      const span = { r1: next.r, c1: next.c, r2: next.r + array.r2 - array.r1, c2: next.c + array.c2 - array.c1 };
      const stays = next.r === formula.r && next.c === formula.c;
      if (changed === tree && stays) return formula;
      const text = changed ? printFormula(changed, next.r, next.c, { stored: true }) : formula.text;
      const record = { ...formula, text, r: next.r, c: next.c, array: span };
      this.formulas.set(formula, new Map([['', record]]));
      return record;
    }
    if (!tree) return formula;
    const changed = rewriteTree(tree, this.changes(from, to));
    if (changed === tree) return formula;
    // From one and the same cell, formulas that say the same have the same text.
    const key = printFormula(changed, 0, 0, { stored: true });
    const others = this.formulas.get(formula) ?? new Map<string, Formula>();
    this.formulas.set(formula, others);
    const known = others.get(key);
    if (known) return known;
    const record = { text: printFormula(changed, to.r, to.c, { stored: true }), r: to.r, c: to.c };
    others.set(key, record);
    return record;
  }

  text(text: string, from: Home, to: Home = from): string {
    return rewriteFormula(text, this.changes(from, to));
  }

  /** All of it. Cells are still where they were afterwards, but their formulas are those for their new places. */
  follow(): void {
    const { wb } = this;
    const { history } = wb;
    for (const sheet of wb.sheets) this.followInCells(sheet);
    const names = wb.names.map((name) => {
      const home = { sheet: name.sheet ?? wb.activeSheet, r: 0, c: 0 };
      const text = rewriteFormula(name.text, { ...this.changes(home), isName: true });
      return text === name.text ? name : edited(name, { text });
    });
    history.set(wb, 'names', sameOr(wb.names, names));
    const copied = wb.copied.map((one) => {
      const at = this.place(one.at) ?? one.at;
      return { ...one, at, formula: this.formula(one.formula, one.at, at) };
    });
    if (copied.length > 0) history.set(wb, 'copied', copied);
    for (const sheet of wb.sheets) {
      const home = { sheet, r: 0, c: 0 };
      const links = sheet.links.map((link) => {
        const place = link.place && this.text(link.place, home);
        return place === link.place ? link : edited(link, { ...(place && { place }) });
      });
      history.set(sheet, 'links', sameOr(sheet.links, links));
      const tables = sheet.tables.map((table) => this.table(table, sheet));
      history.set(sheet, 'tables', sameOr(sheet.tables, tables));
      this.followInCharts(sheet);
    }
    const kept = keptReferences(wb).map((entry) => {
      const home = { sheet: entry.sheet ?? wb.activeSheet, r: 0, c: 0 };
      const text = entry.text
        .split('\n')
        .map((one) => this.text(one, home))
        .join('\n');
      // What belongs to a sheet stays there when its cells go to another.
      const leaves = entry.kind !== 'formula' && entry.kind !== 'source' && text.includes('!');
      return text === entry.text || (leaves && !text.includes('#REF!')) ? entry : { ...entry, text };
    });
    history.set(wb, 'kept', sameOr(keptReferences(wb), kept));
  }

  private followInCells(sheet: Sheet): void {
    const { history } = this.wb;
    sheet.rows.forEach((row, r) => {
      row?.cells.forEach((cell, c) => {
        if (!cell?.f) return;
        const from = { sheet, r, c };
        const to = this.place(from);
        const formula = to && this.formula(cell.f, from, to);
        if (!formula || formula === cell.f) return;
        history.set(row.cells, c, new Cell(cell.v, cell.s, formula, cell.rich));
        row.stale = true;
      });
    });
  }

  private table(table: Table, sheet: Sheet): Table {
    const home = { sheet, r: table.range.r1 + (table.headerRow ? 1 : 0), c: table.range.c1 };
    const columns = table.columns.map((column, i) => {
      const from = { ...home, c: home.c + i };
      const to = this.place(from) ?? from;
      const formula = column.formula === undefined ? undefined : this.text(column.formula, from, to);
      if (formula === column.formula) return column;
      return edited(column, { ...(formula !== undefined && { formula }) });
    });
    return columns.every((column, i) => column === table.columns[i]) ? table : edited(table, { columns });
  }

  /** Charts that were edited or are new. What files hold of others is among the references that are kept. */
  private followInCharts(sheet: Sheet): void {
    const home = { sheet, r: 0, c: 0 };
    const drawing = sheet.drawing.map((anchored) => {
      const object = this.charts(anchored.object, home);
      return object === anchored.object ? anchored : edited(anchored, { object });
    });
    this.wb.history.set(sheet, 'drawing', sameOr(sheet.drawing, drawing));
  }

  /** An object whose charts follow their cells; the same record if none has to. */
  charts(object: DrawingObject, home: Home): DrawingObject {
    return changeCharts(object, (one) => {
      const old = one.chart as ChartRecord | undefined;
      const chart = old && this.chart(old, home);
      return chart === old ? one : edited(one, { chart });
    });
  }

  private chart(chart: ChartRecord, home: Home): ChartRecord {
    const series = chart.series.map((one) => {
      const old = Object.entries(one.refs ?? {});
      const refs = old.map(([key, text]) => [key, this.text(text, home)] as const);
      return refs.every(([, text], i) => text === old[i]?.[1]) ? one : { ...one, refs: Object.fromEntries(refs) };
    });
    return series.every((one, i) => one === chart.series[i]) ? chart : { ...chart, series };
  }

  /* ------------------------------------------------------------------ rules */

  /**
   * The formulas of a rule, which are written for the first cell of its ranges. When that cell goes, they are those of the
   * first one that stays.
   */
  rule<T extends ConditionalFormat | Validation>(
    rule: T,
    sheet: Sheet,
    ranges: readonly SheetRange[],
    home = sheet,
  ): T {
    const [first] = rule.ranges;
    const [now] = ranges;
    if (!first || !now) return rule;
    const from = { sheet, r: first.r1, c: first.c1 };
    const to = { sheet: home, r: now.r1, c: now.c1 };
    const place = this.place(from);
    const isFirst = place?.sheet === home && place.r === to.r && place.c === to.c;
    const survivor = isFirst ? from : this.survivor(rule.ranges, sheet, to);
    const text = (formula: string): string => {
      const own = isFirst ? formula : storedText({ text: formula, r: from.r, c: from.c }, survivor.r, survivor.c);
      return this.text(own, survivor, to);
    };
    if ('rules' in rule) {
      const rules = rule.rules.map((one) => {
        const followed = withFormulas(one, text);
        return followed === one ? one : editedFrom(followed, one);
      });
      const isSame = rules.every((one, i) => one === rule.rules[i]);
      if (isSame && ranges === rule.ranges) return rule;
      return editedFrom({ ...rule, ranges, rules: isSame ? rule.rules : rules }, rule);
    }
    const formulas = rule.formulas.map(text);
    const isSame = formulas.every((formula, i) => formula === rule.formulas[i]);
    if (isSame && ranges === rule.ranges) return rule;
    return editedFrom({ ...rule, ranges, formulas: isSame ? rule.formulas : formulas }, rule);
  }

  /** The cell that will be the first one of a rule. */
  private survivor(ranges: readonly SheetRange[], sheet: Sheet, to: Home): Home {
    for (const { r1, c1, r2, c2 } of ranges) {
      for (const [r, c] of edgesOf({ r1, c1, r2, c2 })) {
        const place = this.place({ sheet, r, c });
        if (place?.sheet === to.sheet && place.r === to.r && place.c === to.c) return { sheet, r, c };
      }
    }
    return to;
  }
}

const MOST_EDGES = 100_000;

/** The cells of the first column and the first row, among which is the first that stays. */
function* edgesOf({ r1, c1, r2, c2 }: SheetRange): Generator<[number, number]> {
  for (let r = r1; r <= Math.min(r2, r1 + MOST_EDGES); r++) yield [r, c1];
  for (let c = c1; c <= c2; c++) yield [r1, c];
}

export const moved = ({ r1, c1, r2, c2 }: SheetRange, down: number, across: number): SheetRange => ({
  r1: r1 + down,
  c1: c1 + across,
  r2: r2 + down,
  c2: c2 + across,
});

/** The old list if the new one has the same entries. */
export function sameOr<T>(old: readonly T[], next: readonly T[]): readonly T[] {
  return old.length === next.length && next.every((entry, i) => entry === old[i]) ? old : next;
}

function withFormulas(rule: ConditionalRule, text: (formula: string) => string): ConditionalRule {
  const threshold = (at: Threshold): Threshold => {
    const value = at.value === undefined || Number.isFinite(Number(at.value)) ? at.value : text(at.value);
    return value === at.value ? at : { ...at, ...(value !== undefined && { value }) };
  };
  if ('formulas' in rule) {
    const formulas = rule.formulas.map(text);
    return formulas.every((formula, i) => formula === rule.formulas[i]) ? rule : { ...rule, formulas };
  }
  if (rule.type === 'colorScale') {
    const stops = rule.stops.map((stop) => {
      const at = threshold(stop.at);
      return at === stop.at ? stop : { ...stop, at };
    });
    return stops.every((stop, i) => stop === rule.stops[i]) ? rule : { ...rule, stops };
  }
  if (rule.type === 'dataBar') {
    const [from, to] = [threshold(rule.bar.from), threshold(rule.bar.to)];
    return from === rule.bar.from && to === rule.bar.to ? rule : { ...rule, bar: { ...rule.bar, from, to } };
  }
  if (rule.type === 'iconSet') {
    const thresholds = rule.icons.thresholds.map(threshold);
    const isSame = thresholds.every((at, i) => at === rule.icons.thresholds[i]);
    return isSame ? rule : { ...rule, icons: { ...rule.icons, thresholds } };
  }
  return rule;
}
