// Finds the edges that leave one entry, from its wiki links, its tags, the titles it mentions and what resembles it.
import type { KnowledgeConfig } from '../../../common/config.ts';
import type { Entry, EntryMeta } from '../../../common/knowledge/entry.ts';
import { entryLinkKey } from '../../../common/knowledge/link-keys.ts';
import type { RelatedEdge } from '../../../common/knowledge/records.ts';
import { extractWikiLinks } from '../../../common/knowledge/wiki-links.ts';
import { nowIso } from '../../../common/time.ts';
import type { Retriever } from '../contracts.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { tokenize } from '../text/tokenize.ts';

export type RelatedSettings = KnowledgeConfig['related'];

/** The most telling first. A target that several find is credited to that one, with the highest of their scores. */
const SIGNALS = ['wiki', 'vector', 'bm25', 'tag', 'mention'] as const;
const DEFAULT_VIA = ['wiki', 'tag', 'bm25', 'vector'];
/** Entries in one folder resemble each other anyway. */
const SIBLING_FACTOR = 1.4;

export function relatedConfig({ enabled, topN, minScore = 0.22, via }: Partial<RelatedSettings> = {}): RelatedSettings {
  return { enabled: enabled !== false, topN: Math.max(1, topN || 5), minScore, via: via?.length ? via : DEFAULT_VIA };
}

/** Whether the target was dismissed, by its key or by its id alone. */
export function isDismissed(dismissed: ReadonlySet<string>, to: string, kbId: string): boolean {
  const key = entryLinkKey(to, kbId);
  return dismissed.has(key) || (key.startsWith(`${kbId}/`) && dismissed.has(key.slice(kbId.length + 1)));
}

interface Subject {
  entry: Entry;
  kbId: string;
  store: KbStore;
  retrievers: readonly Retriever[];
  cfg: RelatedSettings;
  /** The targets that the user has rejected for this entry. */
  dismissed: ReadonlySet<string>;
  /** All of the base's entries, for the signal that needs them. */
  metas: () => EntryMeta[];
}

interface Finding {
  to: string;
  score: number;
  note?: string;
}

function byTags({ entry, store, cfg, dismissed }: Subject): Finding[] {
  if (entry.tags.length < 2) return [];
  // Enough to fill the list even when every dismissed or linked entry is among them.
  return store.closestByTags(entry.id, cfg.topN + dismissed.size + entry.links.length).flatMap(({ id, tags }) => {
    const shared = entry.tags.filter((tag) => tags.includes(tag));
    const score = shared.length / (entry.tags.length + tags.length - shared.length);
    return shared.length >= 2 && score >= 0.5 ? [{ to: id, score, note: shared.slice(0, 4).join(', ') }] : [];
  });
}

function byMentions({ entry, metas }: Subject): Finding[] {
  return metas().flatMap(({ id, title }) => {
    const name = title.trim();
    const mentioned =
      id !== entry.parentId && entry.body.includes(name) && (name.length >= 4 || tokenize(name).length >= 2);
    return mentioned ? [{ to: id, score: 0.5, note: name }] : [];
  });
}

async function bySimilarity({ entry, store, retrievers, cfg }: Subject, type: string): Promise<Finding[]> {
  const retriever = retrievers.find((candidate) => candidate.type === type);
  // The other signals still count when this one fails.
  const similar = await bestEffort(() => retriever?.similar?.({ id: entry.id, topK: 2 * cfg.topN }));
  const hits = (similar ?? []).filter(({ id }) => id !== entry.id);
  const best = Math.max(0, ...hits.map(({ score }) => score)) || 1;
  const isSibling = (id: string) => store.getMeta(id)?.parentId === entry.parentId;
  return hits
    .map(({ id, score }) => ({ to: id, score: score / best }))
    .filter(({ to, score }) => score >= SIBLING_FACTOR * cfg.minScore || (score >= cfg.minScore && !isSibling(to)));
}

const FINDERS: Record<(typeof SIGNALS)[number], (subject: Subject) => Finding[] | Promise<Finding[]>> = {
  wiki: ({ entry }) => extractWikiLinks(entry.body).map((to) => ({ to, score: 1 })),
  vector: (subject) => bySimilarity(subject, 'vector'),
  bm25: (subject) => bySimilarity(subject, 'bm25'),
  tag: byTags,
  mention: byMentions,
};

/** Every declared edge, then the best inferred ones. What the entry links to by hand is left out. */
export async function discoverOutbound(subject: Subject): Promise<RelatedEdge[]> {
  const { entry, kbId, cfg, dismissed } = subject;
  if (!cfg.enabled) return [];
  const known = new Set([entry.id, ...entry.links.map(({ to }) => to)].map((to) => entryLinkKey(to, kbId)));
  const edges = new Map<string, RelatedEdge>();
  for (const via of SIGNALS.filter((signal) => cfg.via.includes(signal))) {
    for (const { to: target, score, note = '' } of await FINDERS[via](subject)) {
      const to = entryLinkKey(target, kbId);
      if (known.has(to) || isDismissed(dismissed, to, kbId)) continue;
      const origin = via === 'wiki' ? 'declared' : 'inferred';
      const edge = edges.get(to) ?? { to, rel: 'related', origin, via, score, note, ts: nowIso() };
      edges.set(to, { ...edge, score: Math.max(edge.score, score) });
    }
  }
  const { declared = [], inferred = [] } = Object.groupBy(edges.values(), ({ origin }) => origin);
  const strong = inferred.filter(({ score }) => score >= cfg.minScore).sort((a, b) => b.score - a.score);
  return [...declared, ...strong.slice(0, cfg.topN)];
}
