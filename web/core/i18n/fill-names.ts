/** Puts each value in place of the first `{name}`. A name without a value stays as it stands. */
export function fillNames(text: string, vars: Readonly<Record<string, unknown>> = {}): string {
  let filled = text;
  for (const [name, value] of Object.entries(vars)) {
    // A function, so that "$&" in a file name is not read as a replacement pattern.
    filled = filled.replace(`{${name}}`, () => String(value));
  }
  return filled;
}
