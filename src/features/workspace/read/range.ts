import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';

export interface RangeArgs {
  line?: number;
  start_line?: number;
  end_line?: number;
  offset?: number;
  limit?: number;
}

/** Line numbers from 1, both inclusive. `to` is infinite for "to the end". */
export interface LineWindow {
  from: number;
  to: number;
}

export interface ReadRange extends LineWindow {
  /** The range does not cover the whole file. */
  partial: boolean;
}

const given = (...values: (number | undefined)[]) => values.some((value) => value !== undefined);
const isPositive = (value: number) => Number.isInteger(value) && value >= 1;

export function hasReadLineRange({ line, start_line, end_line, offset, limit }: RangeArgs): boolean {
  return given(line, start_line, end_line, offset, limit);
}

/** The lines that the arguments ask for, as far as can be told before reading. */
export function validateReadArgsShape(args: RangeArgs, t: Translate): LineWindow | { err: string } {
  const { line, start_line: start, end_line: end, offset, limit } = args;
  if ([given(line), given(start, end), given(offset, limit)].filter(Boolean).length > 1) {
    return { err: t('builtin.readLineModeConflict') };
  }
  if (given(start) !== given(end)) return { err: t('builtin.readLineRangeNeedsBoth') };
  const bad = [line, start, end, offset].find((value) => value !== undefined && !isPositive(value));
  if (bad !== undefined) return { err: t('builtin.readBadLine', { line: bad }) };
  if (limit !== undefined && !isPositive(limit)) return { err: t('builtin.readBadLimit', { limit }) };

  const from = line ?? start ?? offset ?? 1;
  const to = line ?? end ?? from + (limit ?? Infinity) - 1;
  return from > to ? { err: t('builtin.readBadLineRange', { start: from, end: to }) } : { from, to };
}

/** The window fitted to a file of `total` lines. */
export function resolveReadLineRange(
  { from, to }: LineWindow,
  total: number,
  t: Translate,
): ReadRange | { err: string } {
  if (from > total) return { err: t('builtin.offsetBeyondEnd', { offset: from, total }) };
  return { from, to: Math.min(to, total), partial: from > 1 || to < total };
}
