import type { CellValue } from '../../model/cell.ts';
import type { Scope } from '../scope.ts';
import type { Value } from '../values.ts';

/**
 * What a function takes, a letter for each argument: `n` a number, `t` a text, `b` a truth value, `v` any single value, `e` the
 * same where errors are values too, `r` anything as it is, and `a` the same with ranges worked through cell by cell. "?" follows an argument that may be left out,
 * and "*" the last one if there may be more of it.
 */
export interface Definition {
  params: string;
  call: (args: never[], scope: Scope) => Value;
  volatile?: boolean;
}

export interface Kinds {
  n: number;
  t: string;
  b: boolean;
  v: CellValue;
  e: CellValue;
  r: Value;
  a: Value;
}

type Arguments<P extends string> = P extends `${infer K extends keyof Kinds}*`
  ? Kinds[K][]
  : P extends `${infer K extends keyof Kinds}?${infer Rest}`
    ? [Kinds[K]?, ...Arguments<Rest>]
    : P extends `${infer K extends keyof Kinds}${infer Rest}`
      ? [Kinds[K], ...Arguments<Rest>]
      : [];

/** Describes a function; its arguments are typed by their letters. */
export function fn<const P extends string>(
  params: P,
  call: (...args: Arguments<P>) => Value,
  options: { volatile?: boolean } = {},
): Definition {
  return { params, call: (args) => call(...(args as unknown as Arguments<P>)), ...options };
}

/** The same for one that asks where it stands. */
export function placed<const P extends string>(
  params: P,
  call: (scope: Scope, ...args: Arguments<P>) => Value,
  options: { volatile?: boolean } = {},
): Definition {
  return { params, call: (args, scope) => call(scope, ...(args as unknown as Arguments<P>)), ...options };
}
