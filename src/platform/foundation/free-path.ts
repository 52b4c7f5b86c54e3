import { existsSync } from 'node:fs';
import { extname } from 'node:path';

/** The path itself when nothing is there, else the first free one of `name-2.ext`, `name-3.ext` and so on. */
export function freePath(path: string): string {
  const ext = extname(path);
  const stem = path.slice(0, path.length - ext.length);
  let candidate = path;
  for (let count = 2; existsSync(candidate); count++) candidate = `${stem}-${count}${ext}`;
  return candidate;
}
