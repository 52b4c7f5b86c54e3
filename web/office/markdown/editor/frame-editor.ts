/*
 * Builds a Markdown editor inside an iframe and hands back a handle to refresh, restyle and close
 * it. openFrameEditor loads the frame and the highlighter side by side, constructs the library,
 * waits until it reports ready, then registers it, adapts its undo and binds keys, drags and
 * panels. Edits reach the component through a mutation observer and an input listener, while
 * slower work waits in refresh for a pause. An abort signal and a list of release functions take
 * the bindings off again on closing.
 */
import type { HLJSApi } from 'highlight.js';
import { officeHost } from '../../config.ts';
import { officeLib } from '../../libraries.ts';
import { editorAssetUrls } from '../assets.ts';
import { DIAGRAM_LANGUAGES } from '../diagrams.ts';
import { markImageParagraphs } from '../images.ts';
import { codeThemeFor, isOnDark, isPaper, type MarkdownView } from '../look.ts';
import { libraryCtor } from '../render.ts';
import { hostText, inLanguage } from '../texts.ts';
import { countDocWords } from '../word-count.ts';
import { bindZoomPreview } from '../zoom-preview.ts';
import { createBlockLayer } from './block-layer.ts';
import { bindCodeFence } from './code-fence.ts';
import type { BlockAction, MarkdownEditorProps } from './contract.ts';
import { writtenBy } from './document-text.ts';
import { codeRenders, redrawDiagrams, takeOverDrawings, takeOverPreview } from './drawings.ts';
import { bindFootnoteKeys } from './footnote-keys.ts';
import { bindEditorFrameBridge, loadEditorFrame } from './frame.ts';
import { watchEditorFrame } from './frame-watch.ts';
import { contentRoot, type EditorInstance, type EditorLibrary, registerEditor } from './library.ts';
import { bindLineBreaks } from './line-breaks.ts';
import { bindListKeys } from './list-keys.ts';
import { buildEditorOptions, previewDelay } from './options.ts';
import { seatEmptyBodyCaret } from './paper-caret.ts';
import { bindPaperCaret } from './paper-mode.ts';
import { adaptParser } from './parser.ts';
import { keepSpacesAround } from './pasted-spaces.ts';
import type { OnAction } from './popover-menus.ts';
import { bindWysiwygPopoverPosition } from './popover-place.ts';
import { bindPreviewScrollBack } from './reading-place.ts';
import { bindScriptKeys } from './script-keys.ts';
import { bindContentThemePanel, bindLayoutPanel, markToolbarChoice } from './toolbar-menu.ts';
import { bindTableKeys } from './table-keys.ts';
import { bindTextDrag } from './text-drag.ts';
import { paintMarkScope } from './underline.ts';
import { bindUndoKeys, keepFirstSelection, keepSelectionDirection, skipCaretSteps } from './undo-steps.ts';

/** The parts of the page that nobody looks at while typing are brought up to date this long after the last key. */
const REFRESH_MS = 120;

/** What the component wants to hear of its frame. */
interface FrameEditorEvents {
  /** The user typed, dropped or cut something. */
  typing(): void;
  /** The text may have changed, in whatever way. */
  touched(): void;
  /** The typing has come to rest. */
  settled(): void;
  /** The page was drawn anew. */
  rendered(): void;
  previewed(pane: HTMLElement): void;
  selection(): void;
  scrolled(): void;
  pressed(): void;
  zoomed(factor: number): void;
  outlined(heading: Element): void;
  layoutPicked(layout: string): void;
  skinPicked(skin: string): void;
  action(name: string): void;
  blockAction: OnAction;
}

interface FrameEditorOptions {
  iframe: HTMLIFrameElement;
  props: MarkdownEditorProps;
  value: string;
  /**
   * A function because the look can change while the editor is loading and after it has opened; it
   * is asked again wherever the present look matters.
   */
  view: () => MarkdownView;
  /** Whether another editor has been asked for meanwhile. */
  isStale: () => boolean;
  toolbarVisible: () => boolean;
  blockActions: () => BlockAction[];
  hideFormatPopover: () => boolean;
  upload?: (files: File[]) => unknown;
  on: FrameEditorEvents;
}

/**
 * What the component holds while the editor is open. After close the instance is destroyed and the
 * other members must not be used.
 */
export interface OpenedEditor {
  instance: EditorInstance;
  doc: Document;
  content: HTMLElement;
  mount: HTMLElement;
  /** To be called after changes that no event tells of. */
  refresh(): void;
  setLook(look: Pick<MarkdownView, 'ui' | 'skin' | 'contentTheme'>): void;
  close(): void;
}

/** Sets up the editor library in the frame, with everything that it does differently here. Null when stale. */
export async function openFrameEditor(options: FrameEditorOptions): Promise<OpenedEditor | null> {
  const { iframe, props, view, isStale, on } = options;
  const [frame, hljs] = await Promise.all([
    loadEditorFrame(iframe, document.baseURI),
    officeLib('hljs') as Promise<HLJSApi>,
  ]);
  // Another editor may have been asked for during the loading. Stopping here costs nothing, as
  // there is no instance yet to destroy.
  if (isStale()) return null;
  const Library = libraryCtor<EditorLibrary & { md2html: never }>(Reflect.get(frame.win, 'Vditor'));
  adaptParser(frame.win, () => props.folder);
  takeOverDrawings(Library, () => isOnDark(view()));

  // The library reports by callback that it is ready. The promise's resolve is handed to it as
  // `after`, so the setup below can simply wait.
  const { promise: ready, resolve } = Promise.withResolvers<void>();
  const instance = new Library(frame.mount, {
    ...buildEditorOptions({
      ...editorAssetUrls(document.baseURI),
      ...options,
      view: view(),
      toolbarVisible: options.toolbarVisible(),
      onBlockAction: on.blockAction,
      onAction: on.action,
      after: resolve,
      input: on.settled,
    }),
    customRenders: codeRenders(hljs),
  });
  await ready;
  const content = contentRoot(frame.document);
  // The second wait needs its own check. By now the instance exists, so it has to be destroyed
  // before giving up.
  if (isStale() || !content) {
    instance.destroy();
    return null;
  }
  registerEditor(frame.document, instance);
  skipCaretSteps(instance.vditor.undo);
  keepSelectionDirection(instance.vditor.undo);
  keepFirstSelection(instance.vditor.undo);
  // The library does it only later, and what is typed by then could not be undone.
  instance.vditor.undo.addToUndoStack(instance.vditor);
  // In the writing view our own handler of the key takes its place.
  Object.defineProperty(instance.vditor.options, 'tab', {
    // A getter instead of a fixed value, since the mode can change while the editor is open.
    get: () => (instance.vditor.currentMode === 'sv' ? '\t' : ''),
  });
  // The view is merged into the props at each call, so a preview drawn after a change of look gets
  // the new one.
  takeOverPreview(instance, () => ({ ...props, view: view() }), previewDelay(props.previewDelay), on.previewed);

  // Shared by the listeners and bind functions below that take a signal; a single abort in close
  // ends them together.
  const released = new AbortController();
  const readonly = () => props.readonly === true;
  // Asked at the time of an event, not once at setup: the same handlers stay bound when the mode
  // changes and must then stand aside by themselves.
  const isWriting = () => instance.vditor.currentMode === 'wysiwyg' && !readonly();
  const root = frame.document.getElementById('editor-root') ?? frame.mount;
  const layer = createBlockLayer(root, readonly);
  bindUndoKeys(frame.document, instance, readonly, released.signal);
  // A word counts as a language when it names a diagram kind or when the highlighter knows it,
  // aliases such as "js" included.
  const isLanguage = (name: string) => DIAGRAM_LANGUAGES.includes(name) || hljs.getLanguage(name) !== undefined;
  bindCodeFence(frame.document, isLanguage, released.signal);
  bindTableKeys(frame.document, isWriting, released.signal);
  bindListKeys(frame.document, isWriting, released.signal);
  bindFootnoteKeys(frame.document, isWriting, released.signal);
  bindScriptKeys(frame.document, isWriting, released.signal);
  bindLineBreaks(content, isWriting, released.signal);
  keepSpacesAround(content, isWriting, released.signal);
  const caret = bindPaperCaret(content, instance, { isWriting, isPaper: () => isPaper(view().contentTheme) });

  // The last known darkness of the background, kept so that setLook can tell a real flip from a
  // change between two looks of the same kind.
  let wasOnDark = isOnDark(view());
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;
  // Does the postponed work at once and drops a run still waiting, so a call from outside is not
  // followed by a second one from the timer.
  function refresh(): void {
    clearTimeout(refreshTimer);
    // The content was found to be present above, but a hoisted function declaration loses that
    // narrowing, hence the fallback to the root for the type checker.
    markImageParagraphs(content ?? root);
    caret.seat();
    on.rendered();
  }

  // Seating the caret and painting marks change the document themselves. They run within the
  // callback, before the records are emptied at its end, so that these changes do not call it
  // again without end.
  const observer = new MutationObserver((records) => {
    if (isWriting()) seatEmptyBodyCaret(frame.document, content);
    paintMarkScope(content, records);
    on.touched();
    clearTimeout(refreshTimer);
    // Each batch of changes starts the wait anew: changes at 0, 50 and 100 ms lead to a single
    // refresh at about 220 ms.
    refreshTimer = setTimeout(refresh, REFRESH_MS);
    // What was changed here needs no second look.
    observer.takeRecords();
  });
  // Attributes are not observed, so a change of class or style alone causes neither a touched
  // event nor a refresh.
  observer.observe(content, { childList: true, characterData: true, subtree: true });
  // Listening in the capture phase hears the input even if a handler further down stops the event.
  frame.mount.addEventListener(
    'input',
    () => {
      on.touched();
      on.typing();
    },
    { capture: true, signal: released.signal },
  );
  // Leaving the text is a good moment to tell the host of it.
  frame.document.addEventListener('focusout', on.settled, { signal: released.signal });
  // A dropped file belongs where it was dropped, not where the caret was.
  frame.document.addEventListener('drop', caretToDrop, { capture: true, signal: released.signal });
  bindTextDrag(frame.document, readonly, released.signal);

  // These bindings take no signal but each return a function that undoes them; close calls them
  // one by one. A new binding of this sort has to be added here or it outlives the editor.
  const releases = [
    bindEditorFrameBridge(iframe, on.scrolled),
    watchEditorFrame(frame.document, {
      readonly,
      onOutline: on.outlined,
      onZoom: on.zoomed,
      onSelection: on.selection,
      onScroll: on.scrolled,
      onPress: on.pressed,
    }),
    bindLayoutPanel(frame.mount, on.layoutPicked),
    bindContentThemePanel(frame.mount, on.skinPicked),
    bindWysiwygPopoverPosition(frame.mount),
    bindPreviewScrollBack(frame.mount),
    bindZoomPreview(frame.mount, officeHost().open, hostText('mdExpandDiagram', inLanguage('放大查看', 'Enlarge'))),
  ];
  paintMarkScope(content);
  bindWordCount(instance);

  return {
    instance,
    doc: frame.document,
    content,
    mount: frame.mount,
    refresh,
    setLook({ ui, skin, contentTheme }) {
      const dark = isOnDark({ ui, contentTheme });
      // Compared with the look passed in, not with view(), which need not have changed yet. Going
      // from one dark look to another leaves the drawings alone.
      if (dark !== wasOnDark) redrawDiagrams(content, dark);
      wasOnDark = dark;
      instance.setTheme(ui, skin, codeThemeFor({ ui, contentTheme }), editorAssetUrls(document.baseURI).skinPath);
      markToolbarChoice(frame.mount, 'layout', contentTheme);
      markToolbarChoice(frame.mount, 'content-theme', skin);
    },
    // The timer and the observer stop first and the instance is destroyed last, so the changes
    // made by taking it down can't start a refresh of an editor that is gone.
    close() {
      clearTimeout(refreshTimer);
      released.abort();
      observer.disconnect();
      layer.destroy();
      caret.release();
      for (const release of releases) release();
      instance.destroy();
    },
  };
}

/** The library counts characters. */
function bindWordCount({ vditor }: EditorInstance): void {
  const { counter } = vditor;
  if (!counter) return;
  // Replaces the library's own renderer on this counter; the label for screen readers is kept
  // equal to the visible text.
  counter.render = (_inner, markdown = '') => {
    const count = countDocWords(markdown);
    counter.element.textContent = hostText('mdWordCount', String(count), { n: count });
    counter.element.setAttribute('aria-label', counter.element.textContent);
  };
  // Called once by hand, so that the count of the opening text is there before anything is typed.
  counter.render(vditor, writtenBy({ vditor } as EditorInstance));
}

/**
 * Moves the caret to the point of a file drop. Dragged text carries no "Files" type and is left to
 * the other drag handling.
 */
function caretToDrop(event: DragEvent): void {
  const doc = event.currentTarget as Document;
  if (!event.dataTransfer?.types.includes('Files')) return;
  // Not every browser has this method, and a point may hit no text; in both cases the selection
  // stays where it was.
  const range = doc.caretRangeFromPoint?.(event.clientX, event.clientY);
  if (range) doc.getSelection()?.collapse(range.startContainer, range.startOffset);
}
