/*
 * Finds and replaces text by turning a query into a regular expression and running it over a plain
 * string for each paragraph. Offsets in that string serve directly as places in the document, so
 * each step that prepares it must keep its length. A search goes on from the end of the editor's
 * selection and wraps around, while replacing everything works on the document itself and commits
 * once.
 */
import type { WordHit, WordQuery, WrennalPage } from '../../suite/contract/wrennal.ts';
import type { Paragraph } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { compare, paragraphOf, paragraphsIn, type Point, type Selection } from '../model/places.ts';
import type { Editor } from './editor.ts';
import { signsOf } from './moves.ts';
import { revisionNow } from './reviewer.ts';
import { ordered } from './spans.ts';
import { replaceText } from './text-changes.ts';

export type Query = Pick<WordQuery, 'text' | 'replace' | 'matchCase' | 'wholeWord'>;

/**
 * `end` is the offset behind the last character.
 */
interface Match {
  start: number;
  end: number;
}

/** What a search reads as the same: line ends, and spaces and hyphens that hold words together. */
const plain = (text: string): string => text.replaceAll('\u00a0', ' ').replaceAll('\u2011', '-');

function patternOf({ text, matchCase, wholeWord }: Query): RegExp {
  // An empty pattern would match at every offset.
  if (text === '') throw new Error('empty');
  const escaped = plain(text).replace(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);
  const letter = String.raw`[\p{L}\p{N}_]`;
  // Chinese has no words that could be told by what stands beside them.
  const isWord = (sign: string) => /[\p{L}\p{N}_]/u.test(sign) && !/\p{Script=Han}/u.test(sign);
  // The border is asked for only where the query itself begins with a word character: '(a' gets
  // none in front, but one behind.
  const before = wholeWord && isWord(text.slice(0, 1)) ? `(?<!${letter})` : '';
  const after = wholeWord && isWord(text.slice(-1)) ? `(?!${letter})` : '';
  return new RegExp(before + escaped + after, matchCase ? 'gu' : 'giu');
}

/**
 * Keyed by the paragraph object, so an edit must make a new paragraph for its text to be read
 * again.
 */
const texts = new WeakMap<Paragraph, string>();

/** What a reviewer has deleted is found no more. */
function textOf(p: Paragraph): string {
  let text = texts.get(p);
  if (text === undefined) {
    // Deleted text becomes as many NUL characters, which keeps later offsets right: with 'ab'
    // deleted, 'xaby' reads as x, two NULs, y, and 'xy' isn't found across the gap.
    const runs = p.runs.map((item) =>
      item.del && item.t === 'text' ? { ...item, text: '\0'.repeat(item.text.length) } : item,
    );
    text = plain(signsOf({ runs }));
    texts.set(p, text);
  }
  return text;
}

const matchesIn = (p: Paragraph, pattern: RegExp): Match[] =>
  Array.from(textOf(p).matchAll(pattern), ({ index, 0: found }) => ({ start: index, end: index + found.length }));

/** `find` of `L`: finds and replaces in the main text, with what is selected as the place where it goes on. */
export class Finder implements NonNullable<WrennalPage['find']> {
  wrapped = false;
  private readonly editor: Editor;

  constructor(editor: Editor) {
    this.editor = editor;
  }

  private hit(p: Paragraph, { start, end }: Match): WordHit {
    return { a: { p, o: start }, b: { p, o: end } };
  }

  /** The main text's place at which a search begins. */
  private start(): Point | null {
    const { selection, doc } = this.editor;
    if (!selection) return null;
    const [, to] = ordered(doc, selection);
    const [first] = paragraphsIn(doc.main.blocks);
    // Places that can't be compared with the main text's first paragraph give null, and the search
    // begins at the top.
    return first && compare(doc, { key: first.key, o: 0 }, to) !== undefined ? to : null;
  }

  next = (query: Query): WordHit | null => {
    const pattern = patternOf(query);
    const all = Array.from(paragraphsIn(this.editor.doc.main.blocks, { boxes: true }));
    const from = this.start();
    const at = Math.max(0, from ? all.findIndex(({ key }) => key === from.key) : 0);
    // The starting paragraph comes twice, as matches before the caret are due last. With five
    // paragraphs and `at` 2 the order is 2, 3, 4, 0, 1, 2, and `isPast` holds from the fourth on.
    for (const [i, p] of [...all.slice(at), ...all.slice(0, at + 1)].entries()) {
      const isPast = i >= all.length - at;
      const match = matchesIn(p, pattern).find(({ start }) => i > 0 || !from || start >= from.o);
      if (!match) continue;
      this.wrapped = isPast;
      return this.hit(p, match);
    }
    return null;
  };

  /** Whether exactly one match is selected. */
  private isSelected(doc: Doc, selection: Selection, pattern: RegExp): boolean {
    const [from, to] = ordered(doc, selection);
    const p = paragraphOf(doc, from.key);
    if (!p || from.key !== to.key) return false;
    return matchesIn(p, pattern).some(({ start, end }) => start === from.o && end === to.o);
  }

  replaceOne = (query: Query): WordHit | null => {
    const pattern = patternOf(query);
    const { selection, doc } = this.editor;
    // Without a selected match nothing is replaced and the call just moves on to one. `next` then
    // reads the editor's document and selection afresh.
    if (selection && this.isSelected(doc, selection, pattern)) this.editor.insertTextAt(query.replace ?? '', 'Replace');
    return this.next(query);
  };

  replaceAll = (query: Query): number => {
    const pattern = patternOf(query);
    const { editor } = this;
    if (editor.readOnly) return 0;
    let count = 0;
    let { doc } = editor;
    const revision = revisionNow(doc);
    // Walks the paragraphs of the document as it was at the start, while `doc` moves on; the keys
    // link the two.
    for (const p of paragraphsIn(doc.main.blocks, { boxes: true })) {
      // From the last one on, so that the places of the others stay.
      for (const { start, end } of matchesIn(p, pattern).toReversed()) {
        const match = { a: { key: p.key, o: start }, f: { key: p.key, o: end } };
        ({ doc } = replaceText(doc, match, query.replace ?? '', revision ? { revision } : {}));
        count++;
      }
    }
    // One commit covers all replacements, and none is made when nothing was found.
    if (count > 0) editor.file.history.commit({ label: 'Replace All', doc, selection: editor.clamped(doc) });
    return count;
  };
}
