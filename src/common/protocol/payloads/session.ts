import type { BreakdownEntry } from '../../context-breakdown.ts';
import type { FileNavEntry, UserNavEntry } from '../../history/outline.ts';
import type { HistoryPage, HistoryRow } from '../../history/rows.ts';
import type { Interaction } from '../../interaction.ts';
import type { NoPayload } from '../payload.ts';
import type { Awaiting, ContextFigures, SessionState, TurnEndPayload } from './turn.ts';

/** Who holds a session. */
export interface LockSummary {
  pid: number;
  hostname: string;
  workspaceRoot: string;
  startedAt: string;
}

/** The latest rows of a session, where they stand in its whole history, and the outline of that history. */
export interface HistoryWindow {
  history: HistoryRow[];
  historyHasMore: boolean;
  historyBeforeCursor: number | null;
  userNav: UserNavEntry[];
  fileNav: FileNavEntry[];
}

/** A session in the shell's lists. */
export interface SessionListRow {
  id: string;
  model: string;
  channel: string;
  /** Of a sub-agent's session; otherwise empty. */
  parentSid: string;
  /** Of a scheduled task's session; otherwise empty. */
  taskId: string;
  taskName: string;
  title: string;
  appId: string;
  appTitle: string;
  displayTitle: string;
  messageCount: number;
  startTime: string;
  lastTime: string;
  lastUserMessage: string;
  workspace: string;
  status: string;
  busy: boolean;
  awaiting: Awaiting;
  /** Set while another process holds the session. */
  lock: LockSummary | null;
  /** The number of its sub-agents' sessions; in answers to a query only. */
  subCount?: number;
}

export interface PartialReply {
  content: string;
  thinking: string;
}

/** All that a client needs to show a session which it has just opened. */
export interface SessionSnapshot extends Omit<SessionState, 'awaiting'>, HistoryWindow {
  channel: string;
  /** A stored session was resumed, not a new one begun. */
  restored: boolean;
  workspace: string;
  workspaceOverride: string;
  workspaceDefault: string;
  access: 'default' | 'full';
  sandbox: string;
  recentWorkspaces: string[];
  /** The ids of the bound knowledge bases. */
  knowledge: string[];
  appId: string;
  appTitle: string;
  pendingInteractions?: Interaction[];
  /** What has been streamed of the answer that is being written. */
  partial?: PartialReply;
  /** The request id of the chat whose turn is running. */
  pendingChatReqId?: string;
  /** The end of the last chat that had a request id, for an asker who was offline when it came. */
  lastChatDone?: TurnEndPayload & { reqId: string; sid: string };
}

/** A look at a session that is not open in this server. */
export interface SessionPeek
  extends
    HistoryWindow,
    Pick<SessionSnapshot, 'sid' | 'model' | 'channel' | 'appId' | 'appTitle' | 'busy' | 'title' | 'displayTitle'> {
  readonly: true;
  lock: LockSummary | null;
}

export interface SessionQuery {
  /** Looked for in title, last question, id, workspace, model, task name and app title. */
  q?: string;
  /** A key with a colon names one channel, any other a category. */
  channels?: string[];
  excludeChannels?: string[];
  /** An empty list keeps nothing; the same holds for `appIds`. */
  ids?: string[];
  /** Unlike the other filters, it also lowers the counts. */
  excludeIds?: string[];
  taskId?: string;
  offset?: number;
  limit?: number;
  /** Leaves out the sessions of sub-agents. */
  roots?: boolean;
  /** Only the sub-agents of this session, oldest first. */
  parentSid?: string;
  excludeHasApp?: boolean;
  appIds?: string[];
}

export interface SessionPage {
  items: SessionListRow[];
  total: number;
  offset: number;
  hasMore: boolean;
  /** By category, and for messaging plugins also by channel. */
  channelCounts: Record<string, number>;
  appCounts: Record<string, { title: string; count: number; lastTime: string }>;
}

/** The context figures and the breakdown are known only while the session is open. */
export interface SessionInfo extends SessionTitle, Partial<ContextFigures> {
  startTime: string;
  lastTime: string;
  messageCount: number;
  turnCount: number;
  summary: string;
  hasSummary: boolean;
  compactionCount: number;
  breakdown: BreakdownEntry[] | null;
}

export interface SessionTitle {
  sid: string;
  title: string;
  displayTitle: string;
}

type OfSession<Fields = NoPayload> = { sid: string } & Fields;

export interface SessionOps {
  /** `force` takes the session over from another process; `pendingChatReqId` names the chat being recovered. */
  session_open: { force?: boolean; pendingChatReqId?: string };
  session_new: NoPayload;
  session_detach: OfSession;
  session_list: NoPayload;
  session_query: SessionQuery;
  session_peek: OfSession;
  session_history: OfSession<{ before?: string; until?: string; beforeCursor?: number | null; limit?: number }>;
  session_export: OfSession;
  session_info: OfSession;
  session_compact: OfSession;
  session_delete: OfSession;
  session_autotitle: OfSession;
  session_set_title: OfSession<{ title: string }>;
  /** An empty path returns to the default workspace. */
  session_set_workspace: OfSession<{ path: string }>;
  session_set_access: OfSession<{ access: SessionSnapshot['access'] }>;
  session_branch: OfSession<{ messageId: string }>;
  /** Without `prompt`, the question keeps the text that the model was given. */
  session_edit: OfSession<{ content: string; messageId?: string; prompt?: string }>;
}

export interface SessionEvents {
  /** The answer to `session_peek` has `readonly`, and is a `SessionPeek` when the session is not open. */
  session: SessionSnapshot & { readonly?: true };
  sessions: { items: SessionListRow[]; total: number; hasMore: boolean };
  session_page: SessionPage;
  session_history: OfSession<HistoryPage>;
  session_export: OfSession<{ markdown: string }>;
  session_info: SessionInfo;
  session_deleted: OfSession;
  session_autotitled: SessionTitle;
  session_titled: SessionTitle;
  /** Only the answer to the request has an `outcome`; unless that is "done", the context is as it was. */
  session_compacted: ContextFigures & HistoryWindow & { outcome?: { status: string; error?: string } };
  session_workspace: Pick<SessionSnapshot, 'workspace' | 'workspaceOverride'>;
  session_access: Pick<SessionSnapshot, 'access' | 'sandbox'>;
  /** The editor gets the whole snapshot, the other watchers the history alone. */
  session_rewound: HistoryWindow & Partial<SessionSnapshot>;
}
