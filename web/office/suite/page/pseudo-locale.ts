const ACCENTS: Record<string, string> = {
  a: 'á',
  c: 'ç',
  e: 'é',
  i: 'í',
  n: 'ñ',
  o: 'ó',
  u: 'ú',
  y: 'ý',
  A: 'Á',
  C: 'Ç',
  E: 'É',
  I: 'Í',
  N: 'Ñ',
  O: 'Ó',
  U: 'Ú',
  Y: 'Ý',
};

/** A text as it would look in a longer, accented language: "Open" becomes "[Ópéñ ··]". */
export function pseudoLocalized(text: string): string {
  // Placeholders, and access keys with their mark, stay as they are.
  const accented = text.replace(/\{\d+\}|&[^]|[A-Za-z]/g, (part) => ACCENTS[part] ?? part);
  const letters = text.replace(/\{\d+\}/g, '').match(/[A-Za-z]/g)?.length ?? 0;
  const padding = letters > 2 ? ` ${'·'.repeat(Math.ceil(letters * 0.4))}` : '';
  return `[${accented}${padding}]`;
}
