import { selectedRange } from './dom.ts';
import type { EditorInstance, UndoManager } from './library.ts';

/** The library also takes a move of the caret for a step, which makes an undo that seems to do nothing. */
export function skipCaretSteps(undo: UndoManager): void {
  const addToUndoStack = undo.addToUndoStack.bind(undo);
  undo.addToUndoStack = (inner) => {
    const steps = undo[inner.currentMode];
    const { lastText, undoStack } = steps;
    const last = undoStack.at(-1);
    addToUndoStack(inner);
    if (!last || undoStack.at(-1) === last || withoutCaret(steps.lastText) !== withoutCaret(lastText)) return;
    undoStack.pop();
    steps.lastText = lastText;
  };
}

/** Taking a step turns a selection made backwards, and the next Shift+Left would then shorten it at its end. */
export function keepSelectionDirection(undo: UndoManager): void {
  const addToUndoStack = undo.addToUndoStack.bind(undo);
  undo.addToUndoStack = (inner) => {
    const doc = inner.element.ownerDocument;
    const selection = doc.getSelection();
    const isBackward = selection?.direction === 'backward';
    addToUndoStack(inner);
    const range = isBackward ? selectedRange(doc) : null;
    if (range)
      selection?.setBaseAndExtent(range.endContainer, range.endOffset, range.startContainer, range.startOffset);
  };
}

/** The library knows only Ctrl+Y, and many reach for Ctrl+Shift+Z. */
export function bindRedoKey(doc: Document, { vditor }: EditorInstance, isReadonly: () => boolean, signal: AbortSignal) {
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event;
    if (!(ctrlKey || metaKey) || !shiftKey || altKey || key.toLowerCase() !== 'z' || isReadonly()) return;
    event.preventDefault();
    vditor.undo.redo(vditor);
  };
  doc.addEventListener('keydown', onKey, { signal });
}

const withoutCaret = (html: string) => html.replace('<wbr>', '');
