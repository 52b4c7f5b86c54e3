/*
 * Mirrors what the agent's `memory` tool reports and sends changes back through it. `data` holds
 * the listing with the entries of the main files and the names of the secondary ones, while
 * `fileCache` holds the secondary files that were asked for. Changes go through `run`, which calls
 * the tool and then `refresh`. A refresh also happens at creation, on a memory change event and
 * when the socket opens, until the surrounding Vue scope ends.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { looksTagged, TAGGED } from '../../../src/common/memory-entries.ts';
import type { MemoryHit, MemoryListing, MemoryTarget } from '../../../src/common/memory.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';
import { addressOf, isAppMemoryFile, targetOf } from './files.ts';

/** The share of a limit from which organizing is suggested. */
const NEAR = 0.75;

export interface FileText {
  content: string;
  /**
   * When this is false, `entries` is empty and the file can only be handled as a whole.
   */
  tagged: boolean;
  entries: string[];
}

export type Library = ReturnType<typeof createLibrary>;
type Listing = Partial<Record<MemoryTarget, MemoryListing>>;

/** The memory files. Everything is read and written by the agent's own tool, so what holds for it holds here. */
export function createLibrary({ os }: Shell, t: Text) {
  const data = shallowRef<Listing | null>(null);
  const fileCache = reactive(new Map<string, FileText>());
  const loading = ref(false);
  const error = ref('');
  // The number of the load begun last. A load that finds a higher number here has been overtaken.
  let latest = 0;

  /** The app tells of failures itself, so they don't mark its window. */
  async function call<Data>(args: Record<string, unknown>): Promise<Data> {
    return (await os.invoke<Data>('memory', args, { reportError: false })).data as Data;
  }

  // Both main listings can name the same secondary files, so the set keeps each name once.
  const secondary = computed(() => {
    const names = new Set([...(data.value?.memory?.secondary ?? []), ...(data.value?.user?.secondary ?? [])]);
    return [...names].toSorted((a, b) => a.localeCompare(b));
  });

  // Gives the cached text unless `force` is set. When the read throws, the cache keeps what it
  // had.
  async function ensureFile(file: string, force = false): Promise<FileText> {
    const known = fileCache.get(file);
    if (known && !force) return known;
    const { content = '' } = await call<{ content?: string }>({ action: 'read', file });
    const tagged = looksTagged(content);
    const text = { content, tagged, entries: tagged ? TAGGED.parse(content) : [] };
    fileCache.set(file, text);
    return text;
  }

  /** Of several loads at once, the one that was begun last counts. */
  async function refresh(): Promise<void> {
    const current = ++latest;
    loading.value = true;
    try {
      const listing = await call<Listing>({ action: 'list' });
      if (current !== latest) return;
      data.value = listing;
      // `secondary` is computed from `data`, so this has to come after the assignment above. Texts
      // of files that are no longer listed are then dropped.
      const known = new Set(secondary.value);
      for (const file of fileCache.keys()) if (!known.has(file)) fileCache.delete(file);
      // Only files already in the cache are read again; the others wait until someone asks for
      // them. If one read fails, the new listing stays and `error` tells of the failure.
      await Promise.all([...fileCache.keys()].map((file) => ensureFile(file, true)));
      error.value = '';
    } catch (reason) {
      if (current === latest) error.value = errorMessage(reason);
    } finally {
      if (current === latest) loading.value = false;
    }
  }

  /** One change, after which everything is read again. */
  async function run(args: Record<string, unknown>): Promise<void> {
    // If the tool fails, this throws and nothing is read again. `refresh` catches its own
    // failures, so a failed reload doesn't make a finished change look failed.
    await call(args);
    await refresh();
  }

  function entriesOf(file: string): readonly string[] {
    const target = targetOf(file);
    // A secondary file that hasn't been read gives an empty list, not an error.
    return (target ? data.value?.[target]?.entries : fileCache.get(file)?.entries) ?? [];
  }

  /** The entry's number as the file stands now; the agent may have renumbered it. Throws when the entry is gone. */
  async function locate(file: string, entry: string, index: number): Promise<number> {
    const target = targetOf(file);
    // The entries are fetched anew instead of taken from `data` or the cache, which may be behind
    // the file.
    const entries = target
      ? ((await call<Listing>({ action: 'list', target }))[target]?.entries ?? [])
      : (await ensureFile(file, true)).entries;
    // The number goes before the text, so of two equal entries the chosen one is meant. If entry 4
    // moved up by one, `entries[3]` differs, `indexOf` gives 2 and the result is 3.
    if (entries[index - 1] === entry) return index;
    const at = entries.indexOf(entry);
    if (at < 0) {
      // Reading again before throwing lets the list drop the vanished entry by the time the user
      // sees the message.
      await refresh();
      throw new Error(t('entryGone'));
    }
    return at + 1;
  }

  const stops = [os.bus.on('ev:memory_changed', () => void refresh()), os.bus.on('ws:open', () => void refresh())];
  onScopeDispose(() => {
    for (const stop of stops) stop();
  });
  void refresh();

  return {
    data,
    fileCache,
    loading,
    error,
    refresh,
    ensureFile,
    run,
    entriesOf,
    layered: computed(() => secondary.value.filter((file) => !isAppMemoryFile(file))),
    apps: computed(() => secondary.value.filter(isAppMemoryFile)),
    // The main files count as present even before the first listing has arrived.
    has: (file: string) => targetOf(file) !== null || secondary.value.includes(file),
    entryCount: computed(() => (data.value?.memory?.entries.length ?? 0) + (data.value?.user?.entries.length ?? 0)),
    nearHint: computed(() =>
      Object.values(data.value ?? {}).some(({ used, limit }) => limit > 0 && used / limit >= NEAR),
    ),

    search: async (query: string) => (await call<{ hits?: MemoryHit[] }>({ action: 'search', query })).hits ?? [],

    async replaceEntry(file: string, entry: string, index: number, content: string): Promise<void> {
      // `locate` finishes before the change is sent. If the entry is gone it throws, and the tool
      // is not asked to replace anything.
      await run({ action: 'replace', ...addressOf(file), index: await locate(file, entry, index), content });
    },
    async removeEntry(file: string, entry: string, index: number): Promise<void> {
      await run({ action: 'remove', ...addressOf(file), index: await locate(file, entry, index) });
    },
    addEntry: (file: string, content: string) => run({ action: 'add', ...addressOf(file), content }),
    // The name is sent as it is, without `addressOf`, as a write concerns a whole file and not an
    // entry.
    writeFile: (file: string, content: string) => run({ action: 'write', file, content }),
  };
}
