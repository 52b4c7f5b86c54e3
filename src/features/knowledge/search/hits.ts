// Scores a candidate, and presents it.
import { indexBody } from '../../../common/board/marker.ts';
import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { citeLineSpan, type SearchHit } from '../../../common/knowledge/search.ts';
import { DAY_MS } from '../../../common/time.ts';
import { makeSnippet } from '../text/snippet.ts';
import { tokenize } from '../text/tokenize.ts';
import { type Candidate, holdsPhrase } from './candidates.ts';

const BOOSTS = { title: 1.3, tag: 1.15, pinned: 1.1, summary: 1.05, phrase: 1.25, recency: 0.15 };
const RECENCY_DAYS = 180;
/** Far above what fusion can give: an entry that is asked for by name comes first. */
const NAME_HIT_BONUS = 1;

export interface Query {
  text: string;
  tokens: string[];
}

export interface Scored {
  candidate: Candidate;
  meta: EntryMeta;
  score: number;
}

function recency(updatedAt: string): number {
  const days = Math.max(0, (Date.now() - Date.parse(updatedAt)) / DAY_MS);
  return Number.isNaN(days) ? 1 : 1 + BOOSTS.recency * Math.exp(-days / RECENCY_DAYS);
}

/** The names that are laid out for searches last from one to the next, and their words with them. */
const titleWords = new WeakMap<EntryMeta, string[]>();

function wordsOfTitle(meta: EntryMeta): string[] {
  const words = titleWords.get(meta) ?? tokenize(meta.title);
  titleWords.set(meta, words);
  return words;
}

export function scoreOf({ score, extra, nameScore }: Candidate, meta: EntryMeta, { text, tokens }: Query): number {
  const mentions = (field: string) => tokens.some((token) => field.toLowerCase().includes(token));
  let total = (score + extra) * recency(meta.updatedAt);
  if (wordsOfTitle(meta).some((token) => tokens.includes(token))) total *= BOOSTS.title;
  if (meta.tags.some(mentions)) total *= BOOSTS.tag;
  if (meta.pinned) total *= BOOSTS.pinned;
  if (mentions(meta.summary)) total *= BOOSTS.summary;
  if (holdsPhrase(meta, text)) total *= BOOSTS.phrase;
  return nameScore ? total + NAME_HIT_BONUS + nameScore : total;
}

/** An excerpt that would only repeat the title gives way to the summary. */
function snippetOf({ candidate, meta }: Scored, body: string, tokens: string[], maxChars: number): string {
  const { offset, length, pyTerms } = candidate;
  const excerpt = (text: string) => makeSnippet(text, [...tokens, ...pyTerms], maxChars);
  // A board's packed data is nothing to read.
  const text = indexBody(body);
  const snippet = excerpt(length > 0 ? text.slice(offset, offset + length) : text);
  const saysMore = !meta.title.trim().startsWith(snippet.replaceAll('…', '').trim());
  return saysMore ? snippet : excerpt(meta.summary || text || meta.title);
}

/** `body` is empty when it was not read, and `snippetChars` 0 for no snippet. */
export function buildHit(scored: Scored, body: string, { tokens }: Query, snippetChars: number): SearchHit {
  const { base, id, chunkIdx, heading, offset, length } = scored.candidate;
  const { title, path, tags, modality, source, attachments } = scored.meta;
  const kb = base.id;
  const isPassage = length > 0;
  return {
    kb,
    id,
    ref: isPassage ? `${kb}/${id}#${chunkIdx}` : `${kb}/${id}`,
    title,
    path,
    tags: [...tags],
    modality,
    source,
    heading,
    score: Math.round(scored.score * 10_000) / 10_000,
    snippet: snippetChars > 0 ? snippetOf(scored, body, tokens, snippetChars) : '',
    attachments: attachments.filter(Boolean),
    cite: isPassage
      ? { kb, id, chunkIdx, heading, offset, length, ...citeLineSpan(body, offset, length) }
      : { kb, id, heading, whole: true },
  };
}
