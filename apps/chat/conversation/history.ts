import { shallowRef } from 'vue';
import type { HistoryWindow, SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Scrolling } from '../log/scrolling.ts';
import { SESSION_RPC_MS, type Session } from '../window/session.ts';
import { headTrimCount } from './head-trim.ts';

const PAGE_ROWS = 200;

/** Where the loaded rows begin in the session's whole history. */
interface Position {
  hasMore: boolean;
  /** The id of the first loaded row. */
  historyHeadId: string;
  /** The index of the first loaded row on the server; unknown once the head has been cut. */
  beforeCursor: number | null;
}

const NOTHING_OLDER: Position = { hasMore: false, historyHeadId: '', beforeCursor: null };

export type History = ReturnType<typeof createHistory>;

/** The window onto a long session: older rows come in on demand, and the oldest go while new ones stream in. */
export function createHistory({ request }: Pick<Shell, 'request'>, session: Session, scrolling: Scrolling) {
  const { state, items, reducer } = session;
  let position = NOTHING_OLDER;
  const historyLoadPromise = shallowRef<Promise<void> | null>(null);

  function startOver(at: Position): void {
    position = at;
    historyLoadPromise.value = null;
  }
  session.onLeave(() => startOver(NOTHING_OLDER));

  function noteHistoryPage({ history, historyHasMore, historyBeforeCursor }: HistoryWindow): void {
    startOver({
      hasMore: !!historyHasMore,
      historyHeadId: history[0]?.id ?? '',
      beforeCursor: historyBeforeCursor ?? null,
    });
  }

  function applyHistory(snapshot: HistoryWindow & Pick<SessionSnapshot, 'partial'>): void {
    noteHistoryPage(snapshot);
    reducer.applyHistory(snapshot.history, snapshot.partial);
    scrolling.scroll(true);
  }

  async function prepend(range: { limit: number } | { until: string }): Promise<void> {
    const from = position;
    const anchor = from.beforeCursor === null ? { before: from.historyHeadId } : { beforeCursor: from.beforeCursor };
    const wanted = { sid: state.sid, ...anchor, ...range };
    // After a failure the list stays as it is, and the next scroll to the top tries again.
    const page = await request('session_history', wanted, { timeoutMs: SESSION_RPC_MS }).catch(() => null);
    // A page belongs to the list that asked for it, not to one that a switch or a compaction has put in its place.
    if (!page || position !== from) return;
    position = {
      hasMore: page.hasOlder,
      historyHeadId: page.history[0]?.id || from.historyHeadId,
      beforeCursor: page.beforeCursor,
    };
    await scrolling.keepPlace(() => reducer.prependHistory(page.history));
  }

  function load(range: Parameters<typeof prepend>[0]): Promise<void> {
    const started = prepend(range).finally(() => {
      if (historyLoadPromise.value === started) historyLoadPromise.value = null;
    });
    return (historyLoadPromise.value = started);
  }

  async function loadOlderHistory(): Promise<void> {
    const anchored = position.beforeCursor !== null || position.historyHeadId;
    if (position.hasMore && anchored) await (historyLoadPromise.value ?? load({ limit: PAGE_ROWS }));
  }

  /** Loads, in one request, everything from that question on. */
  async function ensureUserInLog(id: string): Promise<void> {
    while (historyLoadPromise.value) await historyLoadPromise.value;
    if (state.sid && !items.some((item) => item.kind === 'user' && item.id === id)) await load({ until: id });
  }

  function trimHead(): void {
    const cut = historyLoadPromise.value || !scrolling.atBottom() ? 0 : headTrimCount(items);
    if (cut === 0) return;
    items.splice(0, cut);
    const [head] = items;
    position = { hasMore: true, historyHeadId: head && 'id' in head ? head.id : '', beforeCursor: null };
    // The shorter log pulls the scroll position up, which must not pass for the user scrolling away.
    scrolling.scroll(true);
  }

  return {
    loading: () => historyLoadPromise.value !== null,
    applyHistory,
    loadOlderHistory,
    ensureUserInLog,
    trimHead,
  };
}
