import { asList, asRecord, asText, isOneOf } from '../../../src/common/json.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';

/** Proper nouns are "propn", and verbs that stand as nouns "vn". */
export const CLOUD_POS = ['noun', 'propn', 'vn', 'verb', 'adj', 'other'] as const;
export type PartOfSpeech = (typeof CLOUD_POS)[number];
const CLOUD_POS_DEFAULT: readonly PartOfSpeech[] = ['noun', 'propn', 'vn'];

/** Words that a model is asked about at once. */
export const CLOUD_POS_BATCH = 120;
const CLOUD_POS_CACHE_MAX = 4000;

const ANSWERS = {
  noun: 'noun n 名词',
  propn: 'propn nr ns nt nz 专有名词',
  vn: 'vn gerund 动名词 名动词',
  verb: 'verb v 动词',
  adj: 'adj a 形容词',
  other: 'other x 其他',
} satisfies Record<PartOfSpeech, string>;

const POS_ALIAS = new Map(
  CLOUD_POS.flatMap((part) => ANSWERS[part].split(' ').map((answer) => [answer, part] as const)),
);

export type PosTags = Readonly<Record<string, PartOfSpeech>>;

export interface CloudPos {
  on: boolean;
  /** Never empty. */
  keep: PartOfSpeech[];
}

export function normalizeCloudPos(raw?: unknown): CloudPos {
  const { on, keep } = asRecord(raw);
  const kept = CLOUD_POS.filter((part) => asList(keep).includes(part));
  return { on: on === true, keep: kept.length > 0 ? kept : [...CLOUD_POS_DEFAULT] };
}

/** What a model has answered about the terms, as one JSON object with anything around it. */
export function parsePosTags(text: string, terms: readonly string[]): PosTags {
  const asked = new Set(terms);
  return Object.fromEntries(
    Object.entries(objectIn(text)).flatMap(([given, answer]) => {
      const term = given.trim().toLowerCase();
      const part = POS_ALIAS.get(asText(answer).trim().toLowerCase());
      return part && asked.has(term) ? [[term, part]] : [];
    }),
  );
}

function objectIn(text: string): Record<string, unknown> {
  try {
    return asRecord(JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)));
  } catch {
    return {};
  }
}

/** A word that nobody has looked at stays. */
export function filterCloudByPos(terms: readonly TermCount[], tags: PosTags, keep: readonly PartOfSpeech[]) {
  return terms.filter(({ term }) => {
    const part = Object.hasOwn(tags, term) ? tags[term] : undefined;
    return part === undefined || keep.includes(part);
  });
}

/** Without the oldest, when there are too many. */
export function trimPosCache(tags: PosTags, max = CLOUD_POS_CACHE_MAX): PosTags {
  return Object.fromEntries(Object.entries(tags).slice(-max));
}

export function readPosCache(raw: unknown): PosTags {
  const known = Object.entries(asRecord(raw)).filter((entry): entry is [string, PartOfSpeech] =>
    isOneOf(CLOUD_POS, entry[1]),
  );
  return Object.fromEntries(known);
}
