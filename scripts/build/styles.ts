import { globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { bundle, transform } from 'lightningcss';

/** Builds every sheet under `from` to the same path under `to`, with its imports inlined. */
export function buildSheets(from: string, to: string): void {
  for (const sheet of globSync('**/*.css', { cwd: from })) {
    mkdirSync(dirname(join(to, sheet)), { recursive: true });
    writeFileSync(join(to, sheet), bundle({ filename: join(from, sheet), minify: true }).code);
  }
}

/** Puts the rules of `sheet` in front of a built sheet, for the elements inside `within` alone and at no more weight. */
export function addRulesWithin(built: string, sheet: string, within: string): void {
  const rules = bundle({ filename: sheet }).code.toString();
  const { code } = transform({ filename: sheet, code: Buffer.from(`:where(${within}) { ${rules} }`), minify: true });
  writeFileSync(built, code + readFileSync(built, 'utf8'));
}
