/*
 * Checks the paragraphs of an editable page and underlines misspelt words with CSS highlights,
 * which leave the DOM as it is and so don't set off the observer that watches it. A change
 * rechecks the caret's paragraph at once and the others after a pause. Results are kept by
 * paragraph in #checked, from which both underline methods and the context menu read, so a check
 * has to come before the underlining.
 */
import type { MenuEntry } from '../contract.ts';
import { bus } from '../core/bus.ts';
import { rafThrottle } from '../core/data.ts';
import { spell } from './spelling.ts';
import { type Misspelling, misspellings } from './words.ts';

/** The text of a page that is checked while one writes. */
export interface ProofedText {
  root: HTMLElement;
  /** Selects the elements of its paragraphs. */
  paragraphs: string;
  isOn: () => boolean;
  /** Puts another word in the place of one in the page. */
  replace: (word: AbstractRange, text: string) => void;
}

interface Mark extends Misspelling {
  range: StaticRange;
}

/** A text node that one can write in, and where it begins in the paragraph's text. */
interface Piece {
  node: Text;
  start: number;
}

interface Checked {
  text: string;
  first: Text | undefined;
  marks: readonly Mark[];
}

const PAUSE_MS = 300;

/**
 * Joined in order, the pieces make up the paragraph's text, and start turns a place in that text
 * back into a node and an offset. Rejecting an element that can't be edited leaves out everything
 * within it too.
 */
function piecesOf(paragraph: Element): Piece[] {
  const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof HTMLElement && node.contentEditable === 'false'
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT,
  );
  const pieces: Piece[] = [];
  let start = 0;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    // Elements are walked only so that the filter can reject them; they add no text.
    if (!(node instanceof Text)) continue;
    pieces.push({ node, start });
    start += node.length;
  }
  return pieces;
}

function marksIn(paragraph: Element, text: string, pieces: readonly Piece[]): Mark[] {
  // With pieces that start at 0 and 3, offset 2 lies in the first and offset 3 in the second.
  const pieceAt = (offset: number) => pieces.findLast(({ start }) => start <= offset);
  const localeAt = (offset: number) => {
    // Only a language set on the paragraph or within it counts; one from further out gives
    // undefined.
    const element = pieceAt(offset)?.node.parentElement?.closest<HTMLElement>('[lang]');
    return element && paragraph.contains(element) ? element.lang : undefined;
  };
  return Array.from(misspellings(text, localeAt), (misspelling) => {
    // The end is exclusive, so the last letter decides the piece. A word from 0 to 3 ends in the
    // piece that holds offset 2, not in one that starts at 3.
    const [first, last] = [pieceAt(misspelling.start), pieceAt(misspelling.end - 1)];
    const range = new StaticRange({
      startContainer: first?.node ?? paragraph,
      startOffset: misspelling.start - (first?.start ?? 0),
      endContainer: last?.node ?? paragraph,
      endOffset: misspelling.end - (last?.start ?? 0),
    });
    return { ...misspelling, range };
  });
}

/** Whether a place lies within a marked word. Text that was changed since may no longer have the word. */
function holds(
  { startContainer, startOffset, endContainer, endOffset }: StaticRange,
  node: Node,
  offset: number,
): boolean {
  // A StaticRange doesn't follow changes to the page, and setStart or setEnd would throw for an
  // offset beyond the end of its node.
  const isThere = (end: Node, at: number) => end.isConnected && at <= (end.textContent?.length ?? 0);
  if (!isThere(startContainer, startOffset) || !isThere(endContainer, endOffset)) return false;
  const range = document.createRange();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  // Both ends count as inside, so a caret right behind the last letter still holds the word.
  return range.isPointInRange(node, offset);
}

function underline(name: string, ranges: readonly StaticRange[]): void {
  if (ranges.length > 0) CSS.highlights.set(name, new Highlight(...ranges));
  else CSS.highlights.delete(name);
}

/** Underlines words that are spelt wrongly, and offers what was probably meant when one is clicked on. */
export class SpellingMarks {
  readonly #text: ProofedText;
  readonly #checked = new Map<Element, Checked>();
  /** The paragraph with the caret. Its marks stand apart, as they change with every letter. */
  #writing: Element | null = null;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(text: ProofedText) {
    this.#text = text;
    new MutationObserver(() => {
      // Without this the marks would be gone until the next pause.
      if (this.#checked.size > 0) this.#followCaret();
      this.#soon();
    }).observe(text.root, { childList: true, characterData: true, subtree: true });
    document.addEventListener(
      'selectionchange',
      rafThrottle(() => this.#followCaret()),
    );
    // The texts may be the same as before while the verdict on their words is not, and #check
    // would keep the old marks. Emptying the map makes it look at each paragraph again.
    const checkAnew = () => {
      this.#checked.clear();
      this.#soon();
    };
    bus.on('lexicon-loaded', checkAnew);
    spell.refreshSoon = checkAnew;
    this.#soon();
  }

  #soon(): void {
    // Each call starts the wait again, so the full check runs only after 300 ms without another.
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => this.#checkAll(), PAUSE_MS);
  }

  #checkAll(): void {
    const { root, paragraphs, isOn } = this.#text;
    // When checking is off the set is empty: all results are dropped, and the calls below remove
    // both highlights.
    const all = new Set(isOn() ? root.querySelectorAll(paragraphs) : []);
    for (const paragraph of this.#checked.keys()) if (!all.has(paragraph)) this.#checked.delete(paragraph);
    for (const paragraph of all) this.#check(paragraph);
    this.#underlineOthers();
    this.#underlineWriting();
  }

  #check(paragraph: Element): void {
    const pieces = piecesOf(paragraph);
    const text = pieces.map(({ node }) => node.data).join('');
    const first = pieces[0]?.node;
    const before = this.#checked.get(paragraph);
    // The first node is compared as well, because a paragraph that was drawn anew can have the
    // same text in other nodes, and the old ranges would point to nodes that are gone.
    if (before?.text !== text || before.first !== first)
      this.#checked.set(paragraph, { text, first, marks: marksIn(paragraph, text, pieces) });
  }

  #followCaret(): void {
    const { focusNode } = document.getSelection() ?? {};
    const element = focusNode instanceof Element ? focusNode : focusNode?.parentElement;
    const paragraph = element?.closest(this.#text.paragraphs) ?? null;
    const hasMoved = paragraph !== this.#writing;
    this.#writing = paragraph;
    // The map is empty before the first check and after one with checking off; moving the caret
    // must not bring marks then.
    if (paragraph && this.#checked.size > 0 && this.#text.root.contains(paragraph)) this.#check(paragraph);
    // The other paragraphs' marks are gathered again only when the caret has changed paragraphs,
    // not with each letter. #writing has to be set by now, as both methods read it.
    if (hasMoved) this.#underlineOthers();
    this.#underlineWriting();
  }

  #underlineOthers(): void {
    const marks = [...this.#checked].flatMap(([paragraph, checked]) =>
      paragraph === this.#writing ? [] : checked.marks,
    );
    underline(
      'misspelt',
      marks.map(({ range }) => range),
    );
  }

  #underlineWriting(): void {
    const marks = (this.#writing && this.#checked.get(this.#writing)?.marks) ?? [];
    const { isCollapsed, focusNode, focusOffset = 0 } = document.getSelection() ?? {};
    // The word that is just being written isn't wrong yet.
    const isWritten = (range: StaticRange) => isCollapsed && focusNode && holds(range, focusNode, focusOffset);
    underline(
      'misspelt-here',
      marks.flatMap(({ range }) => (isWritten(range) ? [] : [range])),
    );
  }

  /** What a right click on a marked word offers. */
  entriesAt({ clientX, clientY }: MouseEvent): MenuEntry[] {
    const caret = document.caretPositionFromPoint(clientX, clientY);
    const mark = [...this.#checked.values()]
      .flatMap(({ marks }) => marks)
      .find(({ range }) => caret && holds(range, caret.offsetNode, caret.offset));
    // Also the way out when the point has no caret position, since nothing matches then.
    if (!mark) return [];
    const { word, list, range } = mark;
    const suggestions = spell
      .suggest(word, list, 5)
      .map((text): MenuEntry => ({ label: text, raw: true, bold: true, run: () => this.#text.replace(range, text) }));
    const ignore = () => {
      spell.ignoreAll(word);
      spell.refreshSoon();
    };
    return [
      ...(suggestions.length > 0 ? suggestions : [{ label: '(no suggestions)', disabled: true }]),
      '-',
      { label: '&Ignore All', run: ignore },
      { label: '&Add to Dictionary', run: () => spell.addWord(word) },
      '-',
    ];
  }
}
