import type { PageMeta } from '../page-chrome.ts';
import type { PageRequest } from '../page-layout.ts';
import type { Extent } from './find-text.ts';

/** A button of the panel that floats at a selection or block. */
export interface BlockAction {
  name: string;
  label?: string;
  tip?: string;
  /** "font" for the menu of faces and headings. */
  kind?: string;
  /** The command of the editor library that gives the button its icon. */
  command?: string;
  menu?: BlockAction[];
  /** The language of a font menu. */
  fonts?: 'en' | 'zh';
}

export interface WritingAction {
  name: string;
  label: string;
  title?: string;
  menu?: WritingAction[];
}

/** What the editor uses of the app API that `os` holds. */
export interface EditorShell {
  lang?: string;
  icon?: (name: string) => string;
  addToChat?: (text: string) => unknown;
  setStatus?: (status: { state: 'thinking'; title: string } | null) => void;
  writing?: {
    actions?: () => WritingAction[];
    run?: (request: WritingRequest) => Promise<{ text?: string } | null | undefined>;
  };
}

export interface WritingRequest {
  action: string;
  text: string;
  policy?: string;
  context?: unknown;
  buildPrompt?: (request: { action: string; text: string }) => string;
}

/** The props of `<ostrel-markdown-editor>`. All may be left out; those marked so build the editor anew. */
export interface MarkdownEditorProps {
  /** The Markdown text, without its leading title where `title` shows that. */
  modelValue?: string;
  /**
   * Names the document in `modelValue`. When it changes, what was typed is reported under the old name, and undo
   * history, unsaved state, uploads and AI results of the old document end.
   */
  document?: string;
  /** The folder that the document's file lies in: pictures with a relative address are shown from there. */
  folder?: string;
  /** Shown above the text of a document on paper, where it can be edited. */
  title?: string;
  titlePlaceholder?: string;
  titleReadonly?: boolean;
  /** For an empty document. Builds anew. */
  placeholder?: string;
  readonly?: boolean;
  /** The editor grows with its text, and the nearest scrolling element around it scrolls. */
  autoHeight?: boolean;
  height?: string;
  /** "wysiwyg" (the default), "sv" for split view, or "ir". */
  mode?: string;
  /** "note", "journal", "official" or "halvorn": profile and layout in one. */
  preset?: string;
  profile?: string;
  /** The layout; see `preset`. */
  contentTheme?: string;
  /** "dark", "light" or "classic"; anything else follows the shell. */
  uiTheme?: string;
  /** Paper for every layout but "note": a size such as "a4", or measures. */
  page?: PageRequest | string | null;
  pageMeta?: PageMeta | null;
  pageZoom?: number;
  /** Whether an outline stands beside the text. */
  outline?: boolean;
  outlinePosition?: string;
  /** The items of the library's toolbar. Builds anew. */
  toolbar?: unknown[] | null;
  toolbarPin?: boolean;
  toolbarVisible?: boolean;
  /** Gets every command of the document toolbar first; true says that it was handled. */
  toolbarExec?: ((command: string, argument?: unknown) => unknown) | null;
  /** The file commands that the document toolbar offers: "exportPDF", "history", "saveAs", "find". */
  toolbarMenu?: string[] | null;
  counter?: boolean;
  comment?: boolean;
  resize?: boolean;
  math?: boolean;
  toc?: boolean;
  hljs?: boolean;
  /** Options of the Markdown renderer. Builds anew. */
  markdown?: Record<string, unknown> | null;
  previewDelay?: number | string;
  previewMaxWidth?: number;
  /** Called with the element that holds the text after each rendering. It may set classes and listeners only. */
  decorate?: ((content: HTMLElement) => void) | null;
  /** The same for the preview, which is never turned back into Markdown, so that it may be changed at will. */
  decoratePreview?: ((content: HTMLElement) => void) | null;
  /** Further buttons of the library's toolbar; a press is the event `action` with their name. */
  actions?: { name: string; tip?: string; icon?: string }[] | null;
  blockActions?: BlockAction[] | null;
  /** Chooses and orders the actions at a selection: names, or records laid over the action of that name. */
  selectionActions?: (string | BlockAction)[] | null;
  /** The app's `os`. */
  os?: EditorShell | null;
  writingPolicy?: string;
  writingContext?: unknown;
  writingPrompt?: WritingRequest['buildPrompt'] | null;
}

export interface DocumentStats {
  words: number;
  /** Only on paper. */
  page?: number;
  pages?: number;
}

export interface OutlineItem {
  id: number;
  index: number;
  level: number;
  text: string;
  /** The section at the top of the view is this heading's. */
  active: boolean;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

/** A pressed action of the panel at a selection or block. */
export interface BlockActionPayload {
  name: string;
  kind: 'block';
  /** The place of the text in `value`; -1 when it is not known. */
  from: number;
  to: number;
  blockType: string;
  source: string;
  value: string;
  profile: string;
  anchorRect(): Box | null;
  selectionRect(): Box | null;
  contentRect(): Box | null;
  /** The document's text with `text` in place of the source, unless the document has changed since. */
  apply(text: string): { ok: true; stale: false; value: string } | { ok: false; stale: true };
}

/** The events. Where a second argument stands, it is the prop `document` of the text that the event is about. */
export interface MarkdownEditorEvents {
  'update:modelValue': [markdown: string];
  /** The user's edits; `document` may already be the previous one. */
  change: [change: { value: string }, document: string];
  /** Every key that changes the text, long before `change`. */
  typing: [typing: { time: number }, document: string];
  'title-change': [title: string, document: string];
  ready: [view: { mode: string; profile: string; contentTheme: string }];
  rendered: [rendering: { value: string; contentTheme: string }];
  stats: [stats: DocumentStats];
  selection: [selection: { text: string; rect: Box | null }];
  zoom: [zoom: { ratio: number; fit?: 'width' | 'page' }];
  action: [payload: BlockActionPayload | { name: string; kind: 'toolbar' }];
  'update:contentTheme': [layout: string];
  /** Told again when the reader comes to another heading. */
  outline: [items: OutlineItem[]];
  'outline-close': [];
  error: [failure: { message: string }];
}

/** What a template ref to the editor offers. */
export interface MarkdownEditorHandle {
  getValue(): string;
  setValue(markdown?: string | null): void;
  /** Reports at once what was typed last, as `change` does a moment later. */
  flush(): void;
  isDirty(): boolean;
  markClean(): void;
  focus(): void;
  focusTitle(): void;
  /**
   * Marks a passage, shows it and puts a tag beside it; false when the document doesn't hold it. The extent tells it from
   * others that begin or end alike.
   */
  highlightText(passage: { start: string; end?: string; label?: string; extent?: Extent }): boolean;
  clearHighlight(): void;
  scrollToText(needle: string, badge?: string): boolean;
  /** Shows the match with this number, from 0. */
  scrollToMatch(query: string, nth?: number): boolean;
  clearFindHighlight(): void;
  scrollToHeading(heading: OutlineItem): void;
  centerPage(): void;
  destroy(): void;
}
