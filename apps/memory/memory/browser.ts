/*
 * Holds the listed memory files and entries, the filter typed by the user, the server's search
 * hits and the current selection. `tree` is computed from the library, the filter and the unfolded
 * files, and `flatNav` flattens it for the arrow keys. Clicks, arrow keys and search hits all go
 * through `choose`, which asks before leaving, reads the files it needs and only then sets the
 * selection. When the library reads its data again, a watcher moves the selection to where its
 * entry now stands, or to a fallback.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue';
import type { MemoryHit } from '../../../src/common/memory.ts';
import type { Text } from '../texts/texts.ts';
import { isAppMemoryFile, MAIN_FILES, previewLine, tagLabel, targetOf } from './files.ts';
import type { Library } from './library.ts';

/**
 * The tree lists the groups in this order. The first two ids are also keys of `MAIN_FILES`, and
 * the last two name file lists of the library.
 */
export const GROUPS = ['user', 'memory', 'layered', 'apps'] as const;
export type GroupId = (typeof GROUPS)[number];

export interface EntryChoice {
  kind: 'entry';
  file: string;
  /** The entry's number in its file, from 1. */
  index: number;
  /**
   * The full text is kept beside the number, so that the entry can be found again when its number
   * has changed.
   */
  entry: string;
}

/** What the detail area shows. */
export type Selection = EntryChoice | { kind: 'file'; file: string } | { kind: 'group'; id: GroupId };

export interface FileItem {
  file: string;
  /** Its tagged entries, while they are unfolded. */
  entries: EntryChoice[];
}

export interface Group {
  id: GroupId;
  /** Everything in it, also what a search hides. */
  count: number;
  /**
   * Filled for `user` and `memory` only. The other two groups fill `files` instead.
   */
  entries: EntryChoice[];
  files: FileItem[];
}

const SEARCH_MS = 280;

export type Browser = ReturnType<typeof createBrowser>;

/**
 * Selections are often rebuilt as new objects, so they are compared by this key and not by
 * identity. The second entry of USER.md gives `e:USER.md:2`.
 */
export function selKey(selection: Selection | null): string {
  if (!selection) return '';
  if (selection.kind === 'group') return `g:${selection.id}`;
  return selection.kind === 'file' ? `f:${selection.file}` : `e:${selection.file}:${selection.index}`;
}

interface BrowserOptions {
  /** Asks before a text that is being edited would be lost. */
  mayLeave(): Promise<boolean>;
  /**
   * Called only after `choose` has succeeded, not when the watcher corrects the selection.
   */
  onChosen(selection: Selection): void;
  onFailure(error: unknown): void;
}

/** What is listed, looked for and chosen. */
export function createBrowser(library: Library, t: Text, { mayLeave, onChosen, onFailure }: BrowserOptions) {
  const selected = shallowRef<Selection | null>(null);
  const expanded = reactive<Record<GroupId, boolean>>({ user: true, memory: true, layered: true, apps: true });
  const fileOpen = reactive(new Set<string>());
  const q = ref('');
  const searchHits = shallowRef<MemoryHit[]>([]);
  const hitFocus = ref(-1);
  let timer: ReturnType<typeof setTimeout> | undefined;

  const passes = (text: string) => text.toLowerCase().includes(q.value.trim().toLowerCase());
  // Entries are numbered before they are filtered. If only the third one matches, its index stays
  // 3, which is the number the library knows it by.
  const entriesIn = (file: string): EntryChoice[] =>
    library
      .entriesOf(file)
      .map((entry, at): EntryChoice => ({ kind: 'entry', file, index: at + 1, entry }))
      .filter(({ entry }) => passes(entry));

  function groupOf(id: GroupId): Group {
    if (id === 'user' || id === 'memory') {
      const file = MAIN_FILES[id];
      return { id, count: library.entriesOf(file).length, entries: entriesIn(file), files: [] };
    }
    const files = library[id].value;
    // A file stays when its name or one of its entries matches. Entries come from the library's
    // cache, so a file that has not been read yet can match by its name only.
    const shown = files.filter((file) => passes(file) || entriesIn(file).length > 0);
    return {
      id,
      count: files.length,
      entries: [],
      files: shown.map((file) => ({ file, entries: fileOpen.has(file) ? entriesIn(file) : [] })),
    };
  }

  // Empty groups vanish only while a filter is typed. Otherwise they stay, so that they can still
  // be selected.
  const tree = computed(() =>
    GROUPS.map(groupOf).filter(({ entries, files }) => !q.value.trim() || entries.length + files.length > 0),
  );
  /** What the arrow keys go through. */
  const flatNav = computed(() =>
    tree.value
      .filter(({ id }) => expanded[id])
      .flatMap(({ entries, files }): Selection[] => [
        ...entries,
        ...files.flatMap((item): Selection[] => [{ kind: 'file', file: item.file }, ...item.entries]),
      ]),
  );

  /** A selected entry follows its text, as the agent renumbers entries. */
  function followed(selection: Selection): Selection | null {
    if (selection.kind === 'group') return selection;
    if (!library.has(selection.file)) return null;
    if (selection.kind === 'file') return selection;
    const entries = library.entriesOf(selection.file);
    const { file, index, entry } = selection;
    // The number is tried first, so one of two equal entries stays the selected one. If entry 3
    // moves up because the first was removed, `entries[2]` differs, `indexOf` gives 1 and the new
    // index is 2.
    if (entries[index - 1] === entry) return selection;
    const at = entries.indexOf(entry);
    if (at >= 0) return { ...selection, index: at + 1 };
    // When the text is gone, a secondary file is selected as a whole. For a main file null makes
    // the watcher fall back to the `user` group.
    return targetOf(file) ? null : { kind: 'file', file };
  }

  // Spreading the cached values makes the watcher depend on each of them, so it also runs when a
  // single file is read, replaced or dropped while the listing stays the same.
  watch([library.data, () => [...library.fileCache.values()]], () => {
    if (!library.data.value) return;
    const next = selected.value && followed(selected.value);
    if (next) selected.value = next;
    else {
      expanded.user = true;
      selected.value = { kind: 'group', id: 'user' };
    }
  });

  /** Chooses once what is needed has been read. A failure leaves everything as it was. */
  async function choose(selection: Selection): Promise<boolean> {
    if (!(await mayLeave())) return false;
    try {
      if (selection.kind === 'group') {
        const files = selection.id === 'layered' || selection.id === 'apps' ? library[selection.id].value : [];
        // One unreadable file must not keep the whole group from being shown, so failures are
        // passed over here. A single file that can't be read ends in the catch below instead.
        await Promise.allSettled(files.map((file) => library.ensureFile(file)));
      } else if (!targetOf(selection.file)) {
        await library.ensureFile(selection.file);
      }
    } catch (error) {
      onFailure(error);
      return false;
    }
    selected.value = selection;
    onChosen(selection);
    return true;
  }

  async function runServerSearch(): Promise<void> {
    const query = q.value.trim();
    const hits = query ? await library.search(query).catch(() => []) : [];
    // The filter may have changed while the server was answering. An answer to an older query is
    // dropped, so it can't replace newer hits or fill a cleared search.
    if (query !== q.value.trim()) return;
    searchHits.value = hits;
    hitFocus.value = -1;
  }

  async function jumpHit(hit: MemoryHit, at: number): Promise<void> {
    hitFocus.value = at;
    // A hit without a file belongs to the main file of its target.
    const { file = hit.target === 'user' ? MAIN_FILES.user : MAIN_FILES.memory, index, entry } = hit;
    const target = targetOf(file);
    // The group and the file are unfolded before choosing, so that the chosen row is in the tree
    // and the arrow keys can go on from it.
    expanded[target ?? (isAppMemoryFile(file) ? 'apps' : 'layered')] = true;
    if (!target) fileOpen.add(file);
    await choose(index ? { kind: 'entry', file, index, entry } : { kind: 'file', file });
  }

  return {
    selected,
    expanded,
    fileOpen,
    q,
    searchHits,
    hitFocus,
    tree,
    choose,
    jumpHit,
    isActive: (selection: Selection) => selKey(selection) === selKey(selected.value),
    groupLabel: (id: GroupId) =>
      t(({ user: 'secUser', memory: 'secMemory', layered: 'secLayered', apps: 'secApps' } as const)[id]),

    async selectGroup(id: GroupId): Promise<void> {
      if (await choose({ kind: 'group', id })) expanded[id] = true;
    },

    /** A first click on a file unfolds its entries, and a second folds them. */
    async selectFile(file: string): Promise<void> {
      if (!(await choose({ kind: 'file', file }))) return;
      // `choose` has put the file in the cache by now, so `tagged` is known. A file without tags
      // has no entries to fold and simply stays open.
      if (library.fileCache.get(file)?.tagged && fileOpen.has(file)) fileOpen.delete(file);
      else fileOpen.add(file);
    },

    async moveSel(step: 1 | -1): Promise<void> {
      const order = flatNav.value;
      const at = order.findIndex((item) => selKey(item) === selKey(selected.value));
      // A selection that isn't among the rows, such as a group, leads to the first row. Otherwise
      // the step stops at the ends: with 5 rows, a step down from position 4 gives min(4, 5) = 4.
      // Without rows `next` is undefined and nothing happens.
      const next = order[at < 0 ? 0 : Math.min(order.length - 1, Math.max(0, at + step))];
      if (!next || !(await choose(next))) return;
      if (next.kind === 'file') fileOpen.add(next.file);
    },

    scheduleSearch(): void {
      // Each call starts the wait anew, so the server is asked once the calls have paused for
      // `SEARCH_MS`.
      clearTimeout(timer);
      timer = setTimeout(() => void runServerSearch(), SEARCH_MS);
    },
    async moveHit(step: 1 | -1): Promise<void> {
      const hits = searchHits.value;
      if (hits.length === 0) return;
      // With no hit in focus, a step back begins behind the last one: of 4 hits, 4 - 1 gives
      // position 3. A step forward goes from -1 to 0.
      const from = hitFocus.value < 0 && step < 0 ? hits.length : hitFocus.value;
      const at = Math.min(hits.length - 1, Math.max(0, from + step));
      await jumpHit(hits[at]!, at);
    },
    clearSearch(): void {
      clearTimeout(timer);
      q.value = '';
      searchHits.value = [];
      hitFocus.value = -1;
    },

    /** Markdown of what is chosen. */
    detailText(): string {
      const selection = selected.value;
      if (!selection) return '';
      if (selection.kind === 'entry') return selection.entry;
      if (selection.kind === 'file') return library.fileCache.get(selection.file)?.content ?? '';
      // `groupOf` applies the filter here too, so the text shows the same entries and files as the
      // tree. The overview of each file still names all its entries.
      const group = groupOf(selection.id);
      return [
        ...group.entries.map(({ index, entry }) => `### #${index}\n\n${entry}`),
        ...group.files.map(({ file }) => `### ${file}\n\n${overviewOf(file)}`),
      ].join('\n\n');
    },
  };

  // A tagged file becomes a numbered list of its labels, any other file its whole text. A file
  // that is blank or not in the cache gets the `fileEmpty` text.
  function overviewOf(file: string): string {
    const text = library.fileCache.get(file);
    const lines = text?.entries.map((entry, at) => `${at + 1}. ${previewLine(tagLabel(entry))}`).join('\n');
    return (text?.tagged ? lines : text?.content.trim()) || t('fileEmpty');
  }
}
