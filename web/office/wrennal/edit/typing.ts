import type { Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { compare, paragraphOf, type Point, type Selection } from '../model/places.ts';
import { plen, sliceRuns } from '../model/text.ts';
import { deleteBetween, deleteSelection } from './deletion.ts';
import type { Editor } from './editor.ts';
import { noList } from './lists.ts';
import { neighbour, signsOf, step, type Unit } from './moves.ts';
import { revisionNow, tracking } from './reviewer.ts';
import { isCaret, tableAround } from './spans.ts';
import {
  addParagraph,
  caretAt,
  changedProps,
  insertItems,
  replaceText,
  splitParagraph,
  textItems,
  typedLook,
  withoutBlock,
} from './text-changes.ts';

/** What the keys for letters, Enter, Backspace and Delete mean where the caret is. */
export class Typing {
  private readonly editor: Editor;
  /** Where the last letter was written. What goes on from there is undone together with it. */
  private readonly last = { id: 0, key: 0, o: -1 };

  constructor(editor: Editor) {
    this.editor = editor;
  }

  /** Letters of one word are undone together. */
  private joinOf(at: Point, text: string): string {
    const p = paragraphOf(this.editor.doc, at.key);
    const before = p ? signsOf(p).charAt(at.o - 1) : '';
    const startsWord = /\s/.test(before) && !/^\s/.test(text);
    const goesOn = this.last.key === at.key && this.last.o === at.o;
    if (!goesOn || startsWord || text.length > 1) this.last.id++;
    return `typing/${this.last.id}`;
  }

  type(text: string): void {
    const ends = this.editor.ends();
    if (!ends) return;
    const joins = this.joinOf(ends[0], text);
    const { pending } = this.editor;
    this.editor.edit(
      'Typing',
      (doc, selection) => {
        const tracked = tracking(doc);
        if (isCaret(selection)) {
          const look = typedLook(doc, selection.f);
          const own = pending ? { ...look, rPr: changedProps(look.rPr, pending) } : look;
          const typed = { ...own, ...(tracked.revision && { ins: tracked.revision }) };
          return insertItems(doc, selection.f, textItems(text, typed));
        }
        return replaceText(doc, selection, text, tracked);
      },
      joins,
    );
    const { f } = this.editor.selection ?? {};
    if (f) Object.assign(this.last, f);
  }

  /** An input method is about to write. It would tear paragraphs out of the page together with what is selected. */
  beginComposition(): void {
    this.last.id++;
    if (this.editor.collapsed()) return;
    this.editor.edit(
      'Typing',
      (doc, selection) => deleteSelection(doc, selection, revisionNow(doc)),
      `composed/${this.last.id}`,
    );
  }

  /** Takes over what an input method has written in the place of some text. */
  writeBack(written: Selection, text: string): void {
    const { pending } = this.editor;
    this.editor.file.history.select(written);
    this.editor.edit(
      'Typing',
      (doc) => {
        const look = typedLook(doc, written.f);
        const own = pending ? { ...look, rPr: changedProps(look.rPr, pending) } : look;
        return replaceText(doc, written, text, { look: own, ...tracking(doc) });
      },
      `composed/${this.last.id}`,
    );
    if (this.editor.selection) Object.assign(this.last, this.editor.selection.f);
  }

  /** Ends the paragraph. Enter in an empty item of a list leaves the list. */
  breakParagraph(): void {
    const p = this.editor.curPara();
    if (!p || !this.editor.selection) return;
    const { num } = cascadeOf(this.editor.doc).paragraph(p);
    if (this.editor.collapsed() && plen(p) === 0 && num && num.id !== '0') {
      const { id, level } = num;
      this.editor.formatPara(
        () => (level > 0 ? { num: { id, level: level - 1 } } : noList(this.editor.doc, p)),
        'Numbering',
      );
      return;
    }
    const { f } = this.editor.selection;
    const table = this.editor.collapsed() && f.o === 0 ? tableAround(this.editor.doc, f.key) : undefined;
    const isFirstCell = table?.place.i === 0 && table.place.path.length === 2 && table.row + table.cell === 0;
    const isAtStart = isFirstCell && table.table.rows[0]?.cells[0]?.blocks[0]?.key === f.key;
    this.editor.edit('Typing', (doc, selection) => {
      // Nothing else could get a line above a table that begins the text.
      if (isAtStart) return addParagraph(doc, table.place);
      const { doc: cleared, at } = this.editor.cleared(doc, selection);
      return splitParagraph(cleared, at, tracking(doc));
    });
  }

  /** Where a table ends the text, going on from it makes a paragraph behind it. */
  goBehindTable(): boolean {
    const { selection, doc } = this.editor;
    const around = selection && tableAround(doc, selection.f.key);
    const isLast = around?.place.path.join() === 'main,blocks' && !neighbour(doc, around.table.key, 1);
    if (!isLast) return false;
    return this.editor.edit('Typing', (now) => addParagraph(now, { ...around.place, i: around.place.i + 1 }));
  }

  /** Deletes what is selected, or a letter or word before or behind the caret. */
  delete(direction: 1 | -1, unit: Unit = 'letter'): void {
    if (!this.editor.collapsed()) {
      this.editor.edit('Delete', (doc, selection) => deleteSelection(doc, selection, revisionNow(doc)));
      return;
    }
    const { f } = this.editor.selection ?? {};
    const p = f && paragraphOf(this.editor.doc, f.key);
    if (!f || !p) return;
    if (direction < 0 && f.o === 0 && this.backAtStart(p)) return;
    const to = step(this.editor.doc, f, direction, unit);
    const other = to.key === f.key || this.mayJoin(f, to, direction);
    if (!other) return;
    const goesOn = this.last.key === f.key && this.last.o === f.o;
    if (!goesOn || unit === 'word') this.last.id++;
    this.editor.edit(
      'Delete',
      (doc) => {
        const [from, until] = direction > 0 ? [f, to] : [to, f];
        const revision = revisionNow(doc);
        if (!revision) return deleteBetween(doc, from, until);
        // The caret goes past what stays as deleted.
        return {
          doc: deleteSelection(doc, { a: from, f: until }, revision).doc,
          at: direction > 0 ? this.stayed(doc, from, until) : from,
        };
      },
      `delete/${this.last.id}`,
    );
    const { f: now } = this.editor.selection ?? {};
    if (now) Object.assign(this.last, now);
  }

  /** Behind text that is marked as deleted, or where it was when it went at once. */
  private stayed(doc: Doc, from: Point, until: Point): Point {
    const p = paragraphOf(doc, from.key);
    const own = p && from.key === until.key ? sliceRuns(p.runs, from.o, until.o) : [];
    const author = revisionNow(doc)?.author;
    return own.length > 0 && own.every(({ ins }) => ins?.author === author) ? from : until;
  }

  /** Backspace at a paragraph's start first takes it out of its list, and back from its indent. */
  private backAtStart(p: Paragraph): boolean {
    const { num, ind } = cascadeOf(this.editor.doc).paragraph(p);
    if (num && num.id !== '0') {
      this.editor.formatPara(() => noList(this.editor.doc, p), 'Numbering');
      return true;
    }
    if (!p.pPr.ind?.left && !p.pPr.ind?.first && !p.pPr.ind?.leftChars && !p.pPr.ind?.firstChars) return false;
    const isFirst = Boolean(ind?.first);
    this.editor.formatPara(
      (pPr) => ({ ind: isFirst ? { ...pPr.ind, first: 0, firstChars: undefined } : undefined }),
      'Indent',
    );
    return true;
  }

  /** Paragraphs join within one text or cell. A table before or behind is not torn. */
  private mayJoin(from: Point, to: Point, direction: 1 | -1): boolean {
    const own = tableAround(this.editor.doc, from.key);
    const other = tableAround(this.editor.doc, to.key);
    const isOne = own?.table === other?.table && own?.row === other?.row && own?.cell === other?.cell;
    if (isOne) return compare(this.editor.doc, from, to) !== undefined && to !== from;
    // An empty paragraph beside a table may go, but the one that follows it at the end stays.
    const p = paragraphOf(this.editor.doc, from.key);
    if (!p || own || plen(p) > 0 || !neighbour(this.editor.doc, from.key, direction > 0 ? -1 : 1)) {
      this.editor.select(caretAt(to), { reveals: true });
      return false;
    }
    this.editor.edit('Delete', (doc) => ({ doc: withoutBlock(doc, from.key), at: to }));
    return false;
  }
}
