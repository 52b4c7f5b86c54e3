import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { EntryRef, TreeNode } from '../../../src/common/knowledge/records.ts';
import type { MentionCandidate } from '../../../src/common/mention.ts';
import type { MentionRow } from '../../../web/chat/mentions/ranking.ts';

type Entry = EntryRef & Partial<Pick<EntryMeta, 'path' | 'updatedAt' | 'createdAt'>>;
type Branch = Entry & { children?: readonly (Branch | TreeNode)[] };

/** A document that is offered after an `@`. */
export interface EntryMention extends MentionRow {
  updatedAt?: string;
  createdAt?: string;
}

interface Sources {
  query?: string;
  /** What a query is matched with. */
  tree?: { children: readonly Branch[] } | null;
  kb: string;
  kbTitle?: string;
  /** The entry on screen. */
  current?: Entry | null;
  recent?: readonly Entry[];
}

/** Where a document lies, for its row in the menu and the row's tooltip. */
export function kbMentionPaths(label: string, path: string, kbTitle: string): { hint: string; tip: string } {
  const folders = path.split('/').filter(Boolean).slice(0, -1);
  const place = folders.length > 0 ? folders : [kbTitle.trim()].filter(Boolean);
  return { hint: place.join(' / '), tip: [...place, label.trim()].filter(Boolean).join(' / ') };
}

function* below(nodes: readonly (Branch | TreeNode)[]): Generator<Entry> {
  for (const node of nodes) {
    if (node.id) yield node;
    yield* below(node.children ?? []);
  }
}

/** Without a query the entry on screen and those opened last, else all of the tree. */
export function kbMentionCandidates(sources: Sources): EntryMention[] {
  const { query = '', tree, kb, kbTitle = '', current, recent = [] } = sources;
  const near = [...(current ? [current] : []), ...recent.filter(({ id }) => id !== current?.id)];
  return (query.trim() ? [...below(tree?.children ?? [])] : near)
    .filter(({ id }) => id)
    .map((entry) => {
      const { id, path = '', updatedAt = '', createdAt = '' } = entry;
      const label = entry.title || id;
      return { kind: 'entry', id, label, path, kb, ...kbMentionPaths(label, path, kbTitle), updatedAt, createdAt };
    });
}

/** How closely a name fits a query: the lower the better, and -1 for not at all. */
export function kbMentionTier(label: string, query: string): number {
  const [name, wanted] = [label.toLowerCase(), query.trim().toLowerCase()];
  if (!wanted || name === wanted) return 0;
  if (name.startsWith(wanted)) return 1;
  if (name.includes(wanted)) return 2;

  let tier = 3;
  for (let size = wanted.length - 1; size >= 2; size--) {
    for (let at = 0; at + size <= wanted.length; at++, tier++) {
      if (name.includes(wanted.slice(at, at + size))) return tier;
    }
  }
  const first = name.indexOf(wanted.charAt(0));
  const isSpread = wanted.length >= 3 && first >= 0 && name.includes(wanted.slice(-1), first + 1);
  return isSpread ? tier : -1;
}

const timeOf = ({ updatedAt = '' }: EntryMention) => Date.parse(updatedAt) || 0;
const collator = new Intl.Collator('zh-CN');

/** The closest name first, then the latest change. Without a query the given order stays. */
export function rankKbMentions(candidates: readonly MentionCandidate[], query: string): EntryMention[] {
  const wanted = query.trim();
  const found = new Map<string, { item: EntryMention; tier: number }>();
  for (const item of candidates) {
    const { kind, id, label = '' } = item;
    if (kind !== 'entry' || !id || found.has(id)) continue;
    const tier = kbMentionTier(label, wanted);
    if (tier >= 0) found.set(id, { item, tier });
  }
  const items = [...found.values()];
  if (wanted) {
    items.sort(
      (a, b) =>
        a.tier - b.tier || timeOf(b.item) - timeOf(a.item) || collator.compare(a.item.label ?? '', b.item.label ?? ''),
    );
  }
  return items.map(({ item }) => item);
}
