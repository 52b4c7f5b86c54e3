/*
 * Moves a block of cells within a sheet or to another one, along with the rules, merges, links,
 * filter and tables that belong to it; comments go along within the same sheet. Arrays are checked
 * before anything changes. The cells are gathered, then both places are emptied, then the
 * destination is filled, an order that lets the two overlap. Where source and target are the same
 * sheet, later steps build on lists that earlier ones have already set.
 */
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { applyFilters, changeFilter, filtersOf } from '../data/filter.ts';
import { Cell } from '../model/cell.ts';
import { contains, holds, intersection, isOneCell, type SheetRange } from '../model/ranges.ts';
import { outsideTables } from '../model/merges.ts';
import { Refusal } from '../model/refusal.ts';
import type { AutoFilter } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';
import { moved, References, sameOr } from './references.ts';
import { cutSpills, overlapsIn } from './shift-cells.ts';
import { without } from './shift.ts';

/** Moves cells to another place, of another sheet too, as part of a step. References to them follow. */
export function moveCells(sheet: Sheet, range: SheetRange, target: Sheet, to: { r: number; c: number }): void {
  const { wb } = sheet;
  const { history } = wb;
  // B2:C3 moved to E5 gives 3 down and 3 across, so the destination is E5:F6.
  const [down, across] = [to.r - range.r1, to.c - range.c1];
  const destination = moved(range, down, across);
  const isWithin = (owner: Sheet, cells: SheetRange) => owner === sheet && holds(range, cells);
  // Says where a reference points after the move. Cells wholly inside the range go along; those
  // wholly inside the destination are overwritten and give null. The range is asked first, because
  // where the two overlap the cells are moving, not lost.
  const references = new References(wb, {
    cells: (owner, cells) => {
      if (isWithin(owner, cells)) return { sheet: target, range: moved(cells, down, across) };
      return owner === target && holds(destination, cells) ? null : { sheet: owner, range: cells };
    },
  });
  checkArrays(sheet, range);
  checkArrays(target, destination);
  cutSpills(sheet, (array) => intersection(array, range) !== null);
  cutSpills(target, (array) => intersection(array, destination) !== null);

  const cells: { r: number; c: number; cell: Cell }[] = [];
  // Gathered in a list first, since writing to an overlapping destination would change cells that
  // are still to be read.
  sheet.each(range.r1, range.c1, range.r2, range.c2, (cell, r, c) => void cells.push({ r, c, cell }));
  // Each formula is reworked from its old place to its new one, while the cells still stand where
  // they were.
  const formulas = cells.map(({ r, c, cell }) => {
    const place = { sheet: target, r: r + down, c: c + across };
    return cell.f && references.formula(cell.f, { sheet, r, c }, place);
  });
  references.follow();

  /** Rules that come to another sheet. They are put there last, since they replace those of the place. */
  const arriving: (() => void)[] = [];
  for (const owner of wb.sheets) {
    const conditional = owner.conditional.flatMap((rule) => movedRule(rule, owner));
    const validations = owner.validations.flatMap((rule) => movedRule(rule, owner));
    history.set(owner, 'conditional', sameOr(owner.conditional, conditional));
    history.set(owner, 'validations', sameOr(owner.validations, validations));
  }
  // Splits a rule at the edges of the move. With A1:A3 moved to C1 in one sheet, a rule on A1:A10
  // ends up on A4:A10 and C1:C3. A rule that touches neither place just has its references brought
  // up to date.
  function movedRule<T extends (typeof sheet.conditional)[number] | (typeof sheet.validations)[number]>(
    rule: T,
    owner: Sheet,
  ): T[] {
    const isSource = owner === sheet && rule.ranges.some((one) => intersection(one, range));
    const isTarget = owner === target && rule.ranges.some((one) => intersection(one, destination));
    if (!isSource && !isTarget) return [references.rule(rule, owner, rule.ranges)];
    // The destination is cut out too, since what arrives there brings its own rules.
    const stays = rule.ranges
      .flatMap((one) => (isSource ? without(one, range) : [one]))
      .flatMap((one) => (owner === target ? without(one, destination) : [one]));
    const goes = isSource ? rule.ranges.flatMap((one) => intersection(one, range) ?? []) : [];
    const along = goes.map((one) => moved(one, down, across));
    // In one sheet the rule stays a single one with both sets of ranges, and goes if none are
    // left.
    if (target === sheet) {
      const all = [...stays, ...along];
      return all.length > 0 ? [references.rule(rule, owner, all)] : [];
    }
    if (along.length > 0) {
      // Conditional formats are told from validations by their `rules` member.
      const key = 'rules' in rule ? 'conditional' : 'validations';
      const added = references.rule(rule, owner, along, target);
      // In another sheet, nothing is left of the text in the file.
      arriving.push(() => history.set(target, key, [...target[key], { ...added }] as never));
    }
    return stays.length > 0 ? [references.rule(rule, owner, stays)] : [];
  }
  // The target's own turn in the loop cuts its rules out of the destination, and would do the same
  // to arriving ones if they were there already.
  for (const arrive of arriving) arrive();

  for (const { r, c } of cells) sheet.put(r, c, undefined);
  target.each(destination.r1, destination.c1, destination.r2, destination.c2, (_, r, c) => {
    target.put(r, c, undefined);
  });
  for (const [i, { r, c, cell }] of cells.entries()) {
    // Value, style and rich text go over unchanged; the formula is the reworked one.
    target.put(r + down, c + across, new Cell(cell.v, cell.s, formulas[i] ?? null, cell.rich));
  }

  // A merge goes along only if it lies wholly inside the range.
  const merges = sheet.merges.filter((merge) => !holds(range, merge));
  const tables = sheet.tables.filter((table) => holds(range, table.range));
  const staying = target.tables.filter((table) => !tables.includes(table));
  const taken = outsideTables(
    { tables: staying },
    sheet.merges.filter((merge) => holds(range, merge)).map((merge) => moved(merge, down, across)),
  );
  history.set(sheet, 'merges', sameOr(sheet.merges, merges));
  // Read after the source's merges were set. In one sheet the moving merges are thus already gone
  // and are not listed twice.
  const left = target.merges.filter((merge) => !intersection(merge, destination));
  history.set(target, 'merges', sameOr(target.merges, [...left, ...taken]));

  const links = sheet.links.filter((link) => holds(range, link.range));
  history.set(
    sheet,
    'links',
    sameOr(
      sheet.links,
      sheet.links.filter((link) => !links.includes(link)),
    ),
  );
  const kept = target.links.filter((link) => !holds(destination, link.range));
  const added = links.map((link) => {
    const next = { ...link, range: moved(link.range, down, across) };
    return target === sheet ? editedFrom(next, link) : next;
  });
  history.set(target, 'links', sameOr(target.links, [...kept, ...added]));

  const comments = target.comments.flatMap((comment) => {
    const { r, c } = comment;
    // Comments can't leave the sheet that their part belongs to.
    if (target === sheet && contains(range, r, c)) return [edited(comment, { r: r + down, c: c + across })];
    return contains(destination, r, c) ? [] : [comment];
  });
  history.set(target, 'comments', sameOr(target.comments, comments));

  // Counted before the tables move, so that overlaps already there don't stop the move.
  const overlaps = overlapsIn(target);
  const movedFilter = (filter: AutoFilter): AutoFilter => {
    const { sorted } = filter;
    const keys = sorted?.keys.map((key) => ({ ...key, range: moved(key.range, down, across) })) ?? [];
    // Without a sort this is undefined and adds nothing to the filter.
    const order = sorted && { sorted: { ...sorted, range: moved(sorted.range, down, across), keys } };
    return { ...filter, range: moved(filter.range, down, across), ...order };
  };
  const { filter } = sheet;
  if (filter && holds(range, filter.range)) {
    const next = movedFilter(filter);
    // A table has a filter of its own, and another sheet shows all rows.
    const isKept = target === sheet && !staying.some((table) => intersection(table.range, next.range));
    // A filter that can't come along is removed by passing null.
    changeFilter(sheet, { filter, table: null }, isKept ? next : null);
  }

  if (tables.length > 0) {
    // Taken while the moving tables still belong to the sheet, so that their filters are known
    // when the rows are worked out again.
    const filters = filtersOf(sheet);
    history.set(
      sheet,
      'tables',
      sheet.tables.filter((table) => !tables.includes(table)),
    );
    const moving = tables.map((table) => {
      return edited(table, {
        range: moved(table.range, down, across),
        filter: table.filter && movedFilter(table.filter),
      });
    });
    // In one sheet this replaces the list set just above, with the moving tables put back at their
    // new ranges.
    history.set(target, 'tables', [...staying, ...moving]);
    if (overlapsIn(target) > overlaps) throw new Refusal('A table cannot overlap another table.');
    // The rows that they hid are others now.
    applyFilters(sheet, filters);
    if (target !== sheet) applyFilters(target);
  }
  history.touchStructure();
}

/** An array moves as a whole, or not at all. */
function checkArrays(sheet: Sheet, range: SheetRange): void {
  // An array on A1:A5 refuses a move of A1:A3 but allows one of A1:A6. An array of one cell can't
  // be split and passes.
  sheet.each(range.r1, range.c1, range.r2, range.c2, ({ f }) => {
    if (f?.array && !f.spills && !isOneCell(f.array) && !holds(range, f.array))
      throw new Refusal('You cannot change part of an array.');
  });
}
