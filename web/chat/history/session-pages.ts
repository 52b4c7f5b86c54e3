import { reactive } from 'vue';
import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import { request } from '../../core/socket/client.ts';

const PAGE = 20;

/** An app's sessions, newest first, fetched a page at a time. */
export function createSessionPages(appId: () => string) {
  const pages = reactive({ rows: [] as SessionListRow[], ready: false, loading: false, failed: false, hasMore: true });
  let offset = 0;

  async function loadNext(): Promise<void> {
    if (pages.loading || !pages.hasMore) return;
    Object.assign(pages, { loading: true, failed: false });
    try {
      const query = { appIds: appId() ? [appId()] : [], offset, limit: PAGE };
      const { items, hasMore } = await request('session_query', query);
      pages.rows.push(...items.filter((item) => !pages.rows.some(({ id }) => id === item.id)));
      pages.hasMore = hasMore;
      offset += items.length;
    } catch {
      // The rows that are shown stay, and the list offers another try.
      pages.failed = true;
    } finally {
      Object.assign(pages, { loading: false, ready: true });
    }
  }

  /** The server's list has moved up by one, and the next page must not skip a session. */
  function remove(sid: string): void {
    const index = pages.rows.findIndex(({ id }) => id === sid);
    if (index < 0) return;
    pages.rows.splice(index, 1);
    offset = Math.max(0, offset - 1);
  }

  return { pages, loadNext, remove };
}
