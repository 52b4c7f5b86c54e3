import type { CompactOutcome } from '../../agent/context/compaction.ts';
import type { SessionPaths } from '../../agent/sessions/files.ts';
import type { Session } from '../../agent/sessions/session.ts';
import type { SessionFileMeta, SessionListItem } from '../../common/session-summary.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';

interface CurrentSession {
  id: string;
  session: Session;
  model: string;
  busy: boolean;
  contextPct: number;
  readonly meta: SessionFileMeta | null;
}

/** What the harness lets the `session`, `plan` and `reflect` tools see and do. */
export interface SessionApi {
  getPaths(): SessionPaths;
  getCurrent(): CurrentSession;
  /** The most recently active first. */
  listSummaries(limit?: number): SessionListItem[];
  compactNow(): Promise<CompactOutcome>;
  onTitleChanged?: (change: { id: string; title: string; displayTitle: string }) => void;
  onCompacted?: (session: { id: string }) => void;
  /** What the host knows of a session that it has open. */
  enrichListItem?: (summary: SessionListItem) => { status?: string; busy?: boolean };
  /** Task names by id. */
  getTaskNames?: () => Record<string, string>;
}

export interface SessionToolHost {
  getI18n(): I18n;
  getApi(): SessionApi;
}
