import { compareText } from '../../../src/common/order.ts';

export interface ParsedModelId {
  /** The connection through which the model is reached. */
  provider: string;
  /** Who made the model; only ids of three or more segments say. */
  vendor: string;
  name: string;
  full: string;
}

export function parseModelId(raw?: string | null): ParsedModelId {
  const full = (raw ?? '').trim();
  const [provider = '', second, ...rest] = full.split('/').filter(Boolean);
  if (second === undefined) return { provider: '', vendor: '', name: full, full };
  if (rest.length === 0) return { provider, vendor: '', name: second, full };
  return { provider, vendor: second, name: rest.join('/'), full };
}

/** The version numbers in a model's name or, with `sizes`, the sizes (72b, 128k). */
export function modelNums(name: string, sizes = false): number[] {
  return [...name.matchAll(/(\d+(?:\.\d+)?)([bk]?)/gi)]
    .filter(([, , unit]) => Boolean(unit) === sizes)
    .map(([, digits]) => Number(digits));
}

/** Newer versions first, then larger sizes, then by name. */
export function cmpModelName(a: string, b: string): number {
  return (
    largerFirst(modelNums(a), modelNums(b)) || largerFirst(modelNums(a, true), modelNums(b, true)) || cmpLabel(a, b)
  );
}

/** By code unit, so that a list has one order in every locale. */
export function cmpLabel(a: string, b: string): number {
  const [left, right] = [a.toLowerCase(), b.toLowerCase()];
  return compareText(left, right);
}

function largerFirst(a: number[], b: number[]): number {
  for (const [index, left] of a.entries()) {
    const right = b[index];
    if (right !== undefined && right !== left) return right - left;
  }
  return b.length - a.length;
}
