import { isElement, isText, placeCaretAt } from './dom.ts';
import { CONTENT_ROOT, dispatchEditorInput } from './library.ts';

// Chinese prose begins a paragraph with two wide spaces, and Markdown drops plain ones there.

const WIDE = '\u3000';
const LINE_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, li, td, th, blockquote';
const SOURCE_CODE = 'pre, code, [data-type="code-block"]';

export interface KeyState {
  ctrl?: boolean;
  meta?: boolean;
  alt?: boolean;
  shift?: boolean;
  composing?: boolean;
  /** The caret stands in code. */
  code?: boolean;
}

type KeyAction = { insert: string } | { remove: number };

/** What a key does to the line; null leaves it to the browser. `textBefore` is null where no line was found. */
export function lineStartKey(textBefore: string | null, key: string, mods: KeyState): KeyAction | null {
  if (mods.ctrl || mods.meta || mods.alt || mods.composing) return null;
  const head = (textBefore ?? '')
    .slice((textBefore ?? '').lastIndexOf('\n') + 1)
    .replace(/\u200b|\u200c|\u200d|\u2060/g, '');
  if (key === 'Tab') {
    if (mods.code) return mods.shift ? null : { insert: '\t' };
    if (!mods.shift) return { insert: WIDE + WIDE };
    const wide = /\u3000{1,2}$/.exec(head);
    return textBefore !== null && wide ? { remove: wide[0].length } : null;
  }
  const isSpace = key === ' ' || key === 'Spacebar';
  return isSpace && !mods.code && textBefore !== null && /^[ \t\u00a0\u3000]*$/.test(head) ? { insert: WIDE } : null;
}

/** Handles Tab and the space bar; true when the key is taken. Tab never leaves the text. */
export function applyEditorWhitespace(event: KeyboardEvent): boolean {
  const isTab = event.key === 'Tab';
  if (!isTab && event.key !== ' ' && event.key !== 'Spacebar') return false;
  if (event.defaultPrevented || event.isComposing || event.keyCode === 229) return false;
  if (event.ctrlKey || event.metaKey || event.altKey) return false;
  const target = event.target as Node;
  const root = (isElement(target) ? target : target.parentElement)?.closest<HTMLElement>(CONTENT_ROOT);
  if (!root) return false;
  if (isTab) event.preventDefault();

  const doc = root.ownerDocument;
  const selection = doc.getSelection();
  const caret = selection?.anchorNode;
  if (root.contentEditable === 'false' || !selection?.isCollapsed || !caret) return isTab;
  const element = isElement(caret) ? caret : caret.parentElement;
  const code = element?.closest(SOURCE_CODE);
  const block = element?.closest(LINE_BLOCKS) ?? root;
  // The library makes a quote at the ">", and this space still belongs to that.
  if (!isTab && element?.closest('blockquote')?.textContent.replaceAll('\u200b', '').trim() === '') {
    event.preventDefault();
    return true;
  }
  const action = lineStartKey(editorLinePrefix(block, caret, selection.anchorOffset), event.key, {
    shift: event.shiftKey,
    code: !!code && code !== root,
  });
  if (!action) return isTab;
  event.preventDefault();
  if ('remove' in action) return removeEditorChars(doc, action.remove) || isTab;
  return action.insert === '\t' ? insertTab(selection.getRangeAt(0), root) : insertEditorText(doc, action.insert);
}

/** The text of the caret's line up to the caret; null when the block doesn't hold the caret. */
export function editorLinePrefix(block: Node, caretNode: Node, caretOffset: number): string | null {
  let text = '';
  const walk = (node: Node): boolean => {
    if (node === caretNode) {
      if (isText(node)) text += node.data.slice(0, caretOffset);
      else [...node.childNodes].slice(0, caretOffset).some(walk);
      return true;
    }
    if (isText(node)) text += node.data;
    else if (node.nodeName === 'BR') text = '';
    // A picture or the like is no beginning of a line.
    else if (node.nodeName === 'IMG') text += '\uFFFC';
    else if (!(node as Element).getAttribute?.('data-type')?.includes('marker')) return [...node.childNodes].some(walk);
    return false;
  };
  return walk(block) ? text : null;
}

/** The browser's own command keeps its undo step. */
function insertEditorText(doc: Document, text: string): boolean {
  return doc.execCommand('insertText', false, text);
}

/** The browser's command would wrap the tab in an element, which the library drops from code, with the caret. */
function insertTab(range: Range, root: HTMLElement): boolean {
  range.insertNode(root.ownerDocument.createTextNode('\t'));
  range.collapse(false);
  root.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: '\t' }));
  return true;
}

function removeEditorChars(doc: Document, count: number): boolean {
  const selection = doc.getSelection();
  const node = selection?.anchorNode;
  if (!selection || !isText(node)) return false;
  const start = selection.anchorOffset - count;
  if (start < 0 || node.data.slice(start, start + count) !== WIDE.repeat(count)) return false;
  node.deleteData(start, count);
  placeCaretAt(doc, node, start);
  const root = node.parentElement?.closest(CONTENT_ROOT);
  if (root) dispatchEditorInput(root, 'deleteContentBackward');
  return true;
}
