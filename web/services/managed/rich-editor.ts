/*
 * Mounts a Quill editor on an element, gives it its first content and hands the editor and its
 * accessors to `manage` along with a cleanup. The library puts its toolbar beside the element, so
 * `wrapInHost` first encloses the element in a box that takes over its size. Cleanup goes the
 * other way: it silences the editor, removes the toolbar and content, then gives the size back and
 * drops the box.
 */
import type Quill from 'quill';
import type { QuillOptions } from 'quill';
import type { WindowRecord } from '../../core/records/window.ts';
import { manage } from '../../core/windows/resources.ts';
import { loadLib } from '../libs/load-lib.ts';
import { patchRichEditorShadowDom, toolbarOf } from './rich-editor-selection.ts';

const HOST_CLASS = 'ostrel-rich-editor-host';
const BOX_CLASSES = ['editor-box', 'rich-box'];
const BOX_HEIGHTS = ['height', 'minHeight', 'maxHeight'] as const;

const DEFAULT_QUILL_TOOLBAR = [
  [{ header: [1, 2, 3, false] }],
  ['bold', 'italic', 'underline', 'strike'],
  [{ list: 'ordered' }, { list: 'bullet' }],
  ['blockquote', 'code-block', 'link'],
];

type RichDocument = Parameters<Quill['setContents']>[0];

export interface RichEditorOptions extends Pick<QuillOptions, 'bounds' | 'modules' | 'placeholder' | 'readOnly'> {
  toolbar?: unknown;
  /** HTML, or the editor's own document. */
  value?: string | RichDocument | null;
  onChange?: (editor: Quill) => void;
  /** Further settings of the editor, which win over all others. */
  quillOptions?: QuillOptions;
}

export async function createManagedRichEditor(
  win: WindowRecord | null,
  el: HTMLElement | null | undefined,
  options: RichEditorOptions = {},
) {
  if (!el) throw new Error('os.richEditor: missing container element');
  const Editor = await loadLib('quill');
  // Has to come before the constructor, which inserts the toolbar into whatever parent `el` has at
  // that moment. For a detached `el` there is no host, and the bounds fall back to `el` itself.
  const host = wrapInHost(el);
  const editor = new Editor(el, {
    theme: 'snow',
    bounds: options.bounds ?? host ?? el,
    modules: { toolbar: options.toolbar ?? DEFAULT_QUILL_TOOLBAR, ...options.modules },
    placeholder: options.placeholder ?? '',
    readOnly: options.readOnly === true,
    ...options.quillOptions,
  });
  patchRichEditorShadowDom(editor);

  const setDelta = (document: RichDocument) => void editor.setContents(document);
  const setHtml = (html?: string | null) => setDelta(editor.clipboard.convert({ html: String(html ?? '') }));
  const { value } = options;
  // Only an object with `ops` counts as the editor's own document; other values are read as HTML,
  // and null leaves the editor empty.
  if (typeof value === 'object' && value && 'ops' in value) setDelta(value);
  else if (value != null) setHtml(String(value));

  const onChange = () => options.onChange?.(editor);
  // Subscribed after the first content is set, so `onChange` does not report the initial value.
  editor.on('text-change', onChange);

  const members = {
    editor,
    getHtml: () => editor.root.innerHTML,
    getText: () => editor.getText(),
    getDelta: () => editor.getContents(),
    setHtml,
    setDelta,
    focus: () => editor.focus(),
  };
  return manage(win, members, () => {
    editor.off('text-change', onChange);
    editor.disable();
    toolbarOf(editor)?.remove();
    el.replaceChildren();
    // Cleared before unwrapping, because `unwrapFromHost` puts the box classes back on `el`.
    el.className = '';
    el.removeAttribute('data-gramm');
    unwrapFromHost(el);
  });
}

/** The editor puts its toolbar beside `el`, so the two need one box of the height that the app gave `el`. */
function wrapInHost(el: HTMLElement): HTMLElement | null {
  if (el.parentElement?.classList.contains(HOST_CLASS)) return el.parentElement;
  if (!el.parentNode) return null;
  const host = Object.assign(document.createElement('div'), { className: HOST_CLASS });
  el.replaceWith(host);
  host.append(el);
  moveBox(el, host);
  return host;
}

function unwrapFromHost(el: HTMLElement): void {
  const host = el.parentElement;
  if (!host?.classList.contains(HOST_CLASS) || !host.parentNode) return;
  moveBox(host, el);
  host.replaceWith(el);
}

function moveBox(from: HTMLElement, to: HTMLElement): void {
  for (const name of BOX_CLASSES.filter((name) => from.classList.contains(name))) {
    from.classList.remove(name);
    to.classList.add(name);
  }
  // Only heights set inline move: with `height: 300px` on `el`, the host gets 300px and `el` none,
  // until the cleanup reverses it.
  for (const height of BOX_HEIGHTS.filter((height) => from.style[height])) {
    to.style[height] = from.style[height];
    from.style[height] = '';
  }
}
