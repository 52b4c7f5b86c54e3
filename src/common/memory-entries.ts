/** How a memory file holds its entries. People edit these files too, so reading forgives and writing tidies. */
export interface EntryFormat {
  parse(text: string): string[];
  join(entries: readonly string[]): string;
}

const SEPARATOR = '\n§\n';
const TAG_LINE = /^\s*\[[^\]]+\]/;

/** The main files: entries between lines that hold only "§". */
export const SEPARATED: EntryFormat = {
  parse: (text) => tidy(text.trim().split(/\r?\n§\r?\n/)),
  join: (entries) => entries.join(SEPARATOR),
};

/** The secondary files: every line that begins with a `[tag]` begins an entry. */
export const TAGGED: EntryFormat = {
  parse(text) {
    const entries: string[][] = [[]];
    for (const line of text.split('\n')) {
      if (TAG_LINE.test(line)) entries.push([]);
      entries.at(-1)?.push(line);
    }
    return tidy(entries.map((lines) => lines.join('\n')));
  },
  join: (entries) => entries.join('\n\n'),
};

export function looksTagged(text: string): boolean {
  return text.split('\n').some((line) => TAG_LINE.test(line));
}

function tidy(entries: string[]): string[] {
  return entries.map((entry) => entry.trim()).filter(Boolean);
}
