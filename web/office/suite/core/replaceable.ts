/** A function that the embedding page may exchange. Whoever calls it always runs the present one. */
export interface Replaceable<A extends unknown[] = never[], R = unknown> {
  (...args: A): R;
  current: (...args: A) => R;
}

export function replaceable<A extends unknown[], R>(own: (...args: A) => R): Replaceable<A, R> {
  const call = (...args: A): R => call.current(...args);
  call.current = own;
  return call;
}

/**
 * The functions as members of an object that other pages see. Reading a member gives the present function, so that it
 * can be wrapped, and assigning to it exchanges the function for the whole page.
 */
export function exposed<T extends Record<string, Replaceable>>(functions: T): { [K in keyof T]: T[K]['current'] } {
  const members = Object.entries(functions).map(([name, fn]) => [
    name,
    {
      enumerable: true,
      get: () => fn.current,
      set: (next: Replaceable['current']) => {
        fn.current = next;
      },
    },
  ]);
  return Object.defineProperties({}, Object.fromEntries(members)) as { [K in keyof T]: T[K]['current'] };
}
