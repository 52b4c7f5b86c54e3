// The names of a base's entries, laid out so that a search need not look at every entry.
import { escapeRegExp } from '../../../common/glob.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { entryNameTexts, nameMatchScore, tokenHit } from '../../../common/knowledge/name-match.ts';
import { unitChars } from '../../../common/knowledge/pinyin-units.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { CJK_CHAR } from '../text/tokenize.ts';

const LONGEST_READING = 6;

/** Texts one after the other, so that one pass over a single string searches them all. */
class JoinedTexts {
  readonly #all: string;
  /** Where each text begins, and where the last one ends. */
  readonly #starts: Uint32Array;

  constructor(texts: readonly string[]) {
    this.#starts = new Uint32Array(texts.length + 1);
    let end = 0;
    for (const [index, text] of texts.entries()) this.#starts[index + 1] = end += text.length + 1;
    this.#all = texts.join('\0');
  }

  #find(wanted: string | RegExp, from: number): number {
    if (typeof wanted === 'string') return this.#all.indexOf(wanted, from);
    wanted.lastIndex = from;
    return wanted.exec(this.#all)?.index ?? -1;
  }

  /** The positions of the texts that hold what is wanted, in order. A pattern has to be global. */
  *holding(wanted: string | RegExp): Generator<number> {
    let index = 0;
    for (let at = this.#find(wanted, 0); at >= 0; at = this.#find(wanted, this.#starts[index] ?? Infinity)) {
      while ((this.#starts[index + 1] ?? Infinity) <= at) index++;
      yield index++;
    }
  }
}

const readAs = (letters: string) => [...unitChars({ kind: 'partial', py: letters })].join('');

/** Wherever a text can be read as the word, its first two characters match this; few others do. */
function pinyinStart(word: string): RegExp | undefined {
  if (!/^(?=.*[a-z])[a-z\d\u4e00-\u9fff]{2,64}$/.test(word)) return undefined;
  const starts: string[] = [];
  for (let letters = 1; letters <= Math.min(LONGEST_READING, word.length); letters++) {
    const first = CJK_CHAR.test(word.charAt(0)) && letters === 1 ? word.charAt(0) : readAs(word.slice(0, letters));
    if (!first) break;
    const next = word.charAt(letters);
    starts.push(next ? `[${first}][${escapeRegExp(next)}${readAs(next)}]` : `[${first}]`);
  }
  return starts.length > 0 ? new RegExp(starts.join('|'), 'g') : undefined;
}

export interface NameHit {
  id: string;
  score: number;
}

export type Names = ReturnType<typeof layOutNames>;

function layOutNames(store: KbStore) {
  const all = store.allEntries();
  const byId = new Map(all.map((meta) => [meta.id, meta]));
  const entries = all.filter(({ modality }) => modality !== 'folder');
  const names = entries.map((meta) => entryNameTexts(meta).map((name) => name.toLowerCase()));
  const joined = new JoinedTexts(names.map((texts) => texts.join('\n')));
  const byTitle = Map.groupBy(entries, ({ title }) => title.trim().toLowerCase());
  const phrases = new JoinedTexts(entries.map(({ title, summary }) => `${title}\n${summary}`.toLowerCase()));

  /** The positions of the entries that every word names. */
  function* named(words: readonly string[]): Generator<number> {
    /** For each entry, how many of the words have named it so far. */
    const counts = new Uint16Array(entries.length);
    for (const [turn, word] of words.entries()) {
      for (const index of joined.holding(word)) if (counts[index] === turn) counts[index] = turn + 1;
      const start = pinyinStart(word);
      for (const index of start ? joined.holding(start) : []) {
        if (counts[index] === turn && names[index]?.some((name) => tokenHit(name, word))) counts[index] = turn + 1;
      }
    }
    const next = (from: number) => counts.indexOf(words.length, from);
    for (let index = next(0); index >= 0; index = next(index + 1)) yield index;
  }

  return {
    metaOf: (id: string): EntryMeta | null => byId.get(id) ?? null,

    /** The entries with that very title. */
    titled: (title: string): string[] => (byTitle.get(title.toLowerCase()) ?? []).map(({ id }) => id),

    /** The entries whose title or summary holds the text. */
    holding: (text: string): string[] =>
      Array.from(phrases.holding(text.toLowerCase()), (index) => entries[index]?.id ?? ''),

    /** The entries that the words name, literally or by pinyin. None after `limit` perfect ones can be among the best. */
    matching(words: readonly string[], limit: number, allow: ReadonlySet<string> | null): NameHit[] {
      const hits: NameHit[] = [];
      let perfect = 0;
      for (const index of words.length > 0 ? named(words) : []) {
        const { id = '' } = entries[index] ?? {};
        if (allow && !allow.has(id)) continue;
        const score = nameMatchScore(names[index] ?? [], words);
        hits.push({ id, score });
        if (score === 1) perfect++;
        if (perfect === limit) break;
      }
      return hits;
    },
  };
}

const laidOut = new WeakMap<KbStore, { version: number; names: Names }>();

/** Kept until the base changes. A plug-in's store that does not tell is read each time. */
export function namesOf(store: KbStore): Names {
  const { metaVersion: version } = store;
  const known = laidOut.get(store);
  if (known && known.version === version) return known.names;
  const names = layOutNames(store);
  if (version !== undefined) laidOut.set(store, { version, names });
  return names;
}
