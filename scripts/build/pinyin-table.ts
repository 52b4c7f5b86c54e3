import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pinyin } from 'pinyin-pro';
import { ROOT } from './tree.ts';

const TABLE_FILE = join(ROOT, 'src/common/knowledge/pinyin-table.generated.ts');

/** A character's readings as they are typed: without tones, and ü as `v`, in üe also as `u`. */
function typedReadings(char: string): Set<string> {
  const readings = pinyin(char, { multiple: true, toneType: 'none', type: 'array', v: true })
    .map((reading) => reading.normalize('NFD').replace(/\p{M}/gu, ''))
    .filter((reading) => /^[a-z]{1,6}$/.test(reading));
  return new Set(readings.flatMap((reading) => [reading, reading.replace(/ve$/, 'ue')]));
}

/** Writes the module that holds every reading of U+4E00 to U+9FFF, as `reading:characters|…`. */
export function writePinyinTable(): void {
  const runs = new Map<string, string>();
  for (let code = 0x4e00; code <= 0x9fff; code++) {
    const char = String.fromCodePoint(code);
    for (const reading of typedReadings(char)) runs.set(reading, (runs.get(reading) ?? '') + char);
  }
  const table = [...runs].map(([reading, chars]) => `${reading}:${chars}`).sort();
  const source = `// Written by scripts/build/pinyin-table.ts.\nexport const PINYIN: string = '${table.join('|')}';\n`;
  // Left alone when it is up to date, so that watchers of the sources stay quiet.
  if (!existsSync(TABLE_FILE) || readFileSync(TABLE_FILE, 'utf8') !== source) writeFileSync(TABLE_FILE, source);
}
