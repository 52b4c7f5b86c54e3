// Writes the word lists of the office pages' spell checker from SCOWL, which Debian has as the package "scowl".
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from '../build/tree.ts';

const SOURCE = '/usr/share/dict/scowl';
const OUT = join(ROOT, 'web/office/suite/assets/common/dict');

/** From the most common words to the rarest, and what they count as. Beyond 70, rare words hide more slips than they save. */
const SIZES = [10, 20, 35, 40, 50, 55, 60, 70];
const KINDS = ['words', 'upper', 'proper-names', 'abbreviations', 'contractions'];
/** British texts may have -ise or -ize. */
const LISTS = { en_US: ['english', 'american'], en_GB: ['english', 'british', 'british_z'] };

const DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz';

function wordsOf(spellings: readonly string[]): Map<string, number> {
  const levels = new Map<string, number>();
  for (const [level, size] of SIZES.entries()) {
    for (const spelling of spellings) {
      for (const kind of KINDS) {
        const file = join(SOURCE, `${spelling}-${kind}.${size}`);
        if (!existsSync(file)) continue;
        for (const word of readFileSync(file, 'latin1').split('\n')) {
          // The checker takes off a possessive ending by itself.
          const isPossessive = kind !== 'contractions' && word.endsWith("'s");
          if (word && !isPossessive && !levels.has(word)) levels.set(word, level);
        }
      }
    }
  }
  return levels;
}

/** Each line: how many letters are those of the word before, the others, and the word's level. */
function frontCoded(levels: ReadonlyMap<string, number>): string {
  let last = '';
  const lines = [...levels.keys()].sort().map((word) => {
    let shared = 0;
    while (shared < DIGITS.length - 1 && shared < word.length && word[shared] === last[shared]) shared += 1;
    last = word;
    return `${DIGITS[shared]}${word.slice(shared)}${levels.get(word)}`;
  });
  return `${lines.join('\n')}\n`;
}

mkdirSync(OUT, { recursive: true });
const terms = readFileSync('/usr/share/doc/scowl/copyright', 'utf8');
writeFileSync(join(OUT, 'COPYRIGHT'), terms.slice(terms.indexOf('SCOWL (Spell Checker')));
for (const [name, spellings] of Object.entries(LISTS)) {
  const words = wordsOf(spellings);
  const text = frontCoded(words);
  writeFileSync(join(OUT, `${name}.words`), text);
  console.log(`${name}: ${words.size} words, ${Math.round(text.length / 1024)} KB`);
}
