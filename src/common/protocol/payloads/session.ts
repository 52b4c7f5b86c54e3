import type { FileNavEntry, UserNavEntry } from '../../history/outline.ts';
import type { HistoryRow } from '../../history/rows.ts';
import type { Interaction } from '../../interaction.ts';
import type { OpenPayload } from '../payload.ts';
import type { Awaiting, SessionState, TurnEndPayload } from './turn.ts';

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
  lock: { pid: number; hostname: string; workspaceRoot: string; startedAt: string } | null;
  /** The number of its sub-agents' sessions; in answers to a query only. */
  subCount?: number;
}

/** All that a client needs to show a session which it has just opened. */
export interface SessionSnapshot extends Omit<SessionState, 'awaiting'> {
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
  history: HistoryRow[];
  historyHasMore: boolean;
  historyBeforeCursor: number | null;
  userNav: UserNavEntry[];
  fileNav: FileNavEntry[];
  pendingInteractions?: Interaction[];
  /** The request id of the chat whose turn is running. */
  pendingChatReqId?: string;
  /** The end of the last chat that had a request id, for an asker who was offline when it came. */
  lastChatDone?: TurnEndPayload & { reqId: string; sid: string };
}

export interface SessionOps {
  /** `force` takes the session over from another process; `pendingChatReqId` names the chat being recovered. */
  session_open: { force?: boolean; pendingChatReqId?: string };
  session_new: OpenPayload;
  session_detach: OpenPayload;
  session_list: OpenPayload;
  session_query: OpenPayload;
  session_peek: OpenPayload;
  session_history: OpenPayload;
  session_export: OpenPayload;
  session_info: OpenPayload;
  session_compact: OpenPayload;
  session_delete: OpenPayload;
  session_autotitle: OpenPayload;
  session_set_title: OpenPayload;
  session_set_workspace: OpenPayload;
  session_set_access: OpenPayload;
  session_branch: OpenPayload;
  session_edit: OpenPayload;
}

export interface SessionEvents {
  session: SessionSnapshot;
  sessions: { items: SessionListRow[]; total: number; hasMore: boolean };
  session_page: OpenPayload;
  session_history: OpenPayload;
  session_export: OpenPayload;
  session_info: OpenPayload;
  session_deleted: OpenPayload;
  session_autotitled: OpenPayload;
  session_titled: OpenPayload;
  session_compacted: OpenPayload;
  session_workspace: OpenPayload;
  session_access: OpenPayload;
  session_rewound: OpenPayload;
}
