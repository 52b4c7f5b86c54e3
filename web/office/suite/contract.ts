/**
 * What an office page offers to whoever embeds it: the globals `L` (the open app) and `MO` (the suite around it).
 *
 * The embedding page reaches both through the frame's window and imports nothing else of the suite, so a renamed member
 * fails to compile on both sides. Members marked "replaced" are exchanged by the embedding page while it holds a document;
 * the suite therefore calls them through their object each time, and never keeps a reference.
 */

export type AppId = 'wrennal' | 'corvel' | 'dovrin';

/* ---------------------------------------------------------------- commands */

export interface CommandSpec {
  /** May be a getter. "&" stands before the access key, and a "|" suffix tells apart equal English texts. */
  label: string;
  menuLabel?: string;
  /** Text beside the icon of a toolbar button. */
  tbLabel?: string;
  tip?: string;
  icon?: string;
  /** For display only, as "Ctrl+Shift+E". The app binds its keys itself. */
  key?: string;
  /** Further words that the command search finds the command by. */
  keys?: string;
  enabled?: () => unknown;
  checked?: () => unknown;
  /** A checked command shows a bullet instead of a tick. */
  radio?: boolean;
  /** CSS colour of the band under the icon. */
  swatch?: () => string | undefined;
  run: (arg?: unknown, context?: unknown) => unknown;
}

export interface Command extends CommandSpec {
  id: string;
  /** Set on a command that the embedding page has taken over for its find bar. */
  ostrelFind?: boolean;
}

/* ------------------------------------------------------------------- menus */

/** A command id, "-" or "|" for a separator, or a row of its own. Empty entries are left out. */
export type MenuEntry = string | MenuItem | false | null | undefined;
export type MenuEntries = MenuEntry[] | (() => MenuEntry[]);

export interface MenuItem {
  sep?: boolean;
  heading?: string;
  /** An element that is placed in the menu as it is. */
  custom?: (close: () => void) => HTMLElement;
  label?: string;
  icon?: string;
  /** Markup for the icon cell, before `icon`. */
  html?: string;
  key?: string;
  /** Label and key are shown to the letter, as for a file's name. */
  raw?: boolean;
  bold?: boolean;
  tip?: string;
  sub?: MenuEntries;
  run?: () => unknown;
  cmd?: string;
  arg?: unknown;
  enabled?: () => unknown;
  disabled?: boolean;
  checked?: () => unknown;
  radio?: boolean;
  hidden?: boolean;
  value?: unknown;
}

/** Below a rectangle, or at a point; `side` is where a menu flips to that does not fit on the right. */
export type MenuAnchor = { left: number; bottom: number } | { x: number; y: number; side?: number };

export interface MenuOptions {
  cls?: string;
  depth?: number;
  selectFirst?: boolean;
  onClose?: () => void;
}

export interface BarMenu {
  label: string;
  items: MenuEntries;
}

/* ----------------------------------------------------------------- dialogs */

export type MessageIcon = 'info' | 'warn' | 'question' | 'error';

export interface MessageOptions {
  icon?: MessageIcon;
  buttons?: string[];
  /** Index of the default button. */
  def?: number;
  title?: string;
  width?: number;
}

export interface DialogButton {
  label: string;
  primary?: boolean;
  cancel?: boolean;
  /** Exactly false keeps the dialog open. */
  onClick?: (close: (result?: unknown) => void, button: HTMLButtonElement) => unknown;
}

export interface DialogSpec {
  title: string;
  width?: number;
  help?: () => void;
  body: Node;
  buttons?: DialogButton[];
  modeless?: boolean;
  focus?: HTMLElement | string;
  onOpen?: (dialog: HTMLElement) => void;
  onClose?: (result: unknown) => void;
}

export interface DialogHandle {
  el: HTMLElement;
  body: HTMLElement;
  buttons: HTMLButtonElement[];
  close: (result?: unknown) => void;
  /** The index of the button that closed it, what `close` was given, or null. */
  done: Promise<unknown>;
}

/* ------------------------------------------------- the toolkit, `ui` of `L` */

export interface ToolkitHooks {
  beforeExec: () => void;
  /** Gives the keyboard back to the document. */
  refocus: () => void;
  commitEdit: () => void;
  /** Whether an editable element belongs to the document's own view. */
  ownsText: (element: Element) => boolean;
}

/** Key tips of the ribbon, which take over the menu bar's keys while they show. */
export interface BarKeys {
  active: () => boolean;
  byKey: (key: string) => boolean;
  index: (i: number) => void;
}

/** What other pages and the ribbon reach of the toolkit. Its builders are imported by the apps. */
export interface Toolkit {
  cmds: Record<string, Command>;
  menus: BarMenu[];
  hooks: ToolkitHooks;
  barKeys: BarKeys | null;
  exec: (id: string, arg?: unknown, context?: unknown) => unknown;
  enabled: (id: string) => boolean;
  checked: (id: string) => boolean;
  refresh: () => void;
  /** Replaced by the embedding. */
  openMenu: (items: MenuEntries, anchor: MenuAnchor, options?: MenuOptions) => HTMLElement;
  /** Replaced while a file opens. Gives the index of the pressed button. */
  msg: (text: string, options?: MessageOptions) => Promise<number | null>;
  /** Replaced while a file opens. Null when the user gives up. */
  password: (name: string, retry?: boolean) => Promise<string | null | undefined>;
  busy: (on: boolean, text?: string) => void;
  toast: (text: string, ms?: number, action?: { label: string; run: () => void }) => void;
  /** The best commands for the words of a query, as the given layout shows them. */
  searchCommands: (query: string, layout?: string) => CommandMatch[];
  /** Commands by their ids, with the place where the page shows them. */
  findCommands: (ids: readonly string[]) => CommandMatch[];
  searchBox: () => HTMLElement;
  /** The field of the search box that shows. */
  searchInput: () => HTMLInputElement | undefined;
}

export interface CommandMatch {
  /** Missing for a menu's row that has no command. */
  id?: string;
  label: string;
  /** Where the page shows it, as "Home ▸ Font". */
  where: string;
  enabled: boolean;
}

/* --------------------------------------------------------------- the suite */

export interface SuiteApp {
  id: AppId;
  name: string;
  kind: string;
  exts: string[];
}

export type Launch =
  | { open: string }
  | { recent: string; draft: boolean }
  | { doc: true }
  | { template: string; n?: number }
  | { new: true; n?: number };

/** What an app is told about a file that it is to open. */
export interface OpenInfo {
  draft?: boolean;
  name?: string;
  saved?: boolean;
  lossState?: unknown;
  made?: boolean;
}

export interface TemplateEntry {
  id: string;
  name: string;
  img: string | null;
}

/** What an app does for the suite. `Doc` is the app's own document object. */
export interface AppHooks<Doc extends object = object> {
  open?: (file: File, info: OpenInfo) => Promise<unknown>;
  message?: (text: string) => void;
  /** True lets the window close. */
  close?: () => boolean | Promise<boolean>;
  showRecovery?: () => void;
  thumb?: () => CanvasImageSource | null | undefined | Promise<CanvasImageSource | null | undefined>;
  /** The document in its own file format. */
  snapshot?: (doc: Doc) => Promise<Blob | null | undefined>;
  docInfo?: (doc: Doc) => { name: string; draftName?: string; lossState?: unknown };
  isDirty?: (doc: Doc) => boolean;
  autosave?: () => boolean;
  current?: () => Doc | null | undefined;
  /** True while the window holds a new document that nobody has touched. */
  pristine?: () => boolean;
  templates?: () => TemplateEntry[];
}

export interface Translation {
  lang: string;
  /** The locale for dates; an empty list means the browser's own. */
  dates: string | string[];
  ready: Promise<unknown>;
  whenReady: (fn: () => void) => unknown;
  t: (text: string, ...args: unknown[]) => string;
  plain: (text: string) => string;
  missed: Set<string>;
  /** Asked before the dictionary. Anything but a function takes the present one away. */
  setOverride: (fn: ((text: string, plain: string) => string) | null) => void;
  translateTree: (root: Node | null) => void;
}

export interface ChineseTexts {
  /** Empty for a text that has no Chinese, here and in `override`. */
  tr: (text: unknown, table?: Record<string, string>) => string;
  override: (key: unknown, plain: unknown, mac?: boolean) => string;
  /** A shortcut with the signs of a Mac's keys, where it is one. */
  prettyKey: (accelerator: unknown, mac?: boolean) => string;
  accelLabel: (label: unknown) => string;
  macPlatform: (platform?: { platform?: string; userAgentData?: { platform?: string } }) => boolean;
}

/** What the embedding page calls to adjust a page, and to read from it. */
export interface EmbeddingAdapter {
  alignRibbon: (win?: Window) => void;
  hideSpelling: (win?: Window) => void;
  /** Turns the word processor into a read-only, paged view. */
  lockPreview: (win?: Window) => void;
  pageJpegs: (win?: Window) => Promise<{ jpeg: Uint8Array; width: number; height: number }[]>;
  markClean: (win?: Window) => void;
  hideScout: (win?: Window) => void;
  hideSheetCode: (win?: Window) => void;
  chineseSheets: (win?: Window) => void;
  hideRulers: (win?: Window) => void;
  hideTextBoundaries: (win?: Window) => void;
  dockViewBar: (win?: Window) => void;
  bindDocmapSide: (win?: Window) => void;
  selection: (win?: Window) => { text: string; rect: Box | null } | null;
  replaceSelection: (text: string, win?: Window) => boolean;
  snapshot: () => Promise<Blob | null>;
}

export interface Box {
  left: number;
  top: number;
  bottom: number;
  width: number;
  height: number;
}

/** The global `MO`, as far as others than the suite reach it. */
export interface Suite {
  APPS: SuiteApp[];
  launch: Launch | null;
  i18n: Translation;
  t: Translation['t'];
  /** Replaced. An app calls it on every change of a document. */
  changed: (doc: object) => void;
  attach: (app: AppId, hooks?: AppHooks) => Promise<void>;
  /** Present in every page. */
  ostrel: EmbeddingAdapter;
  /** The pages' Chinese, whichever language they speak. */
  ostrelZh: ChineseTexts;
}

/* ------------------------------------------------- what all three pages have */

export interface PdfPage {
  /** Page size in points. */
  pw: number;
  ph: number;
  /** Size of the picture in pixels. */
  iw: number;
  ih: number;
  jpeg: Uint8Array;
}

export interface PageEvents {
  /** The word processor's selection moved. */
  sel: [];
  /** The selection of the other two moved. */
  selection: [];
  /** Command states may have changed. */
  'ui-refresh': [];
  zoom: [];
  /** A layout pass of the word processor ended; `partial` while further ones follow. */
  'layout-done': [{ partial: boolean }];
  'doc-loaded': [];
  'doc-changed': [];
  'lexicon-loaded': [string];
  /** The embedding page rewrote texts in slides. */
  'slides-changed': [];
}

export interface PageBus {
  /** Gives the function that ends the subscription. */
  on: <E extends keyof PageEvents>(name: E, fn: (...args: PageEvents[E]) => void) => () => void;
  off: <E extends keyof PageEvents>(name: E, fn: (...args: PageEvents[E]) => void) => void;
  emit: <E extends keyof PageEvents>(name: E, ...args: PageEvents[E]) => void;
}

export interface SettingsStore {
  get: <T>(key: string, dflt: T) => T;
  set: (key: string, value: unknown) => boolean;
  del: (key: string) => void;
}

/** "exported" when the embedding page has let a copy be downloaded. */
export type SaveResult = 'saved' | 'cancelled' | 'exported';

export interface ProofingOptions {
  /** Marks misspelt words while one types. */
  spell: boolean;
  /** Words with digits pass. */
  ignoreNum?: boolean;
  /** Words in capitals pass. */
  ignoreUpper?: boolean;
}

export interface Autocorrect {
  /** What is put right while one types: from what was typed to what was meant. */
  list: () => ReadonlyMap<string, string>;
}

/** Whether the dog keeps the user company. He never shows in an embedded page. */
export interface AssistantControl {
  /** `force` has him greet the user even when he has done so today. */
  show: (force?: boolean) => void;
  /** With a farewell, unless `instant`. */
  hide: (instant?: boolean) => void;
  shown: () => boolean;
  /** The figure itself; null until he is first shown. */
  scout: () => object | null;
}

export interface TaskPanes {
  /** The id of the pane that shows, "getting-started" for the first one. */
  readonly current: string | null | undefined;
}

/** What `L` has in every page. */
export interface OfficePage {
  readonly APP_ID: AppId;
  APP: string;
  VERSION: string;
  bus: PageBus;
  store: SettingsStore;
  ui: Toolkit;
  FONT_LIST: string[];
  SIZE_LIST: number[];
  /** Marks a text as translatable, and gives it back. */
  N: (text: string) => string;
  t: Translation['t'];
  /** Replaced. */
  saveFile: (name: string, blob: Blob) => Promise<SaveResult>;
  /** Replaced: CSS font lists get East Asian fallbacks. */
  fontStack: (name?: string | null, eaName?: string | null) => string;
  /** Replaced while page pictures are collected. */
  buildPDF: (pages: PdfPage[], info?: { title?: string; author?: string }) => Blob;
  /** Set by the embedding page while it writes a copy. */
  savingAs?: boolean;
  assistant: AssistantControl;
  autocorrect: Autocorrect;
  ribbonSpec: () => RibbonSpec;
  ribbonUI: RibbonControls;
}

/* ------------------------------------------------------------------ ribbon */

/** A command id, "|" for a break between columns or a gap in a row, or a control of another kind. */
export type RibbonItem = string | RibbonControl;

/** The first of `row`, `make`, `split` and `drop` that is there tells the kind; without them it is a button for `cmd`. */
export interface RibbonControl {
  /** Items side by side, small unless they say otherwise. */
  row?: RibbonItem[];
  /** Makes an element of the app's own, as a list of fonts. */
  make?: () => HTMLElement;
  /** The command of the main part; the arrow beside it opens `menu`. */
  split?: string;
  /** The label of a button that only opens `menu`. */
  drop?: string;
  cmd?: string;
  menu?: (anchor: MenuAnchor, element: HTMLElement) => void;
  label?: string;
  icon?: string;
  tip?: string;
  arg?: unknown;
  /** "small" shows the icon only, "large" a big icon above its label. */
  size?: RibbonSize;
}

export type RibbonSize = 'small' | 'medium' | 'large';

export interface RibbonGroup {
  label: string;
  items: RibbonItem[];
  /** The command behind the small button at the group's corner. */
  launcher?: string;
  /** Of the button that the group folds into. */
  icon?: string;
}

export interface RibbonTab {
  id: string;
  label: string;
  groups: RibbonGroup[];
}

/** Tabs that show as long as `when` is true. */
export interface RibbonContext {
  id: string;
  set: string;
  tabs: RibbonTab[];
  when: () => unknown;
  /** Goes to the first of the tabs as soon as they show. */
  open?: boolean;
  /** Shows the tabs like the others, without the set's name above them. */
  plain?: boolean;
}

export interface RibbonSpec {
  tabs: RibbonTab[];
  contextual?: RibbonContext[];
  /** The quick-access toolbar. */
  qat?: RibbonItem[];
  file: () => MenuEntry[];
  /** Icons by command id, for items that name none. */
  icons?: Record<string, string>;
}

export interface RibbonControls {
  init: () => void;
  built: () => boolean;
  select: (tab: string) => void;
  /** Toggles without an argument. */
  collapse: (collapsed?: boolean) => void;
  /** The tools of a set as the content of a task pane. */
  toolsPanel: (set: RibbonContext) => HTMLElement;
  /** Lets the task pane follow what is selected. */
  follow: (link: RibbonTaskLink) => void;
}

export interface TaskPane {
  id: string;
  title: string;
  hidden?: boolean;
  render: (el: HTMLElement) => void;
}

export interface TaskPaneManager extends TaskPanes {
  register: (pane: TaskPane) => void;
  show: (id: string) => void;
  el: HTMLElement;
  registry: Record<string, TaskPane>;
}

export interface RibbonTaskLink {
  task?: TaskPaneManager;
  /** For each contextual set a pane of the app's own, or true for one that holds the set's tools. */
  sets: Record<string, string | true>;
  on?: () => boolean;
  close?: () => void;
}
