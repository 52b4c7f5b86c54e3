/*
 * Looks up, sets and tests the rules for what cells may hold. Formulas in a rule are relative, so
 * they are evaluated for the cell in question, through the workbook's calculator. A list is
 * treated apart: its entries are read from quoted text or from cells and compared with the value
 * both as stored and as shown.
 */
import type { Cell, CellValue } from '../model/cell.ts';
import { satisfies } from '../model/comparisons.ts';
import { contains, type SheetRange } from '../model/ranges.ts';
import type { Validation } from '../model/rules.ts';
import { shownText, shownValue } from '../model/shown-text.ts';
import type { CellPlace, Sheet } from '../model/workbook.ts';
import { References, sameOr } from '../structure/references.ts';
import { without } from '../structure/shift.ts';

/**
 * If ranges of several rules should overlap, the first rule in the sheet's order counts.
 */
export const validationAt = ({ sheet, r, c }: CellPlace): Validation | undefined =>
  sheet.validations.find(({ ranges }) => ranges.some((range) => contains(range, r, c)));

/** Cells have one rule at most, so others give way, as part of a step. */
export function setValidation(sheet: Sheet, ranges: readonly SheetRange[], rule: Validation | null): void {
  const references = new References(sheet.wb, {});
  const others = sheet.validations.flatMap((old): Validation[] => {
    // Cuts the given ranges out of each old rule. A rule on rows 1 to 10 of a column, cut at rows
    // 4 and 5, is left with 1 to 3 and 6 to 10.
    const left = ranges.reduce<readonly SheetRange[]>(
      (rest, hole) => rest.flatMap((range) => without(range, hole)),
      old.ranges,
    );
    // A rule with no cells left is dropped. The others go through References, because a cut can
    // move the first cell that their formulas count from.
    return left.length > 0 ? [references.rule(old, sheet, sameOr(old.ranges, left))] : [];
  });
  sheet.wb.history.set(sheet, 'validations', rule ? [...others, rule] : others);
}

/** The formulas of a rule count from the first cell of its first range. */
function valueOf({ ranges }: Validation, text: string, place: CellPlace, entered: Cell): CellValue {
  const [first] = ranges;
  // With a rule on B2:B9, the text A2 means A5 when B5 is tested. The entered cell is passed along
  // because the sheet does not hold it yet.
  const formula = { text, r: first?.r1 ?? place.r, c: first?.c1 ?? place.c };
  return place.sheet.wb.calculator?.evaluate(formula, place, entered) ?? null;
}

/** The entries that a list lets one choose from, as they show; null for one that can't be read. */
export function entriesOf(validation: Validation, place: CellPlace): string[] | null {
  const [text = ''] = validation.formulas;
  // A list may stand in the rule itself: "Yes, No" in quotes gives Yes and No without the space. A
  // doubled quote inside stands for one.
  const [, listed] = /^"((?:[^"]|"")*)"$/.exec(text) ?? [];
  if (listed !== undefined)
    return listed
      .replaceAll('""', '"')
      .split(',')
      .map((entry) => entry.trim());
  const { calculator } = place.sheet.wb;
  const [first] = validation.ranges;
  const moved = calculator?.stored({ text, r: first?.r1 ?? 0, c: first?.c1 ?? 0 }, place.r, place.c) ?? text;
  const areas = calculator?.ranges(moved, place) ?? [];
  // Not an empty list: isValid lets any value pass when the entries are unknown.
  if (areas.length === 0) return null;
  return areas.flatMap(({ sheet, range }) => {
    const entries: string[] = [];
    sheet.each(range.r1, range.c1, range.r2, range.c2, (cell, r, c) => {
      if (cell.v !== null) entries.push(shownText(sheet, r, c, cell));
    });
    return entries;
  });
}

/** Whether a cell may hold that. A formula is not held to it before it has a result. */
export function isValid(validation: Validation, place: CellPlace, cell: Cell): boolean {
  const { type, operator, formulas, allowBlank } = validation;
  const { v } = cell;
  if (cell.f || type === 'none') return true;
  // Lists take a blank whatever allowBlank says.
  if (v === null || v === '') return allowBlank || type === 'list';
  const [first = null, second = null] =
    type === 'list' ? [] : formulas.map((text) => valueOf(validation, text, place, cell));
  switch (type) {
    case 'list': {
      const entries = entriesOf(validation, place);
      const { sheet, r, c } = place;
      // A cell with 0.5 that shows 50% matches an entry "50%" as well as "0.5".
      const own = [String(v), shownValue(sheet, r, c, cell).text].map((text) => text.toLowerCase());
      return entries === null || entries.some((entry) => own.includes(entry.toLowerCase()));
    }
    case 'custom':
      // A text, an error or no result at all refuses the entry.
      return first === true || (typeof first === 'number' && first !== 0);
    case 'textLength':
      // Counts the value as stored, not as shown: 12.5 has length 4.
      return satisfies(String(v).length, operator, first, second);
    case 'whole':
      return typeof v === 'number' && Number.isInteger(v) && satisfies(v, operator, first, second);
    case 'decimal':
    // Dates and times are numbers in a cell, so one that was left as text fails.
    case 'date':
    case 'time':
      return typeof v === 'number' && satisfies(v, operator, first, second);
  }
}
