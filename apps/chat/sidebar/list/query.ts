import type { SessionPage, SessionQuery } from '../../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';

/** Gives null on failure. The sidebar loads unasked, so it keeps what it has and raises no alarm. */
export type QuerySessions = (query: SessionQuery) => Promise<SessionPage | null>;

export function sessionQuerier({ request }: Shell): QuerySessions {
  return (query) => request('session_query', query).catch(() => null);
}
