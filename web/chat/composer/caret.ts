// Where the caret is, and where the user left it. Chips that the host adds go there.

import { extractAtQuery } from '../mentions/ranking.ts';
import { isChip } from './chips.ts';
import { endOffsetOf } from './document.ts';

export function createCaret(editor: HTMLElement) {
  /** Set once the user has put the caret somewhere; it outlives the editor's focus. */
  let savedRange: Range | null = null;
  /** Where files were given that are still on their way. A range moves along with the text around it. */
  let awaited: Range | null = null;

  const inEditor = (range: Range | null) => (range && editor.contains(range.startContainer) ? range : null);

  /** The document's selection stops at a shadow root, which keeps its own. */
  function editorSelection(): Selection | null {
    const root: Node & Partial<Pick<Document, 'getSelection'>> = editor.getRootNode();
    return root.getSelection?.() ?? document.getSelection();
  }

  function liveRange(): Range | null {
    const selection = editorSelection();
    return inEditor(selection?.rangeCount ? selection.getRangeAt(0) : null);
  }

  function select({ startContainer, startOffset, endContainer, endOffset }: Range): void {
    editorSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  }

  /** Selecting inside an editable element focuses it, so an editor without the focus only remembers the place. */
  function place(range: Range): void {
    savedRange = range;
    if (editor.matches(':focus')) select(range);
  }

  function rangeAt(node: Node, offset: number): Range {
    const range = new Range();
    range.setStart(node, offset);
    return range;
  }

  const endRange = () => rangeAt(editor, endOffsetOf(editor));

  function noteUserCaret(): void {
    if (editor.matches(':focus-within')) savedRange = liveRange()?.cloneRange() ?? savedRange;
  }

  function focus(): void {
    const range = inEditor(savedRange) ?? endRange();
    editor.focus();
    select(range);
  }

  const userRange = () => (savedRange && (liveRange() ?? inEditor(savedRange))) ?? endRange();

  /** Gives the place behind what was inserted. */
  function insertBehind(range: Range, nodes: Node[]): Range {
    range.collapse(false);
    const fragment = new DocumentFragment();
    fragment.append(...nodes);
    range.insertNode(fragment);
    const last = nodes.at(-1);
    return last ? rangeAt(last, last.textContent?.length ?? 0) : range;
  }

  /** Inserts in place of `target`, else at the user's caret, else at the end, and puts the caret after it. */
  function insertNodesAtCaret(nodes: Node[], target?: Range | null): void {
    if (nodes.length === 0) return;
    const range = (target ?? userRange()).cloneRange();
    if (target) range.deleteContents();
    place(insertBehind(range, nodes));
  }

  /** Files that the user gives now will take a while. */
  function awaitFiles(coming: boolean): void {
    awaited = coming ? userRange().cloneRange() : null;
  }

  /** Inserts files where they were given, because by now the user may be in the middle of a word. */
  function insertFiles(nodes: Node[]): void {
    const range = inEditor(awaited);
    if (nodes.length === 0) return;
    if (range?.compareBoundaryPoints(Range.END_TO_END, userRange())) awaited = insertBehind(range, nodes);
    else {
      insertNodesAtCaret(nodes);
      awaited &&= savedRange?.cloneRange() ?? null;
    }
  }

  /** Runs `replace`, and puts the user's caret back after as many typed characters as it stood behind. */
  function keepAcross(replace: () => void): void {
    const before = savedRange && liveRange();
    const typed = before
      ? [...textBefore(before).cloneContents().childNodes].filter((node) => node instanceof Text)
      : [];
    const offset = typed.reduce((sum, node) => sum + node.length, 0);
    savedRange = awaited = null;
    replace();
    if (before) placeCaretAtPlainOffset(offset);
  }

  /** Chips count for nothing. An offset beyond the text places no caret. */
  function placeCaretAtPlainOffset(offset: number): void {
    if (offset === 0) return place(rangeAt(editor, 0));
    for (const node of editor.childNodes) {
      if (!(node instanceof Text)) continue;
      if (offset <= node.length) return place(rangeAt(node, offset));
      offset -= node.length;
    }
  }

  function textBefore(range: Range): Range {
    const before = rangeAt(editor, 0);
    before.setEnd(range.endContainer, range.endOffset);
    return before;
  }

  /** The `@word` being typed, and the range that it takes up. The at sign of a chip is none. */
  function atQueryFromCaret(): { query: string; range: Range } | null {
    const range = textBefore(liveRange() ?? endRange());
    const { startContainer } = liveRange() ?? {};
    const line = startContainer instanceof Text ? startContainer : editor.lastChild;
    if (!(line instanceof Text)) return null;

    // The browser may have cut what was typed into neighbouring text nodes.
    let text = line.data.slice(0, line === range.endContainer ? range.endOffset : undefined);
    const nodes = [line];
    for (let node = line.previousSibling; node instanceof Text; node = node.previousSibling) {
      nodes.unshift(node);
      text = node.data + text;
    }
    const found = extractAtQuery(text);
    if (!found) return null;
    let offset = found.start;
    for (const node of nodes) {
      if (offset >= 0 && offset < node.length) range.setStart(node, offset);
      offset -= node.length;
    }
    return { query: found.query, range };
  }

  /** The chip that Backspace (`backwards`) or Delete would take away. */
  function adjacentChip(backwards: boolean): HTMLElement | null {
    const range = liveRange();
    if (!range?.collapsed) return null;
    const { startContainer: node, startOffset: offset } = range;
    let neighbour: Node | null | undefined;
    if (node === editor) neighbour = editor.childNodes[backwards ? offset - 1 : offset];
    else if (node instanceof Text && offset === (backwards ? 0 : node.length)) {
      neighbour = backwards ? node.previousSibling : node.nextSibling;
    }
    return isChip(neighbour) ? neighbour : null;
  }

  return {
    noteUserCaret,
    focus,
    insertNodesAtCaret,
    awaitFiles,
    insertFiles,
    keepAcross,
    atQueryFromCaret,
    adjacentChip,
  };
}
