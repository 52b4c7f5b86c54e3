import { select, selectedRange } from './dom.ts';
import { type EditorInstance, SURFACES, type UndoManager } from './library.ts';

/** The library also takes a move of the caret for a step, which makes an undo that seems to do nothing. */
export function skipCaretSteps(undo: UndoManager): void {
  const addToUndoStack = undo.addToUndoStack.bind(undo);
  undo.addToUndoStack = (inner) => {
    const steps = undo[inner.currentMode];
    const { lastText, undoStack, redoStack, hasUndo } = steps;
    const last = undoStack.at(-1);
    addToUndoStack(inner);
    if (!last || undoStack.at(-1) === last || withoutCaret(steps.lastText) !== withoutCaret(lastText)) return;
    undoStack.pop();
    Object.assign(steps, { lastText, redoStack, hasUndo });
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

/** The first key in a document would write beside what is selected, or nothing at all. */
export function keepFirstSelection(undo: UndoManager): void {
  const recordFirstPosition = undo.recordFirstPosition.bind(undo);
  undo.recordFirstPosition = (inner, event) => {
    // An input method is about to write there.
    if (event.isComposing || event.keyCode === 229) return;
    const doc = inner.element.ownerDocument;
    const range = inner.currentMode === 'sv' ? undefined : selectedRange(doc)?.cloneRange();
    recordFirstPosition(inner, event);
    if (range) select(doc, range);
  };
}

/**
 * The library takes a step only when the typing has rested. An undo before that does nothing, or takes back an older
 * step and loses the new words for good. Besides, many reach for Ctrl+Shift+Z, of which it doesn't know.
 */
export function bindUndoKeys(
  doc: Document,
  { vditor }: EditorInstance,
  isReadonly: () => boolean,
  signal: AbortSignal,
) {
  const { undo } = vditor;
  let isStepDue = false;
  doc.addEventListener('input', () => (isStepDue = true), { capture: true, signal });
  const addToUndoStack = undo.addToUndoStack.bind(undo);
  undo.addToUndoStack = (inner) => {
    isStepDue = false;
    addToUndoStack(inner);
  };
  // Buttons, pasting and some keys change the text without an input event.
  const isChanged = () => {
    if (vditor.currentMode !== 'wysiwyg') return false;
    const [html, last] = [vditor.wysiwyg.element.innerHTML, withoutCaret(undo.wysiwyg.lastText)];
    return html !== last && vditor.lute.VditorDOM2Md(last) !== vditor.lute.VditorDOM2Md(html);
  };
  const undoStep = undo.undo.bind(undo);
  undo.undo = (inner) => {
    if (isStepDue || isChanged()) undo.addToUndoStack(inner);
    undoStep(inner);
  };

  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event;
    // Or an undo would take back all that was written without a rest.
    if (key === 'Enter' && isStepDue && !event.isComposing) undo.addToUndoStack(vditor);
    if (!(ctrlKey || metaKey) || altKey || key.toLowerCase() !== 'z' || isReadonly()) return;
    // The fields of a panel have their own.
    if (!(event.target as Element).closest(SURFACES) || (event.target as Element).localName === 'input') return;
    event.preventDefault();
    event.stopPropagation();
    if (shiftKey) undo.redo(vditor);
    else undo.undo(vditor);
  };
  doc.addEventListener('keydown', onKey, { capture: true, signal });
}

const withoutCaret = (html: string) => html.replace('<wbr>', '');
