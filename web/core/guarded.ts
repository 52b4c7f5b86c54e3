/** Calls something that an app handed in. Its failure, at once or later, goes to the console under `tag`. */
export function runGuarded<Args extends unknown[]>(
  tag: string,
  callback: ((...args: Args) => unknown) | null | undefined,
  ...args: Args
): void {
  const log = (error: unknown) => console.error(tag, error);
  try {
    const result = callback?.(...args);
    if (result instanceof Promise) result.catch(log);
  } catch (error) {
    log(error);
  }
}
