import { bus } from '../core/bus.ts';
import type { MenuEntry } from '../contract.ts';
import { type Misspelling, misspellings } from './words.ts';
import { spell } from './spelling.ts';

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

const NAME = 'misspelt';
const PAUSE_MS = 300;

/** The text nodes that one can write in, and where each begins in the paragraph's text. */
function piecesOf(paragraph: Element): { node: Text; start: number }[] {
  const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node instanceof HTMLElement && node.contentEditable === 'false'
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT,
  );
  const pieces: { node: Text; start: number }[] = [];
  let start = 0;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!(node instanceof Text)) continue;
    pieces.push({ node, start });
    start += node.length;
  }
  return pieces;
}

function marksIn(paragraph: Element): Mark[] {
  const pieces = piecesOf(paragraph);
  const pieceAt = (offset: number) => pieces.findLast(({ start }) => start <= offset);
  const text = pieces.map(({ node }) => node.data).join('');
  const localeAt = (offset: number) => {
    const element = pieceAt(offset)?.node.parentElement?.closest<HTMLElement>('[lang]');
    return element && paragraph.contains(element) ? element.lang : undefined;
  };
  return Array.from(misspellings(text, localeAt), (misspelling) => {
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
  const isThere = (end: Node, at: number) => end.isConnected && at <= (end.textContent?.length ?? 0);
  if (!isThere(startContainer, startOffset) || !isThere(endContainer, endOffset)) return false;
  const range = document.createRange();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  return range.isPointInRange(node, offset);
}

/** Underlines words that are spelt wrongly, and offers what was probably meant when one is clicked on. */
export class SpellingMarks {
  readonly #text: ProofedText;
  #marks = new Map<Element, readonly Mark[]>();
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(text: ProofedText) {
    this.#text = text;
    new MutationObserver(() => this.#keepUp()).observe(text.root, {
      childList: true,
      characterData: true,
      subtree: true,
    });
    document.addEventListener('selectionchange', () => this.#soon());
    bus.on('lexicon-loaded', () => this.#soon());
    spell.refreshSoon = () => this.#soon();
    this.#soon();
  }

  #soon(): void {
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => this.#checkAll(), PAUSE_MS);
  }

  /** The paragraph that is written in is drawn anew with every letter, and its marks are not to flicker. */
  #keepUp(): void {
    const { focusNode } = document.getSelection() ?? {};
    const element = focusNode instanceof Element ? focusNode : focusNode?.parentElement;
    const paragraph = element?.closest(this.#text.paragraphs);
    if (paragraph && this.#marks.size > 0 && this.#text.root.contains(paragraph)) {
      this.#marks.set(paragraph, marksIn(paragraph));
      this.#show();
    }
    this.#soon();
  }

  #checkAll(): void {
    const { root, paragraphs, isOn } = this.#text;
    const all = isOn() ? [...root.querySelectorAll(paragraphs)] : [];
    this.#marks = new Map(all.map((paragraph) => [paragraph, marksIn(paragraph)]));
    this.#show();
  }

  #show(): void {
    const selection = document.getSelection();
    const caret = selection?.isCollapsed ? selection.focusNode : null;
    const ranges = [...this.#marks.values()]
      .flat()
      // The word that is just being written isn't wrong yet.
      .filter(({ range }) => !caret || !holds(range, caret, selection?.focusOffset ?? 0))
      .map(({ range }) => range);
    if (ranges.length > 0) CSS.highlights.set(NAME, new Highlight(...ranges));
    else CSS.highlights.delete(NAME);
  }

  /** What a right click on a marked word offers. */
  entriesAt({ clientX, clientY }: MouseEvent): MenuEntry[] {
    const caret = document.caretPositionFromPoint(clientX, clientY);
    const mark = [...this.#marks.values()]
      .flat()
      .find(({ range }) => caret && holds(range, caret.offsetNode, caret.offset));
    if (!mark) return [];
    const { word, list, range } = mark;
    const suggestions = spell.suggest(word, list, 5).map((text): MenuEntry => ({
      label: text,
      raw: true,
      bold: true,
      run: () => this.#text.replace(range, text),
    }));
    return [
      ...(suggestions.length > 0 ? suggestions : [{ label: '(no suggestions)', disabled: true }]),
      '-',
      {
        label: '&Ignore All',
        run: () => {
          spell.ignoreAll(word);
          this.#soon();
        },
      },
      { label: '&Add to Dictionary', run: () => spell.addWord(word) },
      '-',
    ];
  }
}
