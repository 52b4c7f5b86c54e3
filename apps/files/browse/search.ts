// The search for names below a folder. Matches are on show as they come.

import { onScopeDispose, ref, shallowRef, watch } from 'vue';
import { isWithin, withinAny } from '../../../src/common/browser-path.ts';
import { isAbortError } from '../../../src/common/errors.ts';
import type { FileSearchLine, FileSearchMatch } from '../../../src/common/file-api.ts';
import { parseJson } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { responseError } from '../../../web/widgets/failed-response.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { Row } from '../list/kinds.ts';

const SEARCH_PAGE_LIMIT = 500;
const SEARCH_DEBOUNCE_MS = 250;
/** Showing matches may take this part of the time that a search takes. */
const SHOWING_SHARE = 0.2;
const FIRST_SHOWN_MS = 50;

/** What the history keeps of a search. */
export interface SearchSnapshot {
  filterQuery: string;
  filterOpen: boolean;
  searchResults: readonly Row[];
  searchTruncated: boolean;
}

export function createSearch({ os, notifyFailure }: Pick<Shell, 'os' | 'notifyFailure'>, folder: () => string) {
  const filterOpen = ref(false);
  const filterQuery = ref('');
  const searching = ref(false);
  const searchTruncated = ref(false);
  /** Replaced whenever there is more to show, and never changed in place. */
  const searchResults = shallowRef<readonly Row[]>([]);
  let searchAbort: AbortController | undefined;
  /** The text that the results belong to: setting it together with the field starts no search. */
  let settled = '';
  const quiet = createTimer(SEARCH_DEBOUNCE_MS);

  const query = () => filterQuery.value.trim();

  function stopSearch(): void {
    quiet.cancel();
    searchAbort?.abort();
    searchAbort = undefined;
    searching.value = false;
  }

  function put({ filterQuery: text, filterOpen: open, searchResults: results, searchTruncated: more }: SearchSnapshot) {
    stopSearch();
    settled = text.trim();
    filterQuery.value = text;
    filterOpen.value = open;
    searchResults.value = results;
    searchTruncated.value = more;
  }

  const clear = () => put({ filterQuery: '', filterOpen: false, searchResults: [], searchTruncated: false });

  async function startSearch({ append = false, limit = SEARCH_PAGE_LIMIT } = {}): Promise<void> {
    stopSearch();
    const running = (searchAbort = new AbortController());
    const root = folder();
    if (!append) searchResults.value = [];
    searching.value = true;
    searchTruncated.value = false;
    const skip = searchResults.value.length;
    const found: Row[] = [];
    let pause = FIRST_SHOWN_MS;
    let nextShow: ReturnType<typeof setTimeout> | undefined;

    function show(): void {
      clearTimeout(nextShow);
      nextShow = undefined;
      if (found.length === 0 || searchAbort !== running) return;
      const began = performance.now();
      searchResults.value = searchResults.value.concat(found.splice(0));
      // The list is drawn with the next frame, and its cost shows in how late the task after that begins.
      requestAnimationFrame(() => setTimeout(() => (pause = (performance.now() - began) / SHOWING_SHARE)));
    }

    try {
      const search = new URLSearchParams({ op: 'search', q: query(), limit: String(limit), skip: String(skip) });
      const response = await fetch(`${os.fileUrl(root)}&${search}`, { signal: running.signal });
      if (!response.ok) throw await responseError(response, response.statusText);
      for await (const line of linesOf(response)) {
        if (line.type === 'match') {
          found.push(rowOf(line.entry, root));
          nextShow ??= setTimeout(show, pause);
        } else if (line.type === 'done') searchTruncated.value = line.truncated;
        else if (line.type === 'error') throw new Error(line.message || 'search failed');
      }
    } catch (error) {
      if (!isAbortError(error) && searchAbort === running) notifyFailure(error);
    }
    show();
    if (searchAbort !== running) return;
    searchAbort = undefined;
    searching.value = false;
  }

  watch(
    filterQuery,
    () => {
      if (query() === settled) return;
      settled = query();
      stopSearch();
      searchResults.value = [];
      searchTruncated.value = false;
      if (settled) quiet.restart(() => void startSearch());
    },
    { flush: 'sync' },
  );
  onScopeDispose(stopSearch);

  return {
    filterOpen,
    filterQuery,
    searching,
    searchResults,
    searchTruncated,
    /** The list shows matches in place of the folder. */
    isOn: () => query() !== '',
    stopSearch,
    clear,
    restore: put,
    capture: (): SearchSnapshot => ({
      filterQuery: filterQuery.value,
      filterOpen: filterOpen.value,
      searchResults: searchResults.value,
      searchTruncated: searchTruncated.value,
    }),
    continueSearch: () => startSearch({ append: true }),
    searchAllRemaining: () => startSearch({ append: true, limit: 0 }),
    /** Leaves out what is no longer where it was found. */
    forget(paths: readonly string[]): void {
      const isGone = withinAny(paths);
      const kept = searchResults.value.filter((row) => !isGone(row.path));
      if (kept.length < searchResults.value.length) searchResults.value = kept;
    },
  };
}

/** A match is named by its way from the folder that was searched. */
function rowOf(entry: FileSearchMatch, root: string): Row {
  const { path } = entry;
  const below = root !== '.' && isWithin(path, root) ? path.slice(root.length).replace(/^\//, '') : path;
  return { ...entry, label: below || entry.name };
}

async function* linesOf({ body }: Response): AsyncGenerator<FileSearchLine> {
  if (!body) throw new Error('no stream');
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  let rest = '';
  for (let read = await reader.read(); !read.done; read = await reader.read()) {
    const lines = read.value.split('\n');
    lines[0] = rest + lines[0];
    rest = lines.pop() ?? '';
    for (const line of lines) yield* parsed(line);
  }
  yield* parsed(rest);
}

function* parsed(line: string): Generator<FileSearchLine> {
  const value = parseJson(line) as FileSearchLine | undefined | null;
  if (value?.type) yield value;
}
