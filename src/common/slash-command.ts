/** The word after a line's leading slash, and the rest with single blanks between its words. */
export function splitSlashCommand(line: string): { word: string; argument: string } {
  const [word = '', ...rest] = line.slice(1).split(/\s+/);
  return { word, argument: rest.join(' ').trim() };
}
