import type { PieceKind } from './timeline.ts';

/** The words and letters of texts as elements of their own, which can be animated one by one. */

interface Pieces {
  word: HTMLElement[];
  letter: HTMLElement[];
}

const parted = new WeakMap<Element, Pieces>();
const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

function wrapped(...content: (string | HTMLElement)[]): HTMLElement {
  const element = document.createElement('span');
  element.className = 'show-piece';
  element.append(...content);
  return element;
}

/** Takes a paragraph apart, once. Letters of a word stay on one line. */
function piecesOf(paragraph: Element): Pieces {
  const known = parted.get(paragraph);
  if (known) return known;
  const pieces: Pieces = { word: [], letter: [] };
  const texts: Text[] = [];
  const walker = document.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  for (const text of texts) {
    const parts = text.data.split(/(\s+)/).map((part) => {
      if (!part.trim()) return part;
      const own = Array.from(letters.segment(part), ({ segment }) => wrapped(segment));
      const word = wrapped(...own);
      pieces.letter.push(...own);
      pieces.word.push(word);
      return word;
    });
    text.replaceWith(...parts);
  }
  parted.set(paragraph, pieces);
  return pieces;
}

export const textPieces = (paragraphs: Iterable<Element>, by: PieceKind): HTMLElement[] =>
  [...paragraphs].flatMap((paragraph) => piecesOf(paragraph)[by]);
