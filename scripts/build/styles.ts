import { globSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { bundle } from 'lightningcss';

/** Builds every sheet under `from` to the same path under `to`, with its imports inlined. */
export function buildSheets(from: string, to: string): void {
  for (const sheet of globSync('**/*.css', { cwd: from })) {
    mkdirSync(dirname(join(to, sheet)), { recursive: true });
    writeFileSync(join(to, sheet), bundle({ filename: join(from, sheet), minify: true }).code);
  }
}
