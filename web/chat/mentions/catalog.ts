import { type MentionCandidate, type MentionItem, normalizeMention } from '../../../src/common/mention.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { MENTION_KINDS } from './ranking.ts';

const TTL_MS = 30_000;

type Candidates = readonly MentionCandidate[] | null | undefined;
/** One that fails, or gives nothing, is asked again the next time. */
type Loader = (query: string) => Candidates | Promise<Candidates>;

export interface MentionLoaders {
  skills?: Loader;
  mcp?: Loader;
  files?: Loader;
}

export interface MentionCatalog {
  /** Every candidate of the wanted kinds; filtering by the query is the menu's work. */
  (query?: string, kinds?: readonly string[] | null): Promise<MentionItem[]>;
  /** Forgets the list of one kind, or all of them. */
  invalidate(kind?: string): void;
}

/** A search over cached lists, since the menu asks again at every keystroke. */
export function createMentionCatalog({ skills, mcp, files }: MentionLoaders = {}): MentionCatalog {
  const sources = [
    { kind: 'skill', load: skills },
    { kind: 'mcp', load: mcp },
    { kind: 'file', load: files },
  ];
  const cache = new Map<string, { list: readonly MentionCandidate[]; time: number }>();

  async function listOf({ kind, load }: (typeof sources)[number], query: string) {
    const cached = cache.get(kind);
    if (cached && Date.now() - cached.time <= TTL_MS) return cached.list;
    try {
      const list = await load?.(query);
      if (list) cache.set(kind, { list, time: Date.now() });
      return list ?? [];
    } catch {
      // The menu goes on with the other kinds.
      return [];
    }
  }

  async function searchMentions(query = '', kinds?: readonly string[] | null): Promise<MentionItem[]> {
    const wanted = sources.filter(({ kind }) => (kinds?.length ? kinds : MENTION_KINDS).includes(kind));
    const lists = await Promise.all(wanted.map((source) => listOf(source, query)));
    return lists.flat().flatMap((candidate) => normalizeMention(candidate) ?? []);
  }

  searchMentions.invalidate = (kind?: string) => {
    if (kind) cache.delete(kind);
    else cache.clear();
  };
  return searchMentions;
}

/** The files of a `list_dir` result as mentions. */
export function flattenListDirEntries(
  entries: readonly { type?: string; path?: string; name?: string }[] | null | undefined,
): MentionItem[] {
  return (entries ?? []).flatMap(({ type, path = '', name }) => {
    const file = { kind: 'file', id: path || name, label: name || fileNameOf(path), hint: path };
    return (type !== 'dir' && normalizeMention(file)) || [];
  });
}
