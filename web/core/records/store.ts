import type { AppListEntry } from '../../../src/common/app-list.ts';
import type { Language } from '../../../src/common/language.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import type { AccountState, ServerState, SetupState } from '../../../src/common/protocol/payloads/state.ts';
import type { ClockFormat } from '../clock-formats.ts';
import type { OsStyle } from '../platform.ts';
import type {
  AppProperties,
  DesktopFolder,
  FeedbackDraft,
  FileShortcut,
  IconPositionMap,
  Transfer,
  VoiceState,
} from './desktop.ts';
import type { DialogRecord } from './dialog.ts';
import type { ContextMenu, Indicator } from './menu.ts';
import type { InboxEntry, NoticeCategory, NotifPrefs, Toast } from './notice.ts';
import type { WindowRecord } from './window.ts';

/** Times are milliseconds since the epoch, and 0 while they do not apply. */
interface ConnectionState {
  connected: boolean;
  /** The server refused the token: reconnecting has stopped until the user gives another. */
  authFailed: boolean;
  connSince: number;
  connLostAt: number;
  connRetryAt: number;
}

type SessionStatus = Pick<EventFrame<'session_state'>, 'busy' | 'model' | 'usage' | 'contextPct'>;

/** What the server last reported. */
interface ServerMirror {
  needsSetup: boolean;
  setup: SetupState | null;
  /** The outcome of a browser login, until the set-up overlay has taken it. */
  setupBrowserResult: EventFrame<'llm_setup_browser_result'> | null;
  language: Language;
  languageConfigured: string;
  version: string;
  approval: string;
  workspaceRoot: string;
  defaultModel: string;
  models: string[];
  modelWindows: Record<string, number>;
  modelDetails: ServerState['modelDetails'];
  modelReasoning: ServerState['modelReasoning'];
  thinkingEffort: Record<string, string>;
  apps: AppListEntry[];
  /** Only the newest page. Older sessions, and searches, go through the session query. */
  sessions: SessionListRow[];
  sessionsTotal: number;
  sessionsHasMore: boolean;
  sessionStates: Record<string, SessionStatus>;
  appearance: ServerState['appearance'];
  /** The upload limits are null until the first state has arrived. */
  maxUploadMb: number | null;
  uploadChunkMb: number | null;
  silentUploadMaxBytes: number | null;
  autoReloadApps: boolean;
  restoreWindows: boolean;
  previewTrustHtml: boolean;
  plantumlServer: string;
  /** The open-source notice documents that the server has. */
  notices: string[];
  /** Whether the server is on another machine; "auto" goes by the page's host name. */
  remote: boolean | 'auto';
  account: AccountState;
  showAccountBilling: boolean;
  market: ServerState['market'];
  asr: ServerState['asr'];
}

interface WindowState {
  windows: WindowRecord[];
  /** The stacking number of the front window. */
  zTop: number;
  /** The window that gets the shortcuts and the menu bar. It need not be the front one. */
  keyFocusId: string | null;
  /** Windows animate their position and size while this is true. */
  tiling: boolean;
  /** The window style being drawn. */
  osStyle: OsStyle;
  indicators: Indicator[];
  indicatorMenu: { winId: string; x: number; y: number } | null;
}

interface NoticeState {
  /** Oldest first. */
  toasts: Toast[];
  /** Newest first. */
  notifications: InboxEntry[];
  notifUnread: number;
  notifOpen: boolean;
  notifFilter: NoticeCategory | 'all';
  notifPrefs: NotifPrefs;
}

interface DesktopState {
  desktopPrefsLoaded: boolean;
  iconPos: IconPositionMap;
  /** Null until it has been derived from the wide layout. */
  narrowIconPos: IconPositionMap | null;
  legacyIconOrder: string[];
  dockPins: string[];
  dockAutoHide: boolean;
  dockPos: 'top' | 'bottom';
  folders: DesktopFolder[];
  folderOpen: string | null;
  fileShortcuts: FileShortcut[];
  /** The apps that have been opened at least once; null until that is known. */
  seenApps: string[] | null;
  clockPrefs: { visible: boolean; format: ClockFormat };
}

interface OverlayState {
  connPanelOpen: boolean;
  clockPanelOpen: boolean;
  spotlightOpen: boolean;
  ctxMenu: ContextMenu | null;
  appProps: AppProperties | null;
  transfers: Transfer[];
  /** The first is on screen; the others wait. */
  dialogs: DialogRecord[];
  feedback: FeedbackDraft;
  updateCheck: { running: boolean };
  voice: VoiceState | null;
  /** How the last dictation ended, or "open" while it runs. */
  voiceClose: '' | 'open' | 'commit' | 'drop';
}

export interface ShellStore
  extends ConnectionState, ServerMirror, WindowState, NoticeState, DesktopState, OverlayState {}
