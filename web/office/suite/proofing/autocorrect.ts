import type { Autocorrect } from '../contract.ts';
import { store } from '../core/store.ts';
import { defaultCorrections } from './corrections.ts';
import { lex } from './lexicon.ts';
import { spell } from './spelling.ts';

/** The user's own wishes, apart from the table that everybody has. */
interface Wishes {
  off?: boolean;
  own?: Record<string, string>;
  /** Of the common table, what is to stay as it was typed. */
  without?: string[];
}

const STORED = 'autocorrect';
const WORD_END = /^[\s.,;:!?)\]}"”’，。；：！？]$/;
/** A correction begins where a word does: not within an address, a path or a name. */
const WORD_START = /^$|[\s("'“‘«[{–—]$/;
const LONGEST = 40;

const wishes = (): Wishes => store.get<Wishes | null>(STORED, null) ?? {};

let table: ReadonlyMap<string, string> | null = null;

function list(): ReadonlyMap<string, string> {
  if (table) return table;
  const { own = {}, without = [] } = wishes();
  const made = defaultCorrections();
  for (const typed of without) made.delete(typed);
  for (const [typed, meant] of Object.entries(own)) made.set(typed, meant);
  table = made;
  return made;
}

function wish(change: Wishes): void {
  store.set(STORED, { ...wishes(), ...change });
  table = null;
}

export interface Correction {
  /** How many letters before the typed one it replaces. */
  length: number;
  text: string;
}

/** What is put right while one types. The user can add to the table, and take away from it. */
export const autocorrect = {
  list,

  get isOn(): boolean {
    return !wishes().off;
  },

  turn(isOn: boolean): void {
    wish({ off: !isOn });
  },

  add(typed: string, meant: string): void {
    const { own, without = [] } = wishes();
    wish({ own: { ...own, [typed]: meant }, without: without.filter((each) => each !== typed) });
  },

  remove(typed: string): void {
    const { own = {}, without = [] } = wishes();
    const { [typed]: _, ...others } = own;
    wish({ own: others, without: [...new Set([...without, typed])] });
  },

  /** The correction for the end of a text behind which a letter is typed that ends words. */
  after(text: string, typed: string, locale?: string): Correction | null {
    if (!WORD_END.test(typed) || !autocorrect.isOn || !lex.listFor(locale)) return null;
    for (let length = Math.min(LONGEST, text.length); length > 0; length -= 1) {
      const end = text.slice(-length);
      // A full stop behind a single letter belongs to it, as in "i.e.".
      if (length === 1 && !/\s/.test(typed)) continue;
      const meant = list().get(end) ?? list().get(end.toLowerCase());
      if (meant === undefined || (/^[\w(]/.test(end) && !WORD_START.test(text.slice(0, -length)))) continue;
      const corrected = list().has(end) ? meant : spell.restoreCase(meant, end);
      return corrected === end ? null : { length, text: corrected };
    }
    return null;
  },
} satisfies Autocorrect & Record<string, unknown>;

/** Puts the word before the caret of a text field right, once a letter behind it was typed. */
export function correctField(field: HTMLTextAreaElement, typed: string): void {
  const caret = field.selectionStart - typed.length;
  const correction = autocorrect.after(field.value.slice(0, caret), typed);
  if (correction) field.setRangeText(correction.text, caret - correction.length, caret, 'preserve');
}

/** For an entry that ends without a letter behind its last word. */
export function withLastWordCorrected(text: string): string {
  const correction = autocorrect.after(text, '\n');
  return correction ? text.slice(0, -correction.length) + correction.text : text;
}
