import { intersection, type SheetRange } from '../model/ranges.ts';
import type { ConditionalFormat, Validation } from '../model/rules.ts';
import type { Sheet } from '../model/workbook.ts';
import { moved, References, sameOr } from './references.ts';
import { without } from './shift.ts';

const sizeOf = ({ r1, c1, r2, c2 }: SheetRange): number => (r2 - r1 + 1) * (c2 - c1 + 1);

/** One range in place of many that fill it without gaps, as when a cell is pasted into a large selection. */
function joined(ranges: readonly SheetRange[]): readonly SheetRange[] {
  const whole = ranges.reduce((sum, { r1, c1, r2, c2 }) => ({
    r1: Math.min(sum.r1, r1),
    c1: Math.min(sum.c1, c1),
    r2: Math.max(sum.r2, r2),
    c2: Math.max(sum.c2, c2),
  }));
  return sizeOf(whole) === ranges.reduce((sum, range) => sum + sizeOf(range), 0) ? [whole] : ranges;
}

/** Lets the rules of copied cells hold where these are pasted, in place of those there, as part of a step. */
export function copyRules(
  source: Sheet,
  range: SheetRange,
  target: Sheet,
  places: readonly { r: number; c: number }[],
): void {
  const { history } = target.wb;
  const references = new References(target.wb, {});
  const shifts = places.map(({ r, c }) => [r - range.r1, c - range.c1] as const);
  const covered = joined(shifts.map(([down, across]) => moved(range, down, across)));

  function copied<T extends ConditionalFormat | Validation>(rules: readonly T[], own: readonly T[]): readonly T[] {
    const added: T[] = [];
    const next = own.flatMap((rule): T[] => {
      const isHere = source === target && rules.includes(rule);
      const isCovered = rule.ranges.some((one) => covered.some((hole) => intersection(one, hole)));
      const along = isHere ? reached(rule) : [];
      if (!isCovered && along.length === 0) return [rule];
      const stays = covered.reduce<SheetRange[]>(
        (rest, hole) => rest.flatMap((one) => without(one, hole)),
        [...rule.ranges],
      );
      const all = [...stays, ...along];
      return all.length > 0 ? [references.rule(rule, target, all)] : [];
    });
    if (source !== target) {
      for (const rule of rules) {
        const along = reached(rule);
        // The formulas go on to mean cells beside them, as those of copied cells do.
        if (along.length > 0) added.push({ ...references.rule(rule, source, along) });
      }
    }
    return sameOr(own, [...next, ...added]);
  }
  const reached = ({ ranges }: ConditionalFormat | Validation): SheetRange[] => {
    const within = ranges.flatMap((one) => intersection(one, range) ?? []);
    return within.flatMap((one) => joined(shifts.map(([down, across]) => moved(one, down, across))));
  };

  history.set(target, 'conditional', copied(source.conditional, target.conditional));
  history.set(target, 'validations', copied(source.validations, target.validations));
}
