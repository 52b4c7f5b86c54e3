// Asks a model how an entry might be organised, and believes only the sound part of its answer.
import { asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import type { Entry, EntryLink } from '../../../common/knowledge/entry.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { normTags } from '../text/names.ts';
import type { LinkCandidate } from './link-candidates.ts';

export const OPS = ['tags', 'summary', 'title', 'links'] as const;

export interface Question {
  ops: (typeof OPS)[number][];
  instruction: string;
  /** The relations that links may have; empty for any. */
  rels: string[];
  /**
   * Shown to the model in the prompt only; a proposed tag need not be among them.
   */
  knownTags: string[];
  /**
   * Also the list of permitted targets: links to anything else are dropped when the reply is read.
   */
  candidates: LinkCandidate[];
}

/**
 * `title` stays the entry's current title, for use in reports, while `newTitle` is the proposed
 * one. An optional field is absent when it was not asked for or the answer was unusable.
 */
export interface Proposal {
  id: string;
  title: string;
  tags?: string[];
  summary?: string;
  newTitle?: string;
  links?: EntryLink[];
  applied?: boolean;
}

const MAX_BODY_CHARS = 6000;
const MAX_INSTRUCTION_CHARS = 800;
const MAX_KNOWN_TAGS = 80;
/**
 * For tags and links these are numbers of items, for the others numbers of characters.
 */
const LIMITS = { tags: 8, summary: 300, title: 120, links: 6, note: 120 };

export function enrichPrompt(
  entry: Entry,
  { ops, instruction, rels, knownTags, candidates }: Question,
  t: Translate,
): string {
  // A body of 7000 characters is cut to its first 6000 and ends in an ellipsis on a line of its
  // own.
  const body = entry.body.length > MAX_BODY_CHARS ? `${entry.body.slice(0, MAX_BODY_CHARS)}\n…` : entry.body;
  const shown = { title: entry.title, tags: entry.tags.join(', ') || '-', summary: entry.summary || '-', body };
  const offered = candidates.map(
    ({ ref, title, snippet, pinned }) => `- ${ref} ${title}: ${snippet}${pinned ? ' [pin]' : ''}`,
  );
  // Parts without content evaluate to something falsy and are filtered out, so no blank section is
  // left in the prompt.
  const parts = [
    t('prompt.knowledgeEnrichIntro', { ops: ops.join(', ') }),
    instruction && t('prompt.knowledgeEnrichInstruction', { instruction: instruction.slice(0, MAX_INSTRUCTION_CHARS) }),
    rels.length > 0 && t('prompt.knowledgeEnrichRels', { rels: rels.join('|') }),
    t('prompt.knowledgeEnrichEntry', shown),
    knownTags.length > 0 && t('prompt.knowledgeEnrichTags', { tags: knownTags.slice(0, MAX_KNOWN_TAGS).join(', ') }),
    offered.length > 0 && t('prompt.knowledgeEnrichCandidates', { candidates: offered.join('\n') }),
    t('prompt.knowledgeEnrichFormat'),
  ];
  return parts.filter(Boolean).join('\n\n');
}

/** From the first opening brace to the one that closes it. Braces inside JSON texts do not count. */
function firstObject(text: string): unknown {
  const start = text.indexOf('{');
  let [depth, quoted] = [0, false];
  // Does not run at all if there is no opening brace. Inside a text a backslash skips the
  // character after it, so an escaped quote does not end the text. An object that is never closed
  // gives undefined.
  for (let at = start; start >= 0 && at < text.length; at++) {
    const char = text[at];
    if (char === '"') quoted = !quoted;
    else if (quoted) at += char === '\\' ? 1 : 0;
    else if (char === '{') depth++;
    else if (char === '}' && --depth === 0) return parseJson(text.slice(start, at + 1));
  }
  return undefined;
}

/** The first JSON object of a reply; its first fenced block is tried before the whole. */
export function parseJsonObject(reply: string): JsonObject | null {
  // The piece between the first two fences. A language label in front of the object does no harm,
  // as the search starts at the first brace.
  const fenced = reply.split('```', 2)[1] ?? '';
  // Only a record is accepted, so a block that does not parse gives way to the whole reply.
  return [fenced, reply].map(firstObject).find(isRecord) ?? null;
}

/**
 * Invented targets and relations that are not allowed are removed before the limit applies, so
 * they do not use up places.
 */
function offeredLinks(links: unknown[], { candidates, rels }: Question): EntryLink[] {
  const offered = new Set(candidates.map(({ ref }) => ref));
  return links
    .map(asRecord)
    .map(({ to, rel, reason }) => {
      const note = asText(reason).slice(0, LIMITS.note);
      // A missing relation becomes the first allowed one: with `rels` of `cites`, a link without a
      // relation gets `cites`, while one that says `related` is dropped.
      return { to: asText(to), rel: asText(rel) || rels[0] || 'related', ...(note && { note }) };
    })
    .filter(({ to, rel }) => offered.has(to) && (rels.length === 0 || rels.includes(rel)))
    .slice(0, LIMITS.links);
}

/**
 * Never fails on a bad reply: without a usable object the proposal holds just the id and title.
 */
export function readProposal({ id, title }: Entry, reply: string, question: Question): Proposal {
  const answer = parseJsonObject(reply) ?? {};
  // Only fields that were asked for are carried over, whatever else the model volunteered.
  const asked = Object.fromEntries(question.ops.map((op) => [op, answer[op]]));
  const summary = asText(asked.summary).trim().slice(0, LIMITS.summary);
  const newTitle = asText(asked.title).trim().slice(0, LIMITS.title);
  // An empty list of tags or links is kept, unlike an empty summary or title, which is left out.
  return {
    id,
    title,
    ...(Array.isArray(asked.tags) && { tags: [...new Set(normTags(asked.tags))].slice(0, LIMITS.tags) }),
    ...(summary && { summary }),
    ...(newTitle && { newTitle }),
    ...(Array.isArray(asked.links) && { links: offeredLinks(asked.links, question) }),
  };
}
