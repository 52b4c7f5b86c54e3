import type { ChartObject, DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { createChart } from '../../suite/charts/chart.ts';
import { chartIn, homeOf } from '../../suite/charts/document-charts.ts';
import type { ChartRecord } from '../../suite/charts/model.ts';
import { turnObjects } from '../../suite/drawing/edit/arrange.ts';
import { DrawingEditor } from '../../suite/drawing/edit/editor.ts';
import type { DrawingTool } from '../../suite/drawing/edit/tools.ts';
import { SharedObjects } from '../../suite/drawing/exchange/shared-objects.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import { boundsOf } from '../../suite/drawing/placement.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { refresh } from '../../suite/ui/commands.ts';
import { menuOpen } from '../../suite/ui/menus.ts';
import type { FoundObject, ShownPage } from '../layout/view.ts';
import { pt } from '../layout/units.ts';
import { type DrawingItem, type FloatPlace, type Item, newKey, type TextBox } from '../model/blocks.ts';
import { changeParagraph, paragraphOf } from '../model/places.ts';
import { ilen } from '../model/text.ts';
import { boxOf, paragraphsOf } from './drawing-text.ts';
import type { Editor } from './editor.ts';
import { objectsIn } from './fragments.ts';
import type { TextPointer } from './pointer.ts';
import { withItems } from './runs.ts';

/** A drawing by its anchor and its number. */
interface Chosen {
  key: number;
  id: string;
}

/** How text goes around a drawing. */
export type Wrapping = 'inline' | 'square' | 'topBottom' | 'behind' | 'front';

/** Of what comes from slides and sheets, in points. */
const WIDEST = 450;

const GAP = { top: 0, right: 9, bottom: 0, left: 9 };

/** Selects, moves and reshapes pictures, shapes and text boxes, which stand in the line or beside the text. */
export class ObjectLayer {
  private readonly editor: Editor;
  /** Lies over the page of what is selected. */
  private readonly sheet = document.createElement('div');
  private readonly layer = document.createElement('div');
  private drawing: Drawing | null = null;
  private objects: DrawingEditor | null = null;
  private shown: ShownPage | null = null;
  /** Several are on one page. */
  private chosen: readonly Chosen[] = [];
  private hidden: readonly Element[] = [];
  private readonly shared = new SharedObjects();

  constructor(editor: Editor, pointer: TextPointer) {
    this.editor = editor;
    const { root } = editor.view;
    this.sheet.className = 'objects';
    this.sheet.append(this.layer);
    pointer.takes.push((event) => this.press(event));
    root.addEventListener('keydown', (event) => this.key(event), { capture: true });
    root.addEventListener(
      'beforeinput',
      (event) => {
        if (this.chosen.length === 0) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      { capture: true },
    );
  }

  /* --------------------------------------------------------------- selection */

  private find(chosen: readonly Chosen[] = this.chosen): (FoundObject & Chosen)[] {
    return chosen.flatMap((one) => {
      const found = this.editor.view.findObject(one.id, one.key);
      return found ? [{ ...found, ...one }] : [];
    });
  }

  /** The selected drawings, of which the first was chosen first. */
  get items(): DrawingItem[] {
    return this.find().map(({ item }) => item);
  }

  get selected(): DrawingItem | undefined {
    return this.items[0];
  }

  /** As the page's layer has it: with its place on the page, in points. */
  private placed({ item: { object }, x, y }: FoundObject): DrawingObject {
    return edited(object, { x: pt(x), y: pt(y) });
  }

  private open(shown: ShownPage): DrawingEditor {
    const { view } = this.editor;
    this.objects?.close();
    this.drawing?.close();
    this.shown = shown;
    this.place(shown);
    // Beside the text, since nothing in the layer is written by the keyboard.
    view.sizer.append(this.sheet);
    const drawing = new Drawing(this.layer, view.surroundingsOn(shown));
    this.drawing = drawing;
    this.objects = new DrawingEditor({
      drawing,
      objects: () => this.find().map((found) => this.placed(found)),
      change: (label, objects, joins) => this.change(label, objects, joins),
      page: () => ({ x: 0, y: 0, w: pt(shown.page.width), h: pt(shown.page.height) }),
      readOnly: () => this.editor.readOnly,
      selected: () => this.follow(),
      editText: (object) => this.editText(object),
      open: (object) => this.openObject(object),
    });
    return this.objects;
  }

  private place({ left, top, page: { width, height } }: ShownPage): void {
    const scale = this.editor.view.scale();
    Object.assign(this.sheet.style, {
      left: `${left * scale}px`,
      top: `${top * scale}px`,
      width: `${width}px`,
      height: `${height}px`,
      transform: `scale(${scale})`,
    });
  }

  /** Selects a drawing of a paragraph. */
  select(key: number, id: string): boolean {
    return this.selectAll([{ key, id }]);
  }

  private selectAll(chosen: readonly Chosen[]): boolean {
    this.clear();
    const [first, ...others] = this.find(chosen);
    if (!first) return false;
    const { shown, key, item } = first;
    this.chosen = [first, ...others.filter((other) => other.shown === shown)].map(({ key, id }) => ({ key, id }));
    const objects = this.open(shown);
    this.hide();
    objects.update();
    objects.select(this.chosen.map(({ id }) => id));
    // The caret is where the drawing is anchored, so that copying takes it along.
    const runs = paragraphOf(this.editor.doc, key)?.runs ?? [];
    const at = runs.slice(0, runs.indexOf(item)).reduce((sum, each) => sum + ilen(each), 0);
    this.editor.select({ a: { key, o: at }, f: { key, o: at + ilen(item) } });
    this.editor.view.root.classList.add('has-object');
    refresh();
    return true;
  }

  /** Of several, the layer may have let some go. */
  private follow(): void {
    const ids = this.objects?.ids ?? new Set();
    const left = this.chosen.filter(({ id }) => ids.has(id));
    if (left.length > 0 && left.length < this.chosen.length) {
      this.chosen = left;
      this.hide();
      this.objects?.update();
    }
    refresh();
  }

  clear(): void {
    if (!this.objects) return;
    this.objects.close();
    this.drawing?.close();
    this.objects = null;
    this.drawing = null;
    this.chosen = [];
    this.hide();
    this.shown = null;
    this.sheet.remove();
    this.editor.view.root.classList.remove('has-object');
    refresh();
  }

  /** The page's own pictures of them step back while the layer shows them. */
  private hide(): void {
    const { root } = this.editor.view;
    for (const element of this.hidden) element.classList.remove('edited');
    this.hidden = this.chosen.flatMap(({ key, id }) => {
      const name = CSS.escape(id);
      const own = root.querySelector(`.fl[data-anchor="${key}"][data-object="${name}"]`);
      return own ?? root.querySelector(`.wp[data-key="${key}"] > .ob[data-object="${name}"]`) ?? [];
    });
    for (const element of this.hidden) element.classList.add('edited');
  }

  /** After each change of the document: the drawing may lie elsewhere, or be gone. */
  update(): void {
    if (!this.objects || this.chosen.length === 0) return;
    const all = this.find();
    const [first] = all;
    if (!first) {
      this.clear();
      return;
    }
    if (all.length < this.chosen.length || all.some(({ shown }) => shown.el !== this.shown?.el)) {
      this.selectAll(this.chosen);
      return;
    }
    this.place(first.shown);
    this.hide();
    this.objects.update();
  }

  /** True for a press on a drawing. Text in a box is written like any other. */
  private press(event: MouseEvent): boolean {
    const target = event.target instanceof Element ? event.target : null;
    if (this.sheet.contains(target)) {
      // The text keeps the keyboard.
      event.preventDefault();
      return true;
    }
    const element = target?.closest<HTMLElement>('.fl, .ob');
    const box = target?.closest('.in-box');
    const isText = box && element?.contains(box);
    if (!element || isText || this.editor.view.root.contentEditable === 'false') {
      this.clear();
      return false;
    }
    const key = Number(element.dataset.anchor ?? element.closest<HTMLElement>('.wp')?.dataset.key);
    const id = element.dataset.object ?? '';
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    const before = adds ? this.chosen.filter((other) => other.id !== id) : [];
    if (!this.selectAll([...before, { key, id }])) return false;
    event.preventDefault();
    return true;
  }

  private key(event: KeyboardEvent): void {
    if (!this.objects || this.chosen.length === 0 || event.isComposing || menuOpen()) return;
    if (event.key === 'Escape') {
      this.leave();
      event.preventDefault();
      event.stopPropagation();
    } else if (this.objects.key(event)) event.stopPropagation();
  }

  /** Back to the text, behind the drawing's anchor. */
  private leave(): void {
    const { selection } = this.editor;
    this.clear();
    if (selection) this.editor.select({ a: selection.f, f: selection.f });
  }

  /* ----------------------------------------------------------------- changes */

  private change(label: string, objects: readonly DrawingObject[], joins?: string): void {
    const all = this.find();
    if (all.length === 0) {
      const [made] = objects;
      if (made) this.add(made, label);
      return;
    }
    const next = all.map((found) => {
      const object = objects.find(({ id }) => id === found.id);
      return [found, object ? this.moved(found, object) : null] as const;
    });
    this.replace(label, new Map(next), joins);
  }

  /** The item with a changed object. One in the line keeps its place there, whatever was dragged. */
  private moved(found: FoundObject, next: DrawingObject): DrawingItem {
    const { item } = found;
    const { x, y } = item.object;
    const object = edited(next, { x, y });
    if (!item.float) return edited(item, { object });
    const [dx, dy] = [next.x - pt(found.x), next.y - pt(found.y)];
    const isMoved = Math.abs(dx) + Math.abs(dy) > 0.05;
    return edited(item, { object, ...(isMoved && { float: this.shifted(found, next, dx, dy) }) });
  }

  private shifted({ item: { float }, shown }: FoundObject, next: DrawingObject, dx: number, dy: number): FloatPlace {
    const anchor = this.editor.view.anchorOn(shown, next.y);
    const place = float ?? { x: { from: 'column' }, y: { from: 'paragraph' }, wrap: 'none', gap: GAP };
    // What was aligned is from now on where it was put.
    const axis = (own: FloatPlace['x'], by: number, at: number, from: string) => {
      if (own.at !== undefined && !own.align) return { from: own.from, at: own.at + by };
      return { from, at };
    };
    return {
      ...place,
      x: axis(place.x, dx, next.x - pt(anchor?.left ?? 0), 'column'),
      y: axis(place.y, dy, next.y, 'page'),
    };
  }

  /** Puts others in the place of drawings, as one edit. Null takes one away. */
  private replace(label: string, next: ReadonlyMap<FoundObject & Chosen, DrawingItem | null>, joins?: string): void {
    const { editor } = this;
    if (editor.readOnly) return;
    const doc = Array.from(next).reduce(
      (now, [{ key, item: old }, made]) =>
        changeParagraph(now, key, (p) => ({
          ...p,
          runs: p.runs.flatMap((item): Item[] => (item === old ? (made ? [made] : []) : [item])),
        })),
      editor.doc,
    );
    editor.file.history.commit({ label, doc, selection: editor.clamped(doc), ...(joins !== undefined && { joins }) });
    if (!next.values().some((made) => made !== null)) this.leave();
  }

  private changeAll(label: string, change: (found: FoundObject) => DrawingItem | null): void {
    const all = this.find();
    if (all.length > 0) this.replace(label, new Map(all.map((found) => [found, change(found)])));
  }

  /** Changes the selected drawings. */
  edit(label: string, change: (object: DrawingObject) => DrawingObject): void {
    this.changeAll(label, ({ item }) => edited(item, { object: change(item.object) }));
  }

  remove(label = 'Delete'): void {
    this.changeAll(label, () => null);
  }

  turn(degrees: number): void {
    this.edit('Rotate', (object) => turnObjects([object], new Set([object.id]), degrees)[0] ?? object);
  }

  crop(): void {
    this.objects?.startCutting();
  }

  /** What the next drag on the page in view draws. */
  draw(tool: DrawingTool): void {
    this.clear();
    const { view } = this.editor;
    const shown = view.pages[view.pageInView()];
    if (!shown) return;
    this.open(shown).setTool(tool);
    refresh();
  }

  get isDrawing(): boolean {
    return this.objects?.tool !== null && this.objects !== null;
  }

  private nextId(): string {
    return String(Math.max(0, ...Array.from(objectsIn(this.editor.doc), ({ id }) => Number(id) || 0)) + 1);
  }

  /** A new drawing in front of the text, anchored to the paragraph that it lies on. */
  private add(made: DrawingObject, label: string): void {
    const { editor, shown } = this;
    const anchor = shown && editor.view.anchorOn(shown, (made.y * 4) / 3);
    if (!anchor) return;
    const id = this.nextId();
    const float: FloatPlace = {
      wrap: 'none',
      x: { from: 'column', at: made.x - pt(anchor.left) },
      y: { from: 'paragraph', at: made.y - pt(anchor.top) },
      gap: GAP,
    };
    const object = withContent({ ...made, id, x: 0, y: 0 });
    const item: DrawingItem = { t: 'drawing', object, float, rPr: {} };
    const doc = changeParagraph(editor.doc, anchor.key, (p) => ({ ...p, runs: withItems(p.runs, 0, [item]) }));
    editor.file.history.commit({ label, doc, selection: editor.clamped(doc) });
    const isText = object.kind === 'shape' && object.textBox;
    // The drawing editor still finishes what it has drawn.
    setTimeout(() => {
      if (isText) this.editText(object);
      else this.select(anchor.key, id);
    });
  }

  /** Lets text run around the selected drawings in another way. */
  wrap(wrapping: Wrapping): void {
    this.changeAll('Text Wrapping', (found) => this.wrapped(found, wrapping));
  }

  private wrapped({ item, shown, x, y }: FoundObject, wrapping: Wrapping): DrawingItem {
    const { float, ...inLine } = item;
    if (wrapping === 'inline') return editedFrom(inLine, item);
    const anchor = this.editor.view.anchorOn(shown, y) ?? { left: 0, top: 0 };
    const place: FloatPlace = float ?? {
      wrap: 'none',
      x: { from: 'column', at: pt(x - anchor.left) },
      y: { from: 'paragraph', at: 0 },
      gap: GAP,
    };
    const { behind: _, ...free } = place;
    const isFree = wrapping === 'behind' || wrapping === 'front';
    const next = {
      ...free,
      wrap: isFree ? ('none' as const) : wrapping,
      ...(wrapping === 'behind' && { behind: true }),
    };
    return edited(item, { float: next });
  }

  get wrapping(): Wrapping | undefined {
    const item = this.selected;
    if (!item) return undefined;
    const { float } = item;
    if (!float) return 'inline';
    if (float.wrap === 'none') return float.behind ? 'behind' : 'front';
    return float.wrap === 'topBottom' ? 'topBottom' : 'square';
  }

  /* --------------------------------------------------------------- clipboard */

  /** Offers the selected drawings to the suite's other windows, and gives their token. */
  share(data: DataTransfer): string {
    const { doc } = this.editor;
    const chart = (object: ChartObject) => {
      const pkg = homeOf(object, doc.source.pkg);
      const known = pkg && object.part ? chartIn(pkg, object.part, doc.theme) : null;
      return { chart: object.chart ?? known, pkg };
    };
    const text = (content: unknown) => paragraphsOf(doc, (content as TextBox).blocks);
    const around = this.shown ? this.editor.view.surroundingsOn(this.shown) : {};
    const objects = this.find().map((found) => this.placed(found));
    return this.shared.copy(objects, { around, chart, text }, { data });
  }

  /** Puts drawings at the caret that were copied in another window. False when nobody has them any more. */
  async pasteShared(token: string): Promise<boolean> {
    // Tables are part of the text, and come as such.
    const found = (await this.shared.ask(token))?.filter(({ kind }) => kind !== 'table') ?? [];
    if (found.length === 0) return false;
    const { theme } = this.editor.doc;
    let id = Number(this.nextId());
    const numbered = (object: DrawingObject): DrawingObject => {
      const own = { ...object, id: String(id++) };
      if (own.kind === 'group') return { ...own, items: own.items.map(numbered) };
      return own.kind === 'shape' && own.text ? { ...own, content: boxOf(own.text, theme) } : own;
    };
    const { x, y, w } = boundsOf(found);
    // What is wider than a page's text is made smaller.
    const scale = Math.min(1, WIDEST / w);
    const items = found.map((object) => {
      const made = { ...numbered(object), x: 0, y: 0, w: object.w * scale, h: object.h * scale };
      if (found.length === 1) return { t: 'drawing' as const, object: made };
      // Several keep their places to one another.
      const across = { from: 'column', at: (object.x - x) * scale };
      const down = { from: 'paragraph', at: (object.y - y) * scale };
      return { t: 'drawing' as const, object: made, float: { wrap: 'none' as const, x: across, y: down, gap: GAP } };
    });
    this.editor.insert('Paste', (look) => items.map((item) => ({ ...item, ...look })));
    return true;
  }

  /* ----------------------------------------------------------- what is inside */

  private editText(object: DrawingObject): void {
    if (object.kind !== 'shape') return;
    const content = object.content as TextBox | undefined;
    if (!content && this.selected) this.edit('Text', (old) => withContent(old));
    const now = content ?? ((this.selected?.object as Shape | undefined)?.content as TextBox | undefined);
    const p = now?.blocks.find(({ t }) => t === 'p');
    this.clear();
    if (p) this.editor.select({ a: { key: p.key, o: 0 }, f: { key: p.key, o: 0 } });
  }

  private openObject(object: DrawingObject): void {
    if (object.kind === 'chart') this.editChart(object);
  }

  /** The chart dialog for the selected chart, or for a new one in the line. */
  editChart(object?: ChartObject): void {
    const { doc } = this.editor;
    const pkg = object ? homeOf(object, doc.source.pkg) : null;
    const known =
      object &&
      ((object.chart as ChartRecord | undefined) ??
        (pkg && object.part ? chartIn(pkg, object.part, doc.theme) : undefined));
    const size = { w: object?.w ?? 360, h: object?.h ?? 220 };
    createChart(() => doc.theme).edit({ ...(known && { chart: known }), ...size }, (chart) => {
      if (object) {
        this.edit('Chart', (old) => (old.kind === 'chart' ? edited(old, { chart }) : old));
        return;
      }
      const id = this.nextId();
      const made: ChartObject = { kind: 'chart', id, name: `Chart ${id}`, x: 0, y: 0, ...size, part: '', chart };
      this.editor.insert('Insert Chart', (look) => [{ t: 'drawing', object: made, ...look }]);
    });
  }
}

/** Shapes hold text as documents do. In a coloured one it stands white in the middle. */
function withContent<T extends DrawingObject>(object: T): T {
  if (object.kind !== 'shape' || object.content) return object;
  const isPlain = object.textBox === true;
  const rPr = isPlain ? {} : { color: 'FFFFFF' };
  const pPr = isPlain ? {} : { align: 'center' as const, rPr };
  const content: TextBox = { t: 'box', blocks: [{ t: 'p', key: newKey(), pPr, runs: [] }] };
  const line =
    isPlain && !object.line
      ? { line: { c: '#000000', w: 0.5, dash: 'solid' }, fill: { t: 'solid', c: '#FFFFFF', a: 1 } }
      : {};
  return editedFrom({ ...object, ...line, content } as T, object);
}
