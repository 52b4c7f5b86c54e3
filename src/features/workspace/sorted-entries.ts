import { readdirSync, type Dirent } from 'node:fs';
import { collate } from '../../common/order.ts';

/** The entries of a directory, in the order a person would expect. */
export function sortedEntries(dir: string): Dirent[] {
  return readdirSync(dir, { withFileTypes: true }).sort((a, b) => collate(a.name, b.name));
}
