import { readdirSync, type Dirent } from 'node:fs';

const collator = new Intl.Collator();

/** The entries of a directory, in the order a person would expect. */
export function sortedEntries(dir: string): Dirent[] {
  return readdirSync(dir, { withFileTypes: true }).sort((a, b) => collator.compare(a.name, b.name));
}
