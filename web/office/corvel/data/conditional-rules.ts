/*
 * Adds, deletes and clears the conditional formatting of a sheet. Each function builds a new list
 * and hands it to the history, leaving the old objects as they were. Formats and rules are told
 * apart by identity, so callers have to pass the very objects that the sheet holds at that time.
 */
import { edited } from '../../suite/source/origins.ts';
import { intersection, type SheetRange } from '../model/ranges.ts';
import type { ConditionalFormat, ConditionalRule } from '../model/rules.ts';
import type { Sheet } from '../model/workbook.ts';
import { References } from '../structure/references.ts';
import { without } from '../structure/shift.ts';

/**
 * The condition makes the type apply to each member of the union in turn. A plain Omit would keep
 * just the fields that all kinds of rules share.
 */
type WithoutPriority<Rule> = Rule extends unknown ? Omit<Rule, 'priority'> : never;

/** A rule that has yet to find its place among the others. */
export type RuleDraft = WithoutPriority<ConditionalRule>;

/** Puts a rule before all others, as part of a step. */
export function addRule(sheet: Sheet, ranges: readonly SheetRange[], draft: RuleDraft): void {
  // Priorities 1 and 2 become 2 and 3, which frees 1 for the new rule. If the lowest is 3, nothing
  // moves.
  const later = (rule: ConditionalRule): ConditionalRule => edited(rule, { priority: rule.priority + 1 });
  const moved = sheet.conditional.map((format) => edited(format, { rules: format.rules.map(later) }));
  // Only a rule that is in the way has to change.
  const isFirstTaken = sheet.conditional.some(({ rules }) => rules.some(({ priority }) => priority <= 1));
  const added: ConditionalFormat = { ranges, rules: [{ ...draft, priority: 1 } as ConditionalRule] };
  sheet.wb.history.set(sheet, 'conditional', [...(isFirstTaken ? moved : sheet.conditional), added]);
}

/**
 * A format that loses its last rule goes too, so none is left with ranges but no rules.
 */
export function deleteRule(sheet: Sheet, format: ConditionalFormat, rule: ConditionalRule): void {
  const rules = format.rules.filter((one) => one !== rule);
  const left = sheet.conditional.flatMap((one) => {
    if (one !== format) return [one];
    return rules.length > 0 ? [edited(one, { rules })] : [];
  });
  sheet.wb.history.set(sheet, 'conditional', left);
}

/** Takes the rules off some cells. */
export function clearRules(sheet: Sheet, holes: readonly SheetRange[]): void {
  const references = new References(sheet.wb, {});
  const left = sheet.conditional.flatMap((format): ConditionalFormat[] => {
    if (!format.ranges.some((range) => holes.some((hole) => intersection(range, hole)))) return [format];
    // Each hole is cut from what the former ones left: A1:A9 without A3 becomes A1:A2 and A4:A9.
    const ranges = holes.reduce<readonly SheetRange[]>(
      (rest, hole) => rest.flatMap((range) => without(range, hole)),
      format.ranges,
    );
    // The first cell may be gone, so the formulas are restated for the ranges that remain.
    return ranges.length > 0 ? [references.rule(format, sheet, ranges)] : [];
  });
  sheet.wb.history.set(sheet, 'conditional', left);
}
