import type { WordPoint, WordRunProps, WrennalPage } from '../../suite/contract.ts';
import { bus } from '../../suite/core/bus.ts';
import { domOf, pointAtDom } from '../layout/points.ts';
import type { PageView } from '../layout/view.ts';
import { cascadeOf } from '../model/cascade.ts';
import { compare, paragraphOf, type Point, type Selection } from '../model/places.ts';
import { ilen, sliceRuns } from '../model/text.ts';
import type { OpenFile } from '../open-file.ts';
import { formatText, replaceText, stretches } from './text-changes.ts';

/** `ed` of `L`: the selection, and what is typed and formatted in it. */
export class Editor {
  readOnly = false;
  private readonly file: OpenFile;
  private readonly view: PageView;

  constructor(file: OpenFile, view: PageView) {
    this.file = file;
    this.view = view;
    document.addEventListener('selectionchange', () => this.readSelection());
    // The page shows the document, so a change is made there first.
    view.root.addEventListener('beforeinput', (event) => event.preventDefault());
  }

  private readSelection(): void {
    const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection() ?? {};
    if (!anchorNode || !focusNode || !this.view.root.contains(focusNode)) return;
    const [a, f] = [pointAtDom(anchorNode, anchorOffset ?? 0), pointAtDom(focusNode, focusOffset ?? 0)];
    if (!a || !f) return;
    this.file.history.select({ a, f });
    bus.emit('sel');
  }

  select(selection: Selection, { focus = true } = {}): void {
    this.file.history.select(selection);
    const [a, f] = [domOf(this.view.root, selection.a), domOf(this.view.root, selection.f)];
    if (a && f) document.getSelection()?.setBaseAndExtent(a.node, a.offset, f.node, f.offset);
    if (focus) this.view.root.focus({ preventScroll: true });
    bus.emit('sel');
  }

  private contractPoint({ key, o }: Point): WordPoint {
    const p = paragraphOf(this.file.content, key);
    if (!p) throw new Error('The selected text is gone');
    return { p, o };
  }

  get sel(): { f: WordPoint } | null {
    const { selection } = this.file.history;
    return selection && { f: this.contractPoint(selection.f) };
  }

  /** The selection's ends in the order of the text. */
  ends(): [Point, Point] | null {
    const { selection } = this.file.history;
    if (!selection) return null;
    const { a, f } = selection;
    return (compare(this.file.content, a, f) ?? 0) <= 0 ? [a, f] : [f, a];
  }

  range(): [WordPoint, WordPoint] {
    const ends = this.ends();
    if (!ends) throw new Error('Nothing is selected');
    return [this.contractPoint(ends[0]), this.contractPoint(ends[1])];
  }

  collapsed(): boolean {
    const { selection } = this.file.history;
    return !selection || (selection.a.key === selection.f.key && selection.a.o === selection.f.o);
  }

  /** Leaves so many characters at both ends out of the selection; a paragraph's end is one of them. */
  narrow(before: number, after: number): void {
    const ends = this.ends();
    if (!ends) return;
    const doc = this.file.content;
    const all = stretches(doc, ends[0], ends[1]);
    const step = (from: Point, count: number, list: typeof all, isForward: boolean): Point => {
      let left = count;
      for (const { p, start, end } of list) {
        if (left <= end - start) return { key: p.key, o: isForward ? start + left : end - left };
        left -= end - start + 1;
      }
      return from;
    };
    const a = step(ends[0], before, all, true);
    this.select({ a, f: step(ends[1], after, all.toReversed(), false) }, { focus: false });
  }

  /** The settings of the text before the caret, which what is typed takes on. */
  curRun(): WordRunProps {
    const ends = this.ends();
    const doc = this.file.content;
    const p = ends && paragraphOf(doc, ends[0].key);
    if (!ends || !p) return doc.styles.defaults.rPr;
    let at = 0;
    const item = p.runs.find((run) => {
      at += ilen(run);
      return ilen(run) > 0 && at >= Math.max(1, ends[0].o + (this.collapsed() ? 0 : 1));
    });
    return item ? cascadeOf(doc).run(p, item) : cascadeOf(doc).mark(p);
  }

  uniformRun: WrennalPage['ed']['uniformRun'] = (key) => {
    const [from, to] = this.ends() ?? [];
    if (!from || !to || this.collapsed()) return this.curRun()[key];
    const doc = this.file.content;
    const values = new Set(
      stretches(doc, from, to).flatMap(({ p, start, end }) =>
        sliceRuns(p.runs, start, end).flatMap((item) => (ilen(item) > 0 ? [cascadeOf(doc).run(p, item)[key]] : [])),
      ),
    );
    return values.size === 1 ? Array.from(values)[0] : undefined;
  };

  formatRun(props: WordRunProps, label: string): void {
    const ends = this.ends();
    if (!ends || this.readOnly) return;
    const doc = formatText(this.file.content, ends[0], ends[1], props);
    this.file.history.commit({ label, doc, selection: this.file.history.selection });
  }

  insertTextAt(text: string, label: string): void {
    const ends = this.ends();
    if (!ends || this.readOnly) return;
    const { doc, end } = replaceText(this.file.content, ends[0], ends[1], text);
    this.file.history.commit({ label, doc, selection: { a: end, f: end } });
    this.select({ a: end, f: end });
  }
}
