export const NOTICE_CATEGORIES = ['system', 'task', 'plugin', 'app'] as const;
export const NOTICE_PRIORITIES = ['high', 'normal', 'low'] as const;
export const NOTICE_CHANNELS = ['toast', 'inbox', 'both'] as const;

export type NoticeType = 'success' | 'warn' | 'error' | 'info';
export type NoticeCategory = (typeof NOTICE_CATEGORIES)[number];
export type NoticePriority = (typeof NOTICE_PRIORITIES)[number];
type NoticeChannel = (typeof NOTICE_CHANNELS)[number];

/** One of `Known` where the compiler can see it; apps and the server may send any word, which counts as none. */
type Loosely<Known extends string> = Known | (string & {});

export interface NoticeOptions {
  type?: Loosely<NoticeType>;
  /** How long the toast stays, in milliseconds; 0 keeps it until it is dismissed. */
  timeout?: number;
  /** The session that the notice is about. */
  sid?: string;
  /** The scheduled task that the notice is about. */
  taskId?: string;
  category?: Loosely<NoticeCategory>;
  priority?: Loosely<NoticePriority>;
  channel?: Loosely<NoticeChannel>;
  /** A word naming the sender: "cron", "disk", a plugin's name. */
  source?: string;
  fromServer?: boolean;
}

export interface Toast {
  id: string;
  title: string;
  body: string;
  type: NoticeType;
  sid?: string;
  taskId?: string;
}

/** An entry of the notification centre. */
export interface InboxEntry extends Toast {
  category: NoticeCategory;
  priority: NoticePriority;
  channel: NoticeChannel;
  source: string;
  /** ISO 8601. */
  createdAt: string;
  /** The local time of day, ready to show. */
  time: string;
  read: boolean;
  expanded: boolean;
}

export interface NotifPrefs {
  mutedCategories: NoticeCategory[];
  mutedSources: string[];
  toastEnabled: boolean;
  unreadIncludeLow: boolean;
}
