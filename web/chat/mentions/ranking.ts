/*
 * Finds the mention being typed before the caret and turns raw candidates into the ranked rows of
 * its menu. Candidates are split by kind, scored against the query, rid of those that do not
 * match, sorted and capped; a group can then be shortened further for display. No state is kept
 * between calls, and callers get new lists, except that an expanded group hands out its own.
 */
import { clamp } from '../../../src/common/clamp.ts';
import { type MentionCandidate, type MentionItem, normalizeMention } from '../../../src/common/mention.ts';

/**
 * 'entry' is absent, so entries get a group only when the caller's `kinds` names them.
 */
export const MENTION_KINDS: readonly string[] = ['skill', 'mcp', 'file'];
export const MENTION_GROUP_PREVIEW = 3;
export const MENTION_GROUP_LIMIT = 16;
export const MENTION_TOTAL_LIMIT = 8;
const MENTION_UNCAPPED_KINDS = ['skill', 'mcp'];

/**
 * A Map has no inherited keys, so a kind such as 'constructor' gets the fallback icon too.
 */
const MENTION_KIND_ICONS = new Map(Object.entries({ skill: 'sparkles', mcp: 'plug', file: 'doc', entry: 'book' }));

/** Any of the flags lifts a candidate above its equals. */
export type RankedCandidate = MentionCandidate & Partial<Record<'boost' | 'recent' | 'fav' | 'current', unknown>>;

/** A row of the menu; `tip` is its tooltip. */
export type MentionRow = MentionCandidate & { tip?: string };

export interface MentionGroup {
  kind: string;
  items: MentionRow[];
}

/** A host's own order for knowledge entries. */
export type EntryRanking = (candidates: RankedCandidate[], query: string) => MentionRow[];

export function mentionKindIcon(kind: string | undefined): string {
  return MENTION_KIND_ICONS.get(kind ?? '') ?? 'file';
}

/** The `@word` that ends at the caret, when its at sign opens a word. */
export function extractAtQuery(text: string, caret = text.length) {
  const end = clamp(caret, 0, text.length);
  const start = text.slice(0, end).lastIndexOf('@');
  const query = text.slice(start + 1, end);
  const opensWord = start === 0 || /\s/.test(text.charAt(start - 1));
  return start >= 0 && opensWord && !/\s/.test(query) ? { start, end, query } : null;
}

/** Higher is better; -1 excludes the candidate. */
export function scoreMention(candidate: RankedCandidate, query = ''): number {
  const item = normalizeMention(candidate);
  const match = item ? matchScore(item, query.trim().toLowerCase()) : -1;
  // Must come before the bonuses, which would lift a miss from -1 to as much as 22.
  if (!item || match < 0) return -1;
  // The bonuses reach 23 at most. So a file name match, at 73, stays below a prefix match at 80,
  // but a favoured short label with a match elsewhere, at 53, passes a bare file name match at 50.
  const favoured = candidate.boost || candidate.recent || candidate.fav || candidate.current;
  const brevity = item.label.length <= 8 ? 8 : item.label.length <= 16 ? 4 : 0;
  return match + (favoured ? 15 : 0) + brevity;
}

function matchScore(item: MentionItem, query: string): number {
  if (!query) return 0;
  const [label, id, path] = [item.label.toLowerCase(), item.id.toLowerCase(), item.path.toLowerCase()];
  if (label.startsWith(query) || id.startsWith(query)) return 80;
  if (path.slice(path.lastIndexOf('/') + 1).startsWith(query)) return 50;
  return `${label} ${id} ${item.hint.toLowerCase()} ${path}`.includes(query) ? 30 : -1;
}

/**
 * Equal scores go by the shorter label, then by input order, as the sort is stable. A limit of
 * zero or less means MENTION_TOTAL_LIMIT, and Infinity keeps every match.
 */
export function rankMentionItems(candidates: readonly RankedCandidate[], query = '', limit = 0): MentionItem[] {
  return candidates
    .flatMap((candidate) => {
      const [item, score] = [normalizeMention(candidate), scoreMention(candidate, query)];
      return item && score >= 0 ? [{ item, score }] : [];
    })
    .sort((a, b) => b.score - a.score || a.item.label.length - b.item.label.length)
    .slice(0, limit > 0 ? limit : MENTION_TOTAL_LIMIT)
    .map(({ item }) => item);
}

/** One group for each wanted kind that has a match, in the order of `kinds`. */
export function groupMentionItems(
  candidates: readonly RankedCandidate[],
  kinds = MENTION_KINDS,
  query = '',
  limit = MENTION_GROUP_LIMIT,
  rankKind?: EntryRanking | null,
): MentionGroup[] {
  return kinds.flatMap((kind) => {
    const ofKind = candidates.filter((candidate) => normalizeMention(candidate)?.kind === kind);
    const cap = MENTION_UNCAPPED_KINDS.includes(kind) ? Infinity : limit;
    // A host's ranking gets the raw candidates of the kind, and its result is cut here because it
    // is not told the cap.
    const items =
      rankKind && kind === 'entry'
        ? rankKind(ofKind, query).slice(0, cap > 0 ? cap : MENTION_GROUP_LIMIT)
        : rankMentionItems(ofKind, query, cap);
    return items.length > 0 ? [{ kind, items }] : [];
  });
}

export function visibleMentionItems(group: MentionGroup, { expanded = false, preview = 0 } = {}): MentionRow[] {
  return expanded ? group.items : group.items.slice(0, preview > 0 ? preview : MENTION_GROUP_PREVIEW);
}

export function shouldShowMentionMenu(groups: readonly MentionGroup[]): boolean {
  return groups.some((group) => group.items.length > 0);
}
