/*
 * Keeps a filtered list of conversations in step with the server. Changes of the filters go
 * through a debounce into runQuery, which either replaces the list or appends the next page. A
 * counter shared by all queries makes late answers harmless. Events from the bus patch single rows
 * or start a new query, until the surrounding Vue scope ends and everything is unhooked.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue';
import { errorMessage } from '../../src/common/errors.ts';
import { isRecord } from '../../src/common/json.ts';
import type { SessionListRow } from '../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../web/app-kit/shell.ts';

const PAGE = 60;
const DEBOUNCE_MS = 220;

export interface TaskFilter {
  id: string;
  name: string;
}

/**
 * A record without an id, or with an empty one, counts as no filter.
 */
const taskFrom = (value: unknown): TaskFilter | null =>
  isRecord(value) && value.id ? { id: String(value.id), name: String(value.name ?? '') } : null;

/** The conversations that match what the user looks for, page by page. */
export function createSessionList({ os, win, request }: Shell) {
  const { q: text, task } = win.options;
  const q = ref(typeof text === 'string' ? text : '');
  const taskFilter = shallowRef(taskFrom(task));
  const channels = ref<string[]>([]);
  // Without a search or a task, the rows the shell already holds fill the first page until the
  // first answer arrives.
  const isPlain = !q.value && !taskFilter.value;

  const list = ref<SessionListRow[]>(isPlain ? os.state.sessions.slice(0, PAGE) : []);
  const total = ref(isPlain ? os.state.sessionsTotal || os.state.sessions.length : 0);
  const hasMore = ref(isPlain && os.state.sessionsHasMore);
  const loading = ref(false);
  const refreshing = ref(false);
  /** Why the latest query failed; empty when it did not. */
  const failure = ref('');
  const titling = reactive(new Set<string>());
  // The number of the newest query. An answer that carries an older one is dropped.
  let latest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function runQuery(reset = true): Promise<void> {
    // This query reads the filters as they are now, so a waiting one would only repeat it.
    clearTimeout(timer);
    const current = ++latest;
    loading.value = true;
    refreshing.value = reset;
    const query = {
      q: q.value.trim(),
      channels: [...channels.value],
      taskId: taskFilter.value?.id ?? '',
      offset: reset ? 0 : list.value.length,
      limit: PAGE,
    };
    // A failure becomes its message, so from here on a string means an error and an object means a
    // page.
    const page = await request('session_query', query).catch((error: unknown) => errorMessage(error));
    // Only the latest query counts, whichever answer comes last.
    if (current !== latest) return;
    loading.value = false;
    refreshing.value = false;
    failure.value = typeof page === 'string' ? page : '';
    // After a failure the rows already on show stay.
    if (typeof page === 'string') return;
    const known = new Set(list.value.map(({ id }) => id));
    // Rows can shift between two pages: when a new conversation comes in on top, the 60th row
    // moves to offset 60 and is sent again. Known ids are therefore left out.
    list.value = reset ? page.items : [...list.value, ...page.items.filter(({ id }) => !known.has(id))];
    total.value = page.total;
    hasMore.value = page.hasMore;
  }

  function schedule(): void {
    clearTimeout(timer);
    timer = setTimeout(() => void runQuery(), DEBOUNCE_MS);
  }

  function loadMore(): void {
    // A further page asked for during a running query would outdate that query and discard its
    // answer.
    if (!loading.value && hasMore.value) void runQuery(false);
  }

  function clearFilters(): void {
    q.value = '';
    channels.value = [];
    taskFilter.value = null;
    schedule();
  }

  function toggleChannel(id: string): void {
    channels.value = channels.value.includes(id)
      ? channels.value.filter((other) => other !== id)
      : [...channels.value, id];
    schedule();
  }

  const stops = [
    os.bus.on('ev:sessions', () => {
      // A reset shrinks the list to one page, so whoever has loaded more keeps their place.
      if (!loading.value && list.value.length <= PAGE) schedule();
    }),
    os.bus.on('ev:session_state', (event) => {
      if (!isRecord(event)) return;
      const item = list.value.find(({ id }) => id === event.sid);
      if (!item) return;
      item.busy = Boolean(event.busy);
      if (event.model) item.model = String(event.model);
    }),
    os.bus.on('ws:open', () => void runQuery()),
    os.bus.on('app:reopen', (event) => {
      if (!isRecord(event) || event.appId !== 'sessions' || !isRecord(event.options)) return;
      const { q: wanted, task: given } = event.options;
      const filter = taskFrom(given);
      // A task's history is shown whole, whatever was looked for before.
      if (filter) {
        taskFilter.value = filter;
        q.value = '';
        channels.value = [];
      }
      // Set after the clearing above, so a search given along with a task survives.
      if (typeof wanted === 'string') q.value = wanted;
      void runQuery();
    }),
  ];
  onScopeDispose(() => {
    clearTimeout(timer);
    // Outdates a query still under way, whose answer then changes nothing.
    latest++;
    for (const stop of stops) stop();
  });
  void runQuery();

  return {
    q,
    taskFilter,
    channels,
    list,
    total,
    hasMore,
    loading,
    refreshing,
    failure,
    titling,
    hasFilters: computed(() => q.value.trim() !== '' || channels.value.length > 0 || taskFilter.value !== null),
    runQuery,
    schedule,
    loadMore,
    clearFilters,
    toggleChannel,
    // Changes only the local list and sends no request. The next page's offset follows from the
    // shortened list.
    remove(id: string): void {
      list.value = list.value.filter((item) => item.id !== id);
      total.value = Math.max(0, total.value - 1);
    },
  };
}

export type SessionList = ReturnType<typeof createSessionList>;
