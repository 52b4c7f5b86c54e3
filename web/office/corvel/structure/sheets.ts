/*
 * Adds, renames, deletes, moves and copies the sheets of a workbook, and says whether a sheet can
 * have a given name. Renaming, deleting and copying each build a References whose relocation maps
 * sheet or table names, and pass formulas, rules and other texts through it. That happens while
 * wb.sheets still has its old state, because stacks and lookups are resolved against it; the list
 * itself changes afterwards. Changes to the list go through wb.history and are followed by
 * touchStructure.
 */
import type { SheetNames } from '../formula/syntax.ts';
import { Cell, type Formula, Row } from '../model/cell.ts';
import { type DefinedName, Sheet, type Workbook } from '../model/workbook.ts';
import { withOwnCharts } from '../objects/live-charts.ts';
import { keptReferences } from './kept-references.ts';
import { References, sameOr } from './references.ts';

/** Sheets that come, go, move and get other names, each as part of a step. */

export function addSheet(wb: Workbook, at: number, name = wb.nextSheetName()): Sheet {
  const sheet = new Sheet(wb, name);
  wb.history.set(wb, 'sheets', wb.sheets.toSpliced(at, 0, sheet));
  wb.history.touchStructure();
  return sheet;
}

/** Lets the rules of all sheets follow what has another name, as part of a step. */
export function followRules(wb: Workbook, references: References): void {
  const { history } = wb;
  for (const sheet of wb.sheets) {
    // Handing over rule.ranges itself, not a copy, lets rule() return the same record when no
    // formula changes, and sameOr then keeps the old list.
    const conditional = sheet.conditional.map((rule) => references.rule(rule, sheet, rule.ranges));
    const validations = sheet.validations.map((rule) => references.rule(rule, sheet, rule.ranges));
    history.set(sheet, 'conditional', sameOr(sheet.conditional, conditional));
    history.set(sheet, 'validations', sameOr(sheet.validations, validations));
  }
}

export function renameSheet(sheet: Sheet, name: string): void {
  const { wb } = sheet;
  const old = sheet.name.toLowerCase();
  // Names match without regard to case, but the relocation below compares its results exactly, so
  // a rename from "sales" to "Sales" still rewrites the references.
  const renamed = (one: string) => (one.toLowerCase() === old ? name : one);
  const references = new References(wb, {
    sheets: (names) => {
      // Returning the same record tells References that nothing changed. In a stack both ends are
      // mapped: when Mar becomes March, Jan:Mar turns into Jan:March.
      if (names.book) return names;
      const [first, last] = [renamed(names.first), names.last === undefined ? undefined : renamed(names.last)];
      return first === names.first && last === names.last ? names : { first, ...(last !== undefined && { last }) };
    },
  });
  references.follow();
  followRules(wb, references);
  wb.history.set(sheet, 'name', name);
  wb.history.touchStructure();
}

export function deleteSheets(wb: Workbook, gone: readonly Sheet[]): void {
  const { history } = wb;
  const isGone = (name: string) => gone.some((sheet) => sheet.name.toLowerCase() === name.toLowerCase());
  const tables = new Set(gone.flatMap((sheet) => sheet.tables.map(({ name }) => name.toLowerCase())));
  const references = new References(wb, {
    sheets: (names) => left(wb, names, isGone),
    name: (name, kind) => (kind === 'table' && tables.has(name.toLowerCase()) ? null : name),
  });
  // Names that belong to a deleted sheet are dropped first, so follow() no longer handles them.
  // Names of the whole workbook stay and have their references rewritten.
  const names = wb.names.filter((name) => !name.sheet || !gone.includes(name.sheet));
  history.set(wb, 'names', sameOr(wb.names, names));
  references.follow();
  followRules(wb, references);
  const sheets = wb.sheets.filter((sheet) => !gone.includes(sheet));
  const active = sheets.indexOf(wb.activeSheet);
  history.set(wb, 'sheets', sheets);
  // When the active sheet is itself deleted, its old index is the place in the shortened list from
  // which nearest() searches.
  wb.active = active >= 0 ? active : nearest(sheets, wb.active);
  history.touchStructure();
}

/**
 * With A, B, C and D, deleting the active C (index 2) leaves D at 2, which is taken. Deleting the
 * active D (index 3) finds nothing from 3 on, so the last visible sheet, C, is taken. The result
 * is -1 when no remaining sheet is visible.
 */
function nearest(sheets: readonly Sheet[], at: number): number {
  const after = sheets.findIndex((sheet, i) => i >= at && sheet.state === 'visible');
  return after >= 0 ? after : sheets.findLastIndex((sheet) => sheet.state === 'visible');
}

/** A stack of sheets loses one of its ends to the next sheet within. */
function left(wb: Workbook, names: SheetNames, isGone: (name: string) => boolean): SheetNames | null {
  if (names.book) return names;
  if (names.last === undefined) return isGone(names.first) ? null : names;
  // While both ends stay, the names stay as they are, even if a sheet between them goes.
  if (!isGone(names.first) && !isGone(names.last)) return names;
  // The positions come from the list that still holds the deleted sheets. Taking the smaller and
  // the larger one allows for a stack written back to front. With Jan, Feb, Mar and Apr, deleting
  // Jan turns Jan:Apr into Feb:Apr; deleting Jan, Feb and Apr leaves Mar alone, without a last
  // sheet.
  const ends = [names.first, names.last].map((name) => wb.sheets.findIndex((sheet) => sheet === wb.sheetByName(name)));
  const stack = wb.sheets.slice(Math.min(...ends), Math.max(...ends) + 1).filter(({ name }) => !isGone(name));
  const [first, last] = [stack[0], stack.at(-1)];
  if (!first || !last) return null;
  return first === last ? { first: first.name } : { first: first.name, last: last.name };
}

export function moveSheet(wb: Workbook, from: number, to: number): void {
  const sheet = wb.sheets[from];
  if (!sheet || from === to) return;
  const shown = wb.activeSheet;
  // The target index counts in the list without the moved sheet: A, B, C from 0 to 2 gives B, C,
  // A. The shown sheet is then looked up again by identity, since its index may have changed.
  wb.history.set(wb, 'sheets', wb.sheets.toSpliced(from, 1).toSpliced(to, 0, sheet));
  wb.active = wb.sheets.indexOf(shown);
  // Stacks of sheets may hold others now.
  wb.history.touchStructure();
}

/** A name for a copy, as "Sales (2)". */
function copyName(wb: Workbook, name: string): string {
  // A number from an earlier copy is taken off, so a copy of "Sales (2)" becomes "Sales (3)" and
  // not "Sales (2) (2)". The stem is cut so that the whole stays within 31 characters: " (2)"
  // leaves 27 for it, " (10)" leaves 26.
  const stem = name.replace(/ \(\d+\)$/, '');
  for (let number = 2; ; number++) {
    const end = ` (${number})`;
    const copy = stem.slice(0, 31 - end.length) + end;
    if (!wb.sheetByName(copy)) return copy;
  }
}

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** A copy of a sheet with all that the app knows of it. References to its own cells mean those of the copy. */
export function copySheet(sheet: Sheet, at: number): Sheet {
  const { wb } = sheet;
  // The copy's fields are filled directly, without history. It joins the workbook only with the
  // entry for 'sheets' near the end.
  const copy = new Sheet(wb, copyName(wb, sheet.name), { kind: sheet.kind }) as Mutable<Sheet>;
  const own = sheet.name.toLowerCase();
  const tables = copiedTables(sheet);
  const renamed = new Map(sheet.tables.map(({ name }, i) => [name.toLowerCase(), tables[i]?.name]));
  const references = new References(wb, {
    // Only a reference that names just this sheet is turned to the copy. Stacks keep their names,
    // and references without a sheet name need no change, since they mean the sheet they stand on.
    sheets: (names) =>
      !names.book && names.last === undefined && names.first.toLowerCase() === own ? { first: copy.name } : names,
    name: (name, kind) => (kind === 'table' ? renamed.get(name.toLowerCase()) : undefined) ?? name,
  });
  const home = { sheet, r: 0, c: 0 };
  const arrays = new Map<Formula, Formula>();
  const formulaOf = (formula: Formula, r: number, c: number): Formula => {
    const known = arrays.get(formula);
    if (known) return known;
    const next = references.formula(formula, { sheet, r, c }, { sheet, r, c });
    // The cells of an array share one record, so the copy's cells must share one too, but not the
    // source's. An unchanged array record is therefore cloned once and remembered in `arrays`.
    const record = formula.array && next === formula ? { ...formula } : next;
    if (formula.array) arrays.set(formula, record);
    return record;
  };
  sheet.rows.forEach((old, r) => {
    if (!old) return;
    const row = new Row();
    const { height, customHeight, hidden, filtered, s, outline, collapsed } = old;
    Object.assign(row, { height, customHeight, hidden, filtered, s, outline, collapsed });
    old.cells.forEach((cell, c) => {
      if (cell) row.cells[c] = new Cell(cell.v, cell.s, cell.f && formulaOf(cell.f, r, c), cell.rich);
    });
    copy.rows[r] = row;
  });
  // Records without a place in the file are written anew, since the copy's part has none of their text.
  const fresh = <T extends object>(records: readonly T[]): T[] => records.map((record) => ({ ...record }));
  copy.columns = fresh(sheet.columns);
  copy.conditional = fresh(sheet.conditional.map((rule) => references.rule(rule, sheet, rule.ranges)));
  copy.validations = fresh(sheet.validations.map((rule) => references.rule(rule, sheet, rule.ranges)));
  copy.links = sheet.links.map((link) => ({
    ...link,
    ...(link.place && { place: references.text(link.place, home) }),
  }));
  const { rowHeight, hiddenRows, columnWidth, merges, protection, tab, outline, view } = sheet;
  // These values are shared with the source sheet, whereas page, filter and selection get records
  // of their own below.
  Object.assign(copy, { rowHeight, hiddenRows, columnWidth, merges, protection, tab, outline, view });
  copy.page = { ...sheet.page };
  copy.filter = sheet.filter && { ...sheet.filter };
  copy.selection = { ...sheet.selection, ranges: [...sheet.selection.ranges] };
  // A chart of the sheet's own cells shows those of the copy there.
  copy.drawing = sheet.drawing.map((anchored) => {
    const object = references.charts(withOwnCharts(wb, anchored.object), home);
    return object === anchored.object ? anchored : { ...anchored, object };
  });
  copy.comments = [...sheet.comments];
  copy.tables = tables.map((table) => ({
    ...table,
    columns: table.columns.map((column) => {
      const { formula, total } = column;
      const text = (one: string) => references.text(one, home);
      return {
        ...column,
        ...(formula !== undefined && { formula: text(formula) }),
        ...(total?.formula !== undefined && { total: { ...total, formula: text(total.formula) } }),
      };
    }),
  }));
  // Names that belong to the sheet are repeated for the copy under the same name, told apart by
  // their sheet. Names of the whole workbook are not repeated.
  const names = wb.names.flatMap((name): DefinedName[] =>
    name.sheet === sheet ? [{ ...name, sheet: copy, text: references.text(name.text, home) }] : [],
  );
  wb.history.set(wb, 'kept', keptReferences(wb));
  wb.history.set(wb, 'sheets', wb.sheets.toSpliced(at, 0, copy));
  wb.history.set(wb, 'names', names.length > 0 ? [...wb.names, ...names] : wb.names);
  wb.history.touchStructure();
  return copy;
}

/** No two tables have the same name. */
function copiedTables({ wb, tables }: Sheet): Sheet['tables'] {
  const taken = new Set(wb.sheets.flatMap((sheet) => sheet.tables.map(({ name }) => name.toLowerCase())));
  // Ids continue from the highest one in the workbook, or from 0 when it has no table.
  let id = Math.max(0, ...wb.sheets.flatMap((sheet) => sheet.tables.map((table) => table.id)));
  return tables.map((table) => {
    let number = 2;
    // "Sales" becomes "Sales_2", or "Sales_3" if that is taken in any case of letters. Each new
    // name joins the set, so two tables of the copied sheet can't end up with the same one.
    while (taken.has(`${table.name}_${number}`.toLowerCase())) number++;
    const name = `${table.name}_${number}`;
    taken.add(name.toLowerCase());
    const filter = table.filter && { ...table.filter };
    return { ...table, id: ++id, name, filter };
  });
}

/** Why a sheet can't have that name, in words for the user; null when it can. */
export function faultIn(wb: Workbook, name: string, sheet?: Sheet): string | null {
  const other = wb.sheetByName(name);
  if (!name.trim()) return 'A sheet needs a name.';
  if (name.length > 31) return 'A sheet name has at most 31 characters.';
  if (/[\\/?*[\]:]|^'|'$/.test(name))
    return 'A sheet name cannot contain \\ / ? * [ ] : or begin or end with an apostrophe.';
  // Passing the sheet that is to be renamed lets it keep its own name; without it, any sheet found
  // under the name counts as another.
  return other && other !== sheet ? 'Another sheet has that name.' : null;
}
