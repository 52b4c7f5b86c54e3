import type { AppMenu } from './menu.ts';
import type {
  ModelSelect,
  PlanBadge,
  TitleAction,
  TitleMenuEntry,
  TitleSearch,
  TitleStatus,
  TitleTabs,
} from './title-bar.ts';

/** Desktop coordinates in CSS pixels: `y` is 0 at the lower edge of the menu bar. */
export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Size {
  width: number;
  height: number;
}

export type WindowLayout = 'max' | 'twoThirds';

export interface Quote {
  text: string;
  label: string;
}

/** An element that the user pointed at in a window. */
export interface ElementPick {
  text: string;
  label: string;
  path: string;
  appId?: string;
  title?: string;
  winId?: string;
}

/** Something that an app offers to its window's chat pane as context for the next message. */
export interface ChatContextInput extends Partial<ElementPick> {
  kind?: 'quote' | 'entry' | 'element' | 'canvas';
  source?: string;
  kb?: string;
  entryId?: string;
  id?: string;
  icon?: string;
}

/** The keys listed here steer the window manager; any other belongs to the app. */
export interface WindowOptions {
  /** False raises the window but leaves the keyboard focus where it is. */
  activate?: boolean;
  /** Opens another window even of a singleton app. One with the same `sid` or `dedupe` is still reused. */
  forceNew?: boolean;
  /** False leaves the app's "new" dot on. */
  markSeen?: boolean;
  sid?: string;
  readonly?: boolean;
  /** A window of the same app with the same key is reused. */
  dedupe?: string | null;
  size?: Partial<Size>;
  title?: string;
  /** The chat window from which a preview was opened. */
  fromChatWinId?: string | null;
  /** A quote for a new chat window, which removes the key once it has taken it. */
  pendingQuote?: Quote;
  composeFiles?: unknown[];
  composeText?: string;
  composeHint?: string;
  multiLead?: boolean;
  draft?: string;
  /** Leaves the window out of the saved layout. */
  ephemeral?: boolean;
  [appKey: string]: unknown;
}

export interface AppError {
  message: string;
  stack: string;
  phase: 'mount' | 'runtime';
}

interface TitleBarFields {
  title: string;
  /** The title follows the app's, also into another language. */
  titleFromMeta: boolean;
  /** The subtitle, and its hover text. */
  sub: string;
  subTitle: string;
  subSelect: ModelSelect | null;
  subSelectOpen: boolean;
  subPlan: PlanBadge | null;
  tabsCfg: TitleTabs | null;
  /** The tabs to draw: none in the Windows style, where apps draw their own strip. */
  readonly titleTabs: TitleTabs | null;
  status: TitleStatus | null;
  icon: string;
  logoUrl: string;
  svgIcon: string;
  svgTint: string;
  menus: AppMenu[];
  titleMenu: TitleMenuEntry[];
  titleMenuOpen: boolean;
  titleActions: TitleAction[];
  titleSearch: TitleSearch | null;
  titleSearchOpen: boolean;
  titleSearchCenter?: boolean;
}

interface ChatPaneFields {
  pickChatOpen: boolean;
  /** The pane fills the window and cannot be closed. */
  pickChatWide: boolean;
  pickChatCover?: boolean;
  pickChatGap?: number;
  pickChatSide?: 'mid' | 'end';
  /** The knowledge app shows its dashboard, which leaves no room for the pane. */
  dashOn: boolean;
  /** The crosshair lies over this window. */
  pickInspect: boolean;
  /** The running element pick was started from this window. */
  pickInspecting: boolean;
  pickReveal: ElementPick | null;
  /** The knowledge app's current document. */
  pickContext: { kb: string; id: string; title: string } | null;
  pickOnPick: ((pick: ElementPick) => unknown) | null;
  pickInspectOnStop: (() => unknown) | null;
  /** Put here by the pane. A text counts as a quote; with `open` false the pane stays as it is. */
  addToChat?(input: string | ChatContextInput, options?: { open?: boolean }): boolean;
}

/** What apps put on their own window's record. */
interface AppHooks {
  /** Answering false, at once or through a promise, keeps the window open. So does failing. */
  beforeClose?: (() => unknown) | null;
  /** Answers false to refuse the quote. */
  acceptSelectionQuote?: (quote: Quote) => unknown;
  canAcceptSelectionQuote?: () => unknown;
  /** The folder in which mentions search for files. */
  mentionWorkspace?: string;
  /** The knowledge base that the knowledge app has open. */
  kbId?: string;
}

/** An open window. Layers above this one add the fields whose types they own by declaration merging. */
export interface WindowRecord extends Rect, TitleBarFields, ChatPaneFields, AppHooks {
  id: string;
  appId: string;
  remote: true;
  system: boolean;
  options: WindowOptions;

  z: number;
  minimized: boolean;
  layout: WindowLayout | null;
  /** Where the window returns to when it leaves its `layout`. */
  prevRect: Rect | null;
  /** The size from before a small viewport squeezed the window; it grows back to it. */
  fitFrom?: Pick<Rect, 'w' | 'h'> | null;
  /** Came back with the saved layout, and so shows without its opening animation. */
  restored: boolean;
  /** While above 0, the app is still laying itself out and the new window stays hidden. */
  layoutHolds: number;
  narrow?: boolean;
  columns?: boolean;
  sidePane?: { width: number; gutter: number } | null;
  sidePaneMin?: number;

  appError: AppError | null;
  /** Accelerator signature to handler. */
  shortcuts: Map<string, (event: KeyboardEvent) => unknown>;
  /** Disposes the app. Null until the mount has finished, well or badly. */
  cleanup: (() => void) | null;
  /** The close that is waiting for `beforeClose`. */
  _closeAsk?: Promise<boolean> | null;
}
