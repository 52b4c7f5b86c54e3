import type { SearchHit } from '../../../src/common/knowledge/search.ts';

/** What is read of a hit. Not every answer has all of it. */
export type AnyHit = Pick<SearchHit, 'id'> & Partial<SearchHit>;

export type SearchBlock<Hit extends AnyHit = SearchHit> =
  | { kind: 'hit'; item: Hit; score: number }
  | { kind: 'gallery'; items: Hit[]; score: number };

const IMAGE = /\.(?:png|jpe?g|gif|webp|avif|bmp|svg)$/i;
const scoreOf = ({ score }: { score?: number | undefined }) => Number(score) || 0;
const byScore = (a: AnyHit, b: AnyHit) => scoreOf(b) - scoreOf(a);

/** Documents of several bases may share an id. */
export const hitKey = ({ kb = '', id }: Pick<AnyHit, 'kb' | 'id'>) => `${kb}/${id}`;

/** The hits of several searches, each document once with its best score. */
export function mergeHitsById<Hit extends AnyHit>(groups: readonly (readonly Hit[])[]): Hit[] {
  const best = new Map<string, Hit>();
  for (const hit of groups.flat()) {
    const known = best.get(hitKey(hit));
    if (hit.id && (!known || scoreOf(hit) > scoreOf(known))) best.set(hitKey(hit), hit);
  }
  return [...best.values()].toSorted(byScore);
}

/** What is new comes after what is there, which stays as it is. */
export function appendHitsById<Hit extends AnyHit>(existing: readonly Hit[], incoming: readonly Hit[]): Hit[] {
  const shown = existing.filter(({ id }) => id);
  const known = new Set(shown.map(hitKey));
  const added = incoming.filter((hit) => {
    const isNew = hit.id !== '' && !known.has(hitKey(hit));
    known.add(hitKey(hit));
    return isNew;
  });
  return [...shown, ...added.toSorted(byScore)];
}

/** How many of the hits the query itself has found, and how many the related words. */
export function searchSourceCounts(base: number | undefined, total: number) {
  const all = Math.max(0, total || 0);
  const keyword = base === undefined ? all : Math.min(Math.max(0, base), all);
  return { total: all, keyword, ai: all - keyword };
}

/** The file of a hit that can be shown as a picture; empty when it has none. */
export function hitImageName({ attachments = [], modality }: Partial<AnyHit>): string {
  return attachments.find((name) => IMAGE.test(name)) ?? (modality === 'image' ? (attachments[0] ?? '') : '');
}

/** One block for each hit. All pictures share one, where the first of them stood. */
export function groupSearchHits<Hit extends AnyHit>(hits: readonly Hit[] = []): SearchBlock<Hit>[] {
  const images = hits.filter((hit) => hit.id && hitImageName(hit));
  const gallery = { kind: 'gallery', items: images, score: Math.max(0, ...images.map(scoreOf)) } as const;
  return hits.flatMap((hit): SearchBlock<Hit>[] => {
    if (hit === images[0]) return [gallery];
    return images.includes(hit) ? [] : [{ kind: 'hit', item: hit, score: scoreOf(hit) }];
  });
}

export const firstOfBlock = <Hit extends AnyHit>(block: SearchBlock<Hit> | undefined): Hit | undefined =>
  block?.kind === 'gallery' ? block.items[0] : block?.item;

export function blockIndexOfId(blocks: readonly SearchBlock<AnyHit>[], id: string): number {
  const hits = (block: SearchBlock<AnyHit>) => (block.kind === 'gallery' ? block.items : [block.item]);
  return id ? blocks.findIndex((block) => hits(block).some((hit) => hit.id === id)) : -1;
}

/** The path of the document above. */
const parentPathOf = (path = '') => path.slice(0, Math.max(0, path.lastIndexOf('/')));

/** Where a hit lies: its base when several are searched, the documents above it, and the heading above the passage. */
export function hitMeta(
  { title = '', heading = '', path }: Partial<AnyHit>,
  { kbTitle = '', above = parentPathOf(path) } = {},
): string {
  const last = heading.split(' › ').at(-1)?.trim() ?? '';
  const isTitle = heading.trim() === title.trim() || last === title.trim();
  const place = [above, isTitle ? '' : heading.trim()].filter(Boolean).join(' › ');
  return [kbTitle.trim(), place].filter(Boolean).join(' · ');
}

/** The passage, unless it only repeats the title. */
export function hitSnippet({ title = '', snippet = '' }: Partial<AnyHit>): string {
  const words = snippet.replaceAll('…', '').trim();
  return words === '' || title.trim().startsWith(words) ? '' : snippet.trim();
}
