import type Quill from 'quill';
import { deepActiveElement } from '../../widgets/active-element.ts';

export function toolbarOf(editor: Quill): Element | null {
  const before = editor.container.previousElementSibling;
  return before?.classList.contains('ql-toolbar') ? before : null;
}

/** The editor asks the document for focus and selection, and the document does not look into shadow trees. */
export function patchRichEditorShadowDom(editor: Quill): void {
  const { selection, root: content } = editor;

  const hasFocus = selection.hasFocus.bind(selection);
  selection.hasFocus = () => content.contains(deepActiveElement()) || hasFocus();

  const getNativeRange = selection.getNativeRange.bind(selection);
  selection.getNativeRange = () =>
    getNativeRange() ??
    composedRanges(content)
      .map((range) => selection.normalizeNative(range))
      .find(Boolean) ??
    null;

  const getRange = selection.getRange.bind(selection);
  selection.getRange = (): ReturnType<typeof getRange> => {
    const read = getRange();
    const { savedRange } = selection;
    // The editor's callers cope with a range that has no native counterpart, although its types do not say so.
    return read[0] || typeof savedRange?.index !== 'number' ? read : [savedRange, null as never];
  };

  // In a shadow tree the notice of a changed selection can come late.
  content.addEventListener('mouseup', () => requestAnimationFrame(() => selection.update('user')));
  toolbarOf(editor)?.addEventListener('mousedown', (event) => {
    if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
  });
}

function composedRanges(content: HTMLElement): StaticRange[] {
  const root = content.getRootNode();
  if (!(root instanceof ShadowRoot)) return [];
  return document.getSelection()?.getComposedRanges?.({ shadowRoots: [root] }) ?? [];
}
