import type { WordPoint, WordRunProps } from '../../suite/contract/wrennal.ts';
import { bus } from '../../suite/core/bus.ts';
import { refresh } from '../../suite/ui/commands.ts';
import { domOf, pointAtDom } from '../layout/points.ts';
import type { PageView } from '../layout/view.ts';
import type { Block, Item, Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc, Style } from '../model/document.ts';
import { paragraphOf, paragraphsIn, type Point, type Selection } from '../model/places.ts';
import type { ParaProps, RunProps } from '../model/props.ts';
import { ilen, plen, sliceRuns, splitRuns } from '../model/text.ts';
import type { OpenFile } from '../open-file.ts';
import { deleteSelection, type Edited } from './deletion.ts';
import { caretBox, type CaretBox } from './lines.ts';
import { revisionNow, tracking } from './reviewer.ts';
import { cellsIn, cellsOf, isCaret, kindOfStory, ordered, type Span, spansBetween, spansOf, storyOf } from './spans.ts';
import { ensureStyles } from './styles.ts';
import {
  caretAt,
  changedProps,
  formatParagraphs,
  formatSpans,
  insertBlocks,
  insertItems,
  replaceText,
  rewordText,
  typedLook,
} from './text-changes.ts';

/** What an edit gives: the next document, and what is selected in it when that is another thing than before. */
export type Change = { doc: Doc; at?: Point; selection?: Selection };

interface ShownSelection {
  a: { node: Node; offset: number };
  f: { node: Node; offset: number };
}

/** The room that is kept between the caret and the window's edge. */
const MARGIN = 24;

/** `ed` of `L`: the selection, and what is typed and formatted in it. */
export class Editor {
  readOnly = false;
  /** An input method is writing into the page, which is left alone until it has finished. */
  isComposing = false;
  /** Settings chosen with nothing selected, for what is typed next. */
  pending: Partial<RunProps> | null = null;
  readonly file: OpenFile;
  readonly view: PageView;
  private shown: ShownSelection | null = null;
  /** The page on which a header is edited, as all pages show it. */
  private sheet: HTMLElement | null = null;
  private marked: Element[] = [];

  constructor(file: OpenFile, view: PageView) {
    this.file = file;
    this.view = view;
    document.addEventListener('selectionchange', () => this.readSelection());
  }

  get doc(): Doc {
    return this.file.content;
  }

  get selection(): Selection | null {
    return this.file.history.selection;
  }

  /* --------------------------------------------------------------- selection */

  /** Takes over what the browser has selected by itself, as a finger's long press does. */
  private readSelection(): void {
    const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = document.getSelection() ?? {};
    if (this.isComposing || !anchorNode || !focusNode || !this.view.root.contains(focusNode)) return;
    const { a: from, f: to } = this.shown ?? {};
    const isOurs =
      from?.node === anchorNode && from.offset === anchorOffset && to?.node === focusNode && to.offset === focusOffset;
    const [a, f] = [pointAtDom(anchorNode, anchorOffset), pointAtDom(focusNode, focusOffset)];
    if (isOurs || !a || !f || !paragraphOf(this.doc, a.key) || !paragraphOf(this.doc, f.key)) return;
    this.setSelection({ a, f });
  }

  private setSelection(selection: Selection): void {
    const isSame = (one: Point, other: Point | undefined) => one.key === other?.key && one.o === other.o;
    if (!isSame(selection.a, this.selection?.a) || !isSame(selection.f, this.selection?.f)) this.pending = null;
    this.file.history.select(selection);
    this.markCells();
    bus.emit('sel');
    refresh();
  }

  /** Selects a stretch of text. Both ends are in one story. */
  select(selection: Selection, { focus = true, reveals = false } = {}): void {
    const { a, f } = selection;
    const isWhole = storyOf(this.doc, a.key) === storyOf(this.doc, f.key);
    this.setSelection(isWhole ? selection : caretAt(a));
    this.show({ focus });
    if (reveals) this.reveal();
  }

  /** The page on which headers are written from now on. */
  enterPage(sheet: HTMLElement | null): void {
    this.sheet = sheet;
  }

  get page(): HTMLElement | null {
    return this.sheet;
  }

  get area(): 'header' | 'footer' | null {
    return (this.view.root.dataset.area as 'header' | 'footer' | undefined) ?? null;
  }

  /** A document that has just been opened is written in from its beginning. */
  begin(): void {
    const first = this.firstPlace();
    this.setArea(null);
    // A page in a frame is not to take the keyboard from the one around it.
    const mayFocus = document.hasFocus() && document.activeElement === document.body;
    if (first && !this.selection) this.select(caretAt(first), { focus: mayFocus });
  }

  /** Where the main text begins. */
  firstPlace(): Point | undefined {
    const [first] = paragraphsIn(this.doc.main.blocks);
    return first && { key: first.key, o: 0 };
  }

  /** Turns to the headers or the footers, or back to the text. */
  setArea(area: 'header' | 'footer' | null, sheet: HTMLElement | null = null): void {
    const { dataset } = this.view.root;
    if (area) dataset.area = area;
    else delete dataset.area;
    this.enterPage(area ? sheet : null);
    refresh();
  }

  private placeOf(point: Point): { node: Node; offset: number } | null {
    const own = this.sheet?.isConnected ? domOf(this.sheet, point) : null;
    const place = own ?? domOf(this.view.root, point);
    if (place || !this.view.paintAt(point)) return place;
    return domOf(this.view.root, point);
  }

  /** Undoing may lead from a header into the text, or back. */
  private followStory(): void {
    if (!this.selection) return;
    const kind = kindOfStory(this.doc, this.selection.f.key);
    const area = kind === 'header' || kind === 'footer' ? kind : null;
    if (area !== this.area) this.setArea(area, this.sheet);
  }

  /** Shows in the page what is selected in the document, after every change of either. */
  show({ focus = false } = {}): void {
    const { selection } = this;
    const { root } = this.view;
    if (this.isComposing) return;
    this.followStory();
    const isActive = root.contains(document.activeElement);
    if (focus && !isActive) root.focus({ preventScroll: true });
    const isElsewhere = !focus && !isActive;
    // Somebody who types into another field sees what was found all the same.
    CSS.highlights.delete('selected');
    if (!selection || (isElsewhere && isCaret(selection))) return;
    const [a, f] = [this.placeOf(selection.a), this.placeOf(selection.f)];
    if (!a || !f) return;
    if (isElsewhere) {
      const range = new StaticRange({
        startContainer: a.node,
        startOffset: a.offset,
        endContainer: f.node,
        endOffset: f.offset,
      });
      CSS.highlights.set('selected', new Highlight(range));
      return;
    }
    this.shown = { a, f };
    const now = document.getSelection();
    const isShown =
      now?.anchorNode === a.node &&
      now.anchorOffset === a.offset &&
      now.focusNode === f.node &&
      now.focusOffset === f.offset;
    if (!isShown) now?.setBaseAndExtent(a.node, a.offset, f.node, f.offset);
    this.markCells();
  }

  /** Chosen cells are marked as a whole. */
  private markCells(): void {
    const range = this.selection && cellsOf(this.doc, this.selection);
    const cells = range ? cellsIn(range) : [];
    const marked = cells.flatMap(({ cell }) => {
      const first = cell.blocks.find(({ t }) => t === 'p');
      const found = first ? this.view.root.querySelectorAll(`.wp[data-key="${first.key}"]`) : [];
      return Array.from(found, (p) => p.closest('.tc')).filter((element) => element !== null);
    });
    for (const element of this.marked) if (!marked.includes(element)) element.classList.remove('chosen');
    for (const element of marked) element.classList.add('chosen');
    this.marked = marked;
    this.view.root.classList.toggle('cells', marked.length > 0);
  }

  caretBox(point = this.selection?.f): CaretBox | null {
    if (!point) return null;
    const own = this.sheet?.isConnected ? caretBox(this.sheet, point) : null;
    return own ?? caretBox(this.view.root, point);
  }

  /** Scrolls no further than it takes to see the caret. */
  reveal(): void {
    const point = this.selection?.f;
    if (!point) return;
    const box = this.caretBox();
    if (!box) {
      this.view.reveal(point);
      this.show();
      return;
    }
    const { scroller } = this.view;
    const { top, bottom, left, right } = scroller.getBoundingClientRect();
    if (box.top < top + MARGIN) scroller.scrollTop -= top + MARGIN - box.top;
    else if (box.bottom > bottom - MARGIN) scroller.scrollTop += box.bottom - bottom + MARGIN;
    if (box.x < left + MARGIN) scroller.scrollLeft -= left + MARGIN - box.x;
    else if (box.x > right - MARGIN) scroller.scrollLeft += box.x - right + MARGIN;
  }

  private contractPoint({ key, o }: Point): WordPoint {
    const p = paragraphOf(this.doc, key);
    if (!p) throw new Error('The selected text is gone');
    return { p, o };
  }

  get sel(): { f: WordPoint } | null {
    const { selection } = this;
    return selection && { f: this.contractPoint(selection.f) };
  }

  /** The selection's ends in the order of the text. */
  ends(): [Point, Point] | null {
    return this.selection && ordered(this.doc, this.selection);
  }

  range(): [WordPoint, WordPoint] {
    const ends = this.ends();
    if (!ends) throw new Error('Nothing is selected');
    return [this.contractPoint(ends[0]), this.contractPoint(ends[1])];
  }

  collapsed(): boolean {
    return !this.selection || isCaret(this.selection);
  }

  spans(): Span[] {
    return this.selection ? spansOf(this.doc, this.selection) : [];
  }

  /** The paragraph that the caret is in. */
  curPara(): Paragraph | undefined {
    return this.selection ? paragraphOf(this.doc, this.selection.f.key) : undefined;
  }

  /** Leaves so many characters at both ends out of the selection. A paragraph's end is one, and deleted text is none. */
  narrow(before: number, after: number): void {
    const ends = this.ends();
    // Cells are taken whole.
    if (!ends || (this.selection && cellsOf(this.doc, this.selection))) return;
    const all = spansBetween(this.doc, ends[0], ends[1]);
    const move = (from: Point, count: number, list: typeof all, isForward: boolean): Point => {
      let left = count;
      for (const { p, start, end } of list) {
        const signs = sliceRuns(p.runs, start, end).flatMap((item) => Array<boolean>(ilen(item)).fill(!item.del));
        for (const [i, counts] of (isForward ? signs : signs.toReversed()).entries()) {
          if (left === 0) return { key: p.key, o: isForward ? start + i : end - i };
          if (counts) left--;
        }
        if (left === 0) return { key: p.key, o: isForward ? end : start };
        left--;
      }
      return from;
    };
    const a = move(ends[0], before, all, true);
    this.select({ a, f: move(ends[1], after, all.toReversed(), false) }, { focus: false });
  }

  /* ------------------------------------------------------------------- looks */

  /** All that is set for the text before the caret, or for the first selected letter. What is typed takes it on. */
  curRun(): WordRunProps & RunProps {
    const ends = this.ends();
    const p = ends && paragraphOf(this.doc, ends[0].key);
    if (!ends || !p) return this.doc.styles.defaults.rPr;
    const cascade = cascadeOf(this.doc);
    if (!this.collapsed()) {
      const [first] = splitRuns(p.runs, ends[0].o, { marks: 'after' })[1].filter((item) => ilen(item) > 0);
      return first ? cascade.run(p, first) : cascade.mark(p);
    }
    const { rPr } = typedLook(this.doc, ends[0]);
    return cascade.run(p, { rPr: { ...rPr, ...this.pending } });
  }

  uniformRun = <Key extends keyof RunProps>(key: Key): RunProps[Key] | undefined => {
    if (this.collapsed()) return this.curRun()[key];
    const cascade = cascadeOf(this.doc);
    const values = new Set<RunProps[Key]>();
    for (const { p, start, end } of this.spans()) {
      for (const item of sliceRuns(p.runs, start, end)) if (ilen(item) > 0) values.add(cascade.run(p, item)[key]);
      if (values.size > 1) return undefined;
    }
    return values.size === 0 ? this.curRun()[key] : Array.from(values)[0];
  };

  /** All that is set for the paragraph at the caret. */
  paragraphLook(): ParaProps {
    const p = this.curPara();
    return p ? cascadeOf(this.doc).paragraph(p) : {};
  }

  /** The value that all selected paragraphs share. */
  uniformParagraph<Key extends keyof ParaProps>(key: Key): ParaProps[Key] | undefined {
    const cascade = cascadeOf(this.doc);
    const values = new Map(
      this.spans().map(({ p }) => [JSON.stringify(cascade.paragraph(p)[key]), cascade.paragraph(p)[key]]),
    );
    return values.size === 1 ? Array.from(values.values())[0] : undefined;
  }

  /** What is selected, as far as another document has it. */
  clamped(doc: Doc): Selection | null {
    const { selection } = this;
    const at = ({ key, o }: Point): Point | undefined => {
      const p = paragraphOf(doc, key);
      return p && { key, o: Math.min(o, plen(p)) };
    };
    const [a, f] = selection ? [at(selection.a), at(selection.f)] : [];
    return a && f ? { a, f } : null;
  }

  /* ------------------------------------------------------------------- edits */

  /** Makes an edit of the selected text as one step that can be undone. False when nothing could be changed. */
  edit(label: string, change: (doc: Doc, selection: Selection) => Change | null, joins?: string): boolean {
    const { selection } = this;
    if (this.readOnly || !selection) return false;
    const made = change(this.doc, selection);
    if (!made || made.doc === this.doc) {
      if (made?.at) this.select(caretAt(made.at), { reveals: true });
      return false;
    }
    // What was chosen for the next letters is in them now.
    this.pending = null;
    const next = made.selection ?? (made.at ? caretAt(made.at) : selection);
    this.file.history.commit({ label, doc: made.doc, selection: next, ...(joins !== undefined && { joins }) });
    this.reveal();
    return true;
  }

  formatRun(props: WordRunProps & Partial<RunProps>, label: string): void {
    // "none" and no value both take a highlight away.
    const changes = props.hl === 'none' ? { ...props, hl: undefined } : props;
    this.formatText(label, () => changes);
  }

  /** Changes the look of the selected text, or of what is typed next. */
  formatText(label: string, change: (rPr: RunProps, item: Pick<Item, 'rPr'>, p: Paragraph) => Partial<RunProps>): void {
    const p = this.curPara();
    if (this.readOnly || !this.selection || !p) return;
    if (this.collapsed() && plen(p) > 0) {
      const { rPr } = typedLook(this.doc, this.selection.f);
      this.pending = { ...this.pending, ...change({ ...rPr, ...this.pending }, { rPr }, p) };
      refresh();
      bus.emit('sel');
      return;
    }
    this.edit(label, (doc, selection) => ({ doc: formatSpans(doc, spansOf(doc, selection), change) }));
  }

  /** Changes the settings of the selected paragraphs. */
  formatPara(change: (pPr: ParaProps, p: Paragraph) => Partial<ParaProps>, label: string): void {
    this.edit(label, (doc, selection) => ({ doc: formatParagraphs(doc, selection, change) }));
  }

  /** Gives the selected paragraphs a style, or the selected text when the style is for text. */
  applyStyle({ id, type }: Style): void {
    if (type === 'character') {
      this.formatText('Style', () => ({ style: id }));
      return;
    }
    const isPlain = id === cascadeOf(this.doc).normal;
    this.edit('Style', (doc, selection) => {
      const styled = ensureStyles(doc, [id]);
      return { doc: formatParagraphs(styled, selection, () => ({ style: isPlain ? undefined : id })) };
    });
  }

  insertTextAt(text: string, label: string): void {
    this.edit(label, (doc, selection) => replaceText(doc, selection, text, tracking(doc)));
  }

  /** Puts another wording in the place of the selected one. */
  rewordTextAt(text: string, label: string): void {
    this.edit(label, (doc, selection) => rewordText(doc, selection, text, tracking(doc)));
  }

  /** Puts items in the place of what is selected, in the look of the text around. */
  insert(label: string, make: (look: { rPr: RunProps }) => readonly Item[]): void {
    this.edit(label, (doc, selection) => {
      const { revision } = tracking(doc);
      const cleared = this.cleared(doc, selection);
      const look = typedLook(cleared.doc, cleared.at);
      const rPr = this.pending ? changedProps(look.rPr, this.pending) : look.rPr;
      const items = make({ rPr }).map((item) => (revision ? { ...item, ins: revision } : item));
      return insertItems(cleared.doc, cleared.at, items);
    });
  }

  /** Puts whole blocks in the place of what is selected. */
  insertBlocks(label: string, blocks: readonly Block[]): void {
    this.edit(label, (doc, selection) => {
      const cleared = this.cleared(doc, selection);
      return insertBlocks(cleared.doc, cleared.at, blocks);
    });
  }

  cleared(doc: Doc, selection: Selection): Edited {
    return isCaret(selection) ? { doc, at: selection.f } : deleteSelection(doc, selection, revisionNow(doc));
  }
}
