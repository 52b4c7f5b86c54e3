import type { Mode } from '../look.ts';

// What the editor uses of the editor library, and the parts of its page by their roles. Other modules name neither its
// classes nor its members where a name here will do.

export interface EditorLibrary {
  new (element: HTMLElement, options: Record<string, unknown>): EditorInstance;
  /** Finds the blocks that each of its renderers draws, and their text. */
  adapterRender: Record<string, { getElements(root: Element): ArrayLike<Element>; getCode(element: Element): string }>;
}

export interface UndoSteps {
  /** The text as HTML, with the caret as an element. */
  lastText: string;
  undoStack: unknown[];
  redoStack: unknown[];
  /** The last command was an undo: the next step drops what could be done again. */
  hasUndo: boolean;
}

export interface UndoManager extends Record<Mode, UndoSteps> {
  undo(inner: EditorInner): void;
  redo(inner: EditorInner): void;
  addToUndoStack(inner: EditorInner): void;
  /** Notes where the caret is when the first key is pressed. */
  recordFirstPosition(inner: EditorInner, event: KeyboardEvent): void;
}

interface EditorInner {
  currentMode: Mode;
  element: HTMLElement;
  options: Record<string, unknown> & { tab?: string; upload?: { handler?: (files: File[]) => unknown } };
  wysiwyg: {
    element: HTMLElement;
    popover: HTMLElement;
    /** Set before an input event of our own, which otherwise counts as typing and moves the caret. */
    preventInput: boolean;
    afterRenderTimeoutId: number;
    composingLock: boolean;
  };
  ir: { element: HTMLElement };
  sv: { element: HTMLTextAreaElement };
  lute: { VditorDOM2Md(html: string): string; Md2VditorDOM(markdown: string): string };
  undo: UndoManager;
  preview: { element: HTMLElement; previewElement: HTMLElement; render(inner: EditorInner, value?: string): void };
  toolbar: { element: HTMLElement };
  counter?: { element: HTMLElement; render(inner: EditorInner, markdown?: string): void };
  tip: { show(text: string): void };
}

export interface EditorInstance {
  readonly vditor: EditorInner;
  getValue(): string;
  setValue(markdown: string, clearStack?: boolean): void;
  insertMD(markdown: string): void;
  focus(): void;
  setTheme(ui: string, skin: string, codeTheme: string, skinPath: string): void;
  updateToolbarConfig(config: { hide: boolean; pin: boolean }): void;
  destroy(): void;
}

/** Where people write in the rendered document; its content root holds the text's blocks. */
export const WRITING_SURFACE = '.vditor-wysiwyg';
export const CONTENT_ROOT = '.vditor-wysiwyg > .vditor-reset';
export const SURFACES = '.vditor-wysiwyg, .vditor-ir, .vditor-sv';
/** The text of each surface, which scrolls. */
export const EDITOR_SCROLL_SURFACE = '.vditor-wysiwyg > .vditor-reset, .vditor-ir > .vditor-reset, .vditor-sv';
export const PREVIEW_PANE = '.vditor-preview';
export const TOOLBAR = '.vditor-toolbar';
export const PANEL = '.vditor-panel';
export const OUTLINE = '.vditor-outline';
/** A block of code, mathematics or a diagram, with a part for its source and one for the drawing. */
export const SPECIAL_BLOCK = '.vditor-wysiwyg__block';
export const SOURCE_LAYER = 'vditor-wysiwyg__pre';
export const DRAWING_LAYER = 'vditor-wysiwyg__preview';
export const CURRENT = 'vditor-menu--current';
export const DISABLED = 'vditor-menu--disabled';

const editors = new WeakMap<Document, EditorInstance>();

/** A frame's document holds one editor. */
export function registerEditor(doc: Document, editor: EditorInstance): void {
  editors.set(doc, editor);
}

export function editorIn(doc: Document): EditorInstance | undefined {
  return editors.get(doc);
}

export function contentRoot(doc?: Document | null): HTMLElement | null {
  return doc?.querySelector<HTMLElement>(CONTENT_ROOT) ?? null;
}

export function toolbarButton(doc: Document, type: string): HTMLElement | null {
  const selector = `[data-type="${type}"]`;
  return doc.querySelector<HTMLElement>(`${TOOLBAR} ${selector}`) ?? doc.querySelector<HTMLElement>(selector);
}

/** Has the library take a change of its page into the Markdown. The selection stays. */
export function dispatchEditorInput(root: Element, inputType: string): void {
  const doc = root.ownerDocument;
  const editor = editors.get(doc);
  if (editor) editor.vditor.wysiwyg.preventInput = true;
  const { InputEvent: FrameInputEvent = InputEvent } = (doc.defaultView ?? {}) as { InputEvent?: typeof InputEvent };
  root.dispatchEvent(new FrameInputEvent('input', { bubbles: true, inputType }));
}
