// Splits a typed word into units, each of which stands for one Han character.
import { CJK_RE, initialOf, loadPinyin, UNIT_QUALITY } from './pinyin.ts';

export type PinyinUnit = { kind: 'lit'; lit: string } | { kind: 'initial' | 'full' | 'partial'; py: string };

const REWRITE_TOKEN_RE = /^(?=.*[a-z])[a-z\u4e00-\u9fff]+$/;
const MAX_REWRITE_LETTERS = 30;
const MAX_SEGMENTS = 200;
const MAX_UNITS = 8;
const MAX_INITIALS = 5;
const LONGEST_READING = 6;

/**
 * A piece equal to its own initial, such as `b` or `zh`, counts as an initial even where the table
 * also lists it as a reading, because this test comes first.
 */
function letterUnit(py: string): PinyinUnit {
  if (py === initialOf(py)) return { kind: 'initial', py };
  return { kind: loadPinyin().charsOf.has(py) ? 'full' : 'partial', py };
}

/** Longest pieces first. Only the last piece may be an unfinished syllable. */
function allSplits(word: string): PinyinUnit[][] {
  const { prefixes } = loadPinyin();
  const splits: PinyinUnit[][] = [];
  function extend(units: PinyinUnit[], at: number): void {
    // The test runs on entry, so a split of exactly eight units is still kept and a ninth ends the
    // branch. Once the cap on splits is reached, those that begin with shorter pieces are the ones
    // lost.
    if (units.length > MAX_UNITS || splits.length >= MAX_SEGMENTS) return;
    if (at === word.length) return void splits.push(units);
    if (CJK_RE.test(word.charAt(at))) return extend([...units, { kind: 'lit', lit: word.charAt(at) }], at + 1);
    for (let end = Math.min(word.length, at + LONGEST_READING); end > at; end--) {
      const piece = word.slice(at, end);
      // A shorter piece may still be a prefix when a longer one is not, so the loop goes on.
      if (!prefixes.has(piece)) continue;
      const unit = letterUnit(piece);
      if (unit.kind !== 'partial' || end === word.length) extend([...units, unit], end);
    }
  }
  extend([], 0);
  return splits;
}

function shortest(splits: PinyinUnit[][], count: number): PinyinUnit[][] {
  // With no splits the minimum is Infinity and the result is empty. Ties keep the order of
  // `allSplits`, longer first pieces before shorter.
  const fewest = Math.min(...splits.map((units) => units.length));
  return splits.filter((units) => units.length === fewest).slice(0, count);
}

const isCertain = (unit: PinyinUnit) => unit.kind === 'lit' || unit.kind === 'full';
const allInitials = (units: PinyinUnit[]) => units.every((unit) => unit.kind === 'initial');

/** The likeliest ways to read the word as two or more characters. */
export function pinyinUnits(token: string): PinyinUnit[][] {
  const word = token.toLowerCase();
  // The pattern demands at least one Latin letter, so a purely Han word gives nothing. Han
  // characters do not count towards the letter limit.
  if (!REWRITE_TOKEN_RE.test(word) || word.replace(/[^a-z]/g, '').length > MAX_REWRITE_LETTERS) return [];
  const splits = allSplits(word).filter(
    (units) => units.length >= 2 && (units.length <= MAX_INITIALS || !allInitials(units)),
  );
  const strong = splits.filter((units) => units.every(isCertain));
  // If the table has `xian`, `xi` and `an`, the word `xian` drops its one-unit split and returns
  // `xi` + `an`, without any guesses from initials.
  if (strong.length > 0) return shortest(strong, 3);
  const mixed = splits.filter((units) => units.some(isCertain));
  // The two lists cannot overlap, as an initial is never certain. Initials followed by a partial
  // end, with nothing certain among them, fall into neither.
  return [...shortest(mixed, 2), ...shortest(splits.filter(allInitials), 1)];
}

export function unitsQuality(units: readonly PinyinUnit[]): number {
  // No units give 0 rather than a division by zero. A full and an initial unit average (0.9 + 0.6)
  // / 2 = 0.75.
  return units.length && units.reduce((sum, unit) => sum + UNIT_QUALITY[unit.kind], 0) / units.length;
}

function fits(unit: Exclude<PinyinUnit, { kind: 'lit' }>, reading: string): boolean {
  // A full `xi` does not take `xian`, while an initial `z` also takes readings in `zh`.
  return unit.kind === 'full' ? reading === unit.py : reading.startsWith(unit.py);
}

type CharsByLetters = Map<string, ReadonlySet<string>>;
const charsByUnit: Record<Exclude<PinyinUnit['kind'], 'lit'>, CharsByLetters> = {
  initial: new Map(),
  full: new Map(),
  partial: new Map(),
};

/** Every character that the unit can stand for. */
export function unitChars(unit: PinyinUnit): ReadonlySet<string> {
  if (unit.kind === 'lit') return new Set(unit.lit);
  const known = charsByUnit[unit.kind];
  let chars = known.get(unit.py);
  if (!chars) {
    // The whole table is scanned once for each distinct unit; later calls share the cached set, so
    // callers must not change it.
    const runs = [...loadPinyin().charsOf].filter(([reading]) => fits(unit, reading));
    chars = new Set(runs.map(([, run]) => run).join(''));
    known.set(unit.py, chars);
  }
  return chars;
}

export function unitAccepts(unit: PinyinUnit, char: string): boolean {
  return unit.kind === 'lit' ? char === unit.lit : unitChars(unit).has(char);
}
