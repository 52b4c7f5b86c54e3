/*
 * Builds the common table from what is typed to what is meant. Typos and symbols are set first;
 * contractions and accented words go through add, which leaves a key alone that is already there.
 * Each call makes a new Map, so list in autocorrect.ts can delete and overwrite entries in its
 * own.
 */
import { TYPOS } from './typos.ts';

const SYMBOLS: readonly (readonly [string, string])[] = [
  ['(c)', '©'],
  ['(r)', '®'],
  ['(tm)', '™'],
  ['...', '…'],
  [':)', '☺'],
  [':-)', '☺'],
  [':(', '☹'],
  [':-(', '☹'],
  ['-->', '→'],
  ['<--', '←'],
  ['==>', '⇒'],
  ['<==', '⇐'],
  ['<=>', '⇔'],
];

const words = (text: string): string[] => text.trim().split(/\s+/);

const CONTRACTIONS = words(`
  aren't can't couldn't didn't doesn't don't hadn't hasn't haven't isn't mightn't mustn't needn't shan't shouldn't
  wasn't weren't won't wouldn't he'd he'll he's it'd it'll it's let's she'd she'll she's that's that'll there's
  there'll they'd they'll they're they've we'd we'll we're we've what's what'll where's who'd who'll who's who've
  you'd you'll you're you've here's how's when's why's
`);
/** Without their apostrophe these are other words, so nobody can tell what was meant. */
const REAL_WORDS = new Set(words('cant wont well were hell shell shed wed its lets ill id hows whens whys heres'));

const ACCENTS = `
  café cafés cliché clichés crème décor éclair éclairs émigré émigrés façade façades naïve naïveté protégé protégés
  séance fiancé fiancée entrée entrées sauté sautéed touché déjà·vu piñata jalapeño jalapeños vis-à-vis à·la·carte
  crème·brûlée tête-à-tête doppelgänger
`;

/** What is put right while one types, until the user has another wish. */
export function defaultCorrections(): Map<string, string> {
  const table = new Map<string, string>();
  for (const entry of TYPOS.trim().split(/[|\n]/)) {
    const at = entry.indexOf('=');
    // Splits at the first equals sign; an entry without one, or with nothing before it, is
    // skipped.
    if (at > 0) table.set(entry.slice(0, at), entry.slice(at + 1));
  }
  for (const [typed, symbol] of SYMBOLS) table.set(typed, symbol);
  const add = (typed: string, meant: string) => {
    if (!table.has(typed)) table.set(typed, meant);
  };
  for (const meant of CONTRACTIONS) {
    const typed = meant.replace("'", '');
    // “don't” gets the key “dont”, but “can't” gets none, as “cant” is one of REAL_WORDS.
    if (!REAL_WORDS.has(typed)) add(typed, meant);
  }
  for (const ending of ["'m", "'d", "'ll", "'ve"]) table.set(`i${ending}`, `I${ending}`);
  table.set('i', 'I');
  for (const word of words(ACCENTS)) {
    // The dot holds a phrase together while words splits at spaces. “déjà·vu” becomes “déjà vu”;
    // NFD parts the accents from their letters, and without them the key is “deja vu”.
    const meant = word.replaceAll('·', ' ');
    add(meant.normalize('NFD').replaceAll(/[\u0300-\u036f]/g, ''), meant);
  }
  return table;
}
