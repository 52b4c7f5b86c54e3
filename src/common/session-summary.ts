/** One row of the session index. Times are ISO texts, empty when unknown. */
export interface SessionSummary {
  id: string;
  model: string;
  channel: string;
  /** The explicit title; empty when the session has none. */
  title: string;
  messageCount: number;
  startTime: string;
  /** Moves with messages, usage and compactions only, so merely opening a session does not make it recent. */
  lastTime: string;
  lastUserMessage: string;
  workspaceRoot: string;
  appId: string;
  appTitle: string;
}

/** Who drives a session: the content of `<id>.lock`. */
export interface SessionLock {
  pid: number;
  hostname: string;
  /** Tells apart the session objects of one process. */
  owner: string;
  workspaceRoot: string;
  startedAt: string;
  updatedAt: string;
}

export interface SessionListItem extends SessionSummary {
  file: string;
  locked: boolean;
  lock: SessionLock | null;
  mtime: number;
}

/** What one pass over a session file tells about it. */
export interface SessionFileMeta {
  sid: string;
  title: string;
  channel: string;
  startTime: string;
  lastTime: string;
  messageCount: number;
  turnCount: number;
  summary: string;
  compactionCount: number;
  hasSummary: boolean;
}

export interface RecentWorkspace {
  path: string;
  usedAt: string;
}
