import { errorMessage } from '../../../../src/common/errors.ts';
import { bus } from '../core/bus.ts';

export interface Lexicon {
  /** Each word as it is listed, with how rare it is: from 0, the most common, to 9. */
  map: Map<string, number>;
  /** By the word in small letters: its most common spelling. */
  lower: Map<string, { w: string; lv: number }>;
}

const DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz';
const BRITISH = new Set('gb au nz ie za in sg hk jm bz tt zw ph my'.split(' '));

/** Each line tells how much of the word before it begins with, then the rest and the word's level. */
export function readWords(text: string): Lexicon {
  const map = new Map<string, number>();
  let word = '';
  for (const line of text.split('\n')) {
    if (line === '') continue;
    word = word.slice(0, DIGITS.indexOf(line.charAt(0))) + line.slice(1, -1);
    map.set(word, Number(line.at(-1)));
  }
  const lower: Lexicon['lower'] = new Map();
  for (const [w, lv] of map) {
    const key = w.toLowerCase();
    const known = lower.get(key);
    if (!known || lv < known.lv) lower.set(key, { w, lv });
  }
  return { map, lower };
}

const lists: Record<string, Lexicon> = {};
const loading: Record<string, Promise<Lexicon>> = {};
const failed: Record<string, string> = {};

async function fetchList(name: string): Promise<Lexicon> {
  try {
    const response = await fetch(new URL(`../common/dict/${name}.words`, document.baseURI));
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const lexicon = readWords(await response.text());
    lists[name] = lexicon;
    bus.emit('lexicon-loaded', name);
    return lexicon;
  } catch (error) {
    failed[name] = errorMessage(error);
    // The next one who asks tries anew.
    delete loading[name];
    throw error;
  }
}

/** The word lists that lie beside the pages, each loaded when it is first needed. */
export const lex = {
  lists,
  loading,
  failed,

  load(name: string): Promise<Lexicon> {
    loading[name] ??= fetchList(name);
    return loading[name];
  },

  /** The list for texts in a language; none where it isn't English. */
  listFor(locale: string | null | undefined): 'en_US' | 'en_GB' | undefined {
    const english = /^en(?:-(\w+)|(?!\w))/.exec((locale || 'en-US').toLowerCase());
    return english ? (BRITISH.has(english[1] ?? '') ? 'en_GB' : 'en_US') : undefined;
  },

  ready: (name: string): boolean => Object.hasOwn(lists, name),
};
