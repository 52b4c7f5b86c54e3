// What a host gives the chat view, and what it hears back.

import type { NoticeOptions } from '../../core/records/notice.ts';
import type { WindowOptions } from '../../core/records/window.ts';
import type { Cite, CiteMeta } from '../bubbles/citations.ts';
import type { BubbleServices } from '../bubbles/services.ts';
import type { ConfirmScope } from '../turn/cards.ts';
import type { AssistantItem, ChatItem, ClarifyItem, ConfirmItem, SubagentItem } from '../turn/items.ts';

export interface ChatViewServices extends BubbleServices {
  fileUrl(path: string): string;
  open(appId: string, options: WindowOptions): unknown;
  download(path: string, name: string): void;
  notify(title: string, body: string, options: NoticeOptions): unknown;
  lang(): string;
}

export interface FoldBarSpec {
  /** Comes back in `stepfold`. */
  key: string;
  steps: number;
  open?: boolean;
  /** A step failed. */
  fail?: boolean;
  /** The round has finished, and took `dur`. */
  done?: boolean;
  dur?: string;
}

/** Folds whole rounds of work into lines. Every map is keyed by item index; a run goes by its first entry. */
interface StepMask {
  /** The row is not drawn. */
  skip?: Record<number, boolean>;
  /** The reply's thinking is not drawn. */
  think?: Record<number, boolean>;
  /** A round's bar, before the row. */
  bar?: Record<number, FoldBarSpec>;
  /** A plain count of steps, before the row. */
  step?: Record<number, FoldBarSpec>;
  /** A count of steps in the reply's action line. */
  host?: Record<number, FoldBarSpec>;
}

export type Hideable = 'thinking' | 'tools' | 'plan' | 'citations' | 'files';

export interface ChatViewProps {
  items?: readonly ChatItem[];
  /** A turn is running. */
  busy?: boolean;
  /** The host answers `resume`, which the view offers after half an answer or none. */
  resumable?: boolean;
  compact?: boolean;
  /** False hides a kind. */
  show?: Partial<Record<Hideable, boolean>>;
  showMeta?: boolean;
  /** False leaves following new content to the host. */
  autoScroll?: boolean;
  /** False only emits, and neither previews, downloads nor opens anything. */
  defaults?: boolean;
  emptyText?: string;
  /** Of user messages that name none. */
  channel?: string;
  citeMeta?: readonly CiteMeta[];
  stepMask?: StepMask | null;
  services?: Partial<ChatViewServices>;
}

export type FileAction = 'preview' | 'download' | 'reveal';

export interface ChatViewEvents {
  confirm: [item: ConfirmItem, allow: boolean, scope: ConfirmScope];
  /** Null skips the card; without it, the answers are in the card's draft. */
  clarify: [item: ClarifyItem, answers?: null];
  cite: [cite: Cite];
  file: [request: { action: FileAction; path: string; name: string }];
  subagent: [item: SubagentItem, action: 'stop' | 'view'];
  itemmenu: [item: ChatItem, event: MouseEvent];
  scrolled: [position: { atBottom: boolean; scrollTop: number }];
  copy: [item: AssistantItem];
  resume: [];
  stepfold: [key: string];
}

/** What a template reference to the view offers. */
export interface ChatViewHandle {
  /** Without `force`, a reader who has scrolled up gets a pill instead. */
  scrollToBottom(force?: boolean): void;
  /** Scrolls a clarification card to the top, together with the step that raised it. */
  revealClarify(id: string): void;
  isAtBottom(): boolean;
  /** The scrolling element. User rows carry `data-msg-i` and `data-msg-id`. */
  el(): HTMLElement | null;
}
