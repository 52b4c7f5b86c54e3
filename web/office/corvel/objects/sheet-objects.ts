import { deleteObjects } from '../../suite/drawing/edit/arrange.ts';
import { DrawingEditor } from '../../suite/drawing/edit/editor.ts';
import { changeObjects, copiesFor } from '../../suite/drawing/edit/records.ts';
import type { DrawingTool } from '../../suite/drawing/edit/tools.ts';
import type { ChartObject, DrawingObject } from '../../suite/drawing/model.ts';
import { SharedObjects } from '../../suite/drawing/exchange/shared-objects.ts';
import { boundsOf } from '../../suite/drawing/placement.ts';
import { TextEditor, type TextHost } from '../../suite/drawing/text/editor.ts';
import { PX_PER_PT } from '../../suite/core/units.ts';
import type { Rect } from '../../suite/core/geometry.ts';
import { registeredPackage } from '../../suite/package/source-package.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { refresh } from '../../suite/ui/commands.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import type { Grid } from '../grid/grid.ts';
import { anchorFor, type Layer, type SheetDrawing, surroundingsOf } from '../grid/sheet-drawing.ts';
import { hexOf } from '../model/colors.ts';
import type { AnchoredObject } from '../model/drawings.ts';
import type { StyleChange } from '../model/style.ts';
import type { Workspace } from '../workspace.ts';
import { liveChart, withOwnCharts, withoutCells } from './live-charts.ts';
import { alignmentOf, formatted, runChange } from './text-format.ts';

/** Each further copy lies a little beside the one before. */
const STEP = 12;
const CELL_SIZE = 11;

/** Text over cells is as large as theirs. */
function inCellSize(object: DrawingObject): DrawingObject {
  if (object.kind !== 'shape' || !object.text) return object;
  const paragraphs = object.text.paragraphs.map((paragraph) => ({
    ...paragraph,
    endProps: { ...paragraph.endProps, sz: CELL_SIZE },
  }));
  return { ...object, text: { ...object.text, paragraphs } };
}

interface Editors {
  objects: DrawingEditor;
  text: TextEditor;
}

/** No anchor lies above or before the first cell. */
const withinSheet = (object: DrawingObject): DrawingObject =>
  object.x < 0 || object.y < 0 ? edited(object, { x: Math.max(0, object.x), y: Math.max(0, object.y) }) : object;

/** Selecting and editing the objects that lie over the cells. */
export class SheetObjects {
  private readonly workspace: Workspace;
  private readonly grid: Grid;
  private readonly drawing: SheetDrawing;
  private readonly cells: CellEditor;
  /** One pair for each part of the window that scrolls by itself. */
  private readonly editors: Editors[] = [];
  private copied: { token: string; objects: readonly DrawingObject[]; pasted: number } | null = null;
  private readonly shared = new SharedObjects();
  /** Set while the editors select for themselves, or change what they show already. */
  private isOwn = false;
  private charts = '';
  /** Opens what is behind an object, as a chart's data. */
  open: (object: DrawingObject) => void = () => {};
  menu: (event: MouseEvent) => void = () => {};
  insertPictures: (files: readonly File[]) => Promise<void> = async () => {};
  /** Hears that objects were copied, so that cells no longer are. */
  onCopy: () => void = () => {};

  constructor(workspace: Workspace, grid: Grid, drawing: SheetDrawing, cells: CellEditor) {
    this.workspace = workspace;
    this.grid = grid;
    this.drawing = drawing;
    this.cells = cells;
    drawing.onLayer = (layer) => this.edit(layer);
    drawing.onPlace = () => this.refresh();
    workspace.on((event, changes) => {
      if (event !== 'content') {
        if (!this.isOwn) this.select([]);
        if (event === 'book') this.copied = null;
      } else if (!this.isOwn && changes) this.followCells();
    });
  }

  private edit({ clip, drawing }: Layer): void {
    const host: TextHost = {
      drawing,
      objects: () => this.drawing.objects,
      change: (label, objects, joins) => this.change(label, objects, joins),
      page: () => this.page,
      readOnly: () => this.isLocked,
      selected: () => this.selected(editors),
      editText: (object, from) => {
        if (editors.text.begin(object.id, { at: from instanceof MouseEvent ? from : null })) refresh();
      },
      endText: () => this.endText(),
      ended: () => this.cells.focus(),
      wordEnded: () => this.workspace.wb.history.pause(),
      open: (object) => this.open(object),
      style: inCellSize,
    };
    const editors: Editors = { objects: new DrawingEditor(host), text: new TextEditor(host) };
    this.editors.push(editors);
    const isText = (event: Event) =>
      event.target instanceof Element && event.target.closest('[contenteditable="true"]');
    clip.addEventListener('pointerdown', () => void this.cells.commit(), true);
    clip.addEventListener('mousedown', (event) => {
      if (isText(event)) return;
      // The keyboard stays with the cells, from where the keys for objects come.
      event.preventDefault();
      this.cells.focus();
    });
    clip.addEventListener('contextmenu', (event) => {
      if (isText(event)) return;
      event.preventDefault();
      this.menu(event);
    });
    clip.addEventListener(
      'wheel',
      (event) => {
        if (event.ctrlKey) return;
        this.grid.bars.element.scrollBy(event.deltaX, event.deltaY);
      },
      { passive: true },
    );
  }

  private get isLocked(): boolean {
    const { readOnly, sheet } = this.workspace;
    return readOnly || (sheet.protection !== null && !sheet.protection.allowed.has('objects'));
  }

  /** What shows of the sheet, in points, by which new objects find their place. */
  get page(): Rect {
    const { metrics, panes } = this.grid.viewport;
    const pane = panes.at(-1);
    if (!pane) return { x: 0, y: 0, w: 480, h: 288 };
    const { x, y, w, h } = metrics.box(pane.range);
    return { x: x / PX_PER_PT, y: y / PX_PER_PT, w: w / PX_PER_PT, h: h / PX_PER_PT };
  }

  /* ------------------------------------------------------------- selection */

  private get active(): Editors | undefined {
    return this.editors.find(({ objects, text }) => text.active() || objects.ids.size > 0) ?? this.editors.at(-1);
  }

  get ids(): ReadonlySet<string> {
    return this.active?.objects.ids ?? new Set();
  }

  get selection(): readonly DrawingObject[] {
    return this.active?.objects.selection ?? [];
  }

  /** True while somebody types into a shape. */
  get isTyping(): boolean {
    return this.editors.some(({ text }) => text.active());
  }

  select(ids: Iterable<string>): void {
    const wanted = [...ids];
    this.endText();
    for (const [i, { objects }] of this.editors.entries()) objects.select(i === this.editors.length - 1 ? wanted : []);
  }

  /** Only one part of the window has a selection, and the cells' own steps back meanwhile. */
  private selected(editors: Editors): void {
    if (editors.objects.ids.size > 0) {
      for (const other of this.editors) if (other !== editors && other.objects.ids.size > 0) other.objects.select([]);
    }
    refresh();
  }

  private endText(): void {
    for (const { text } of this.editors) text.end();
    this.workspace.wb.history.pause();
  }

  private refresh(): void {
    for (const { objects, text } of this.editors) if (!text.active() && objects.ids.size > 0) objects.refresh();
  }

  /** Does what a key means for the selected objects. True when it meant something. */
  key(event: KeyboardEvent): boolean {
    const { active } = this;
    if (!active) return false;
    if (active.text.active()) {
      if (event.key !== 'Escape' || event.isComposing) return !(event.ctrlKey || event.metaKey);
      this.endText();
      this.cells.focus();
      return true;
    }
    if (active.objects.tool && event.key === 'Escape') {
      this.setTool(null);
      return true;
    }
    if (active.objects.ids.size === 0) return false;
    if (active.objects.key(event)) return true;
    // What an object has no use for is not meant for the cell behind it.
    const isTyped = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (isTyped) event.preventDefault();
    return isTyped;
  }

  setTool(tool: DrawingTool | null): void {
    if (this.isLocked) return;
    for (const { objects } of this.editors) objects.setTool(tool);
    refresh();
  }

  /* --------------------------------------------------------------- changes */

  /** Puts other objects over the sheet, as one step. What moved gets a new anchor of its old kind. */
  change(label: string, wanted: readonly DrawingObject[], joins?: string): void {
    const objects = wanted.map(withinSheet);
    const { sheet, wb } = this.workspace;
    const { metrics } = this.grid.viewport;
    const before = this.drawing.objects;
    const known = new Map(sheet.drawing.map((anchored, i) => [before[i]?.id, { anchored, placed: before[i] }]));
    const next = objects.map((object): AnchoredObject => {
      const old = known.get(object.id);
      if (!old) return { anchor: anchorFor(metrics, object, sheet.kind === 'chart' ? 'sheet' : 'cells'), object };
      const { anchored, placed } = old;
      if (placed === object) return anchored;
      const { anchor } = anchored;
      const stays = placed && (['x', 'y', 'w', 'h', 'rot'] as const).every((key) => placed[key] === object[key]);
      const keep = anchor.type === 'cells' ? anchor.keep : undefined;
      return editedFrom({ anchor: stays ? anchor : anchorFor(metrics, object, anchor.type, keep), object }, anchored);
    });
    this.isOwn = true;
    try {
      const isDone = this.workspace.edit(label, () => wb.history.set(sheet, 'drawing', next), joins);
      if (isDone) this.drawing.adopt(next, objects);
    } finally {
      this.isOwn = false;
    }
  }

  /** Adds objects in front of the others, and selects them. */
  add(label: string, objects: readonly DrawingObject[]): void {
    this.change(label, [...this.drawing.objects, ...objects]);
    this.update();
    this.select(objects.map(({ id }) => id));
  }

  /** Takes the result of a command on the selected objects. */
  commit(
    label: string,
    change: (objects: readonly DrawingObject[], ids: ReadonlySet<string>) => readonly DrawingObject[],
  ): void {
    const { active } = this;
    if (!active || this.isLocked) return;
    active.objects.commit(label, change(this.drawing.objects, active.objects.ids));
  }

  /** Formats the text that is being typed, or all text of the selected shapes. False when cells are meant. */
  format(change: StyleChange, label: string): boolean {
    const { active } = this;
    const { wb } = this.workspace;
    if (!active || (active.objects.ids.size === 0 && !active.text.active())) return false;
    const fill = change.fill && 'pattern' in change.fill ? change.fill : undefined;
    if (active.text.active() && !fill) {
      const props = runChange(wb, change, active.text.looks()[0] ?? {});
      const align = alignmentOf(change);
      if (Object.keys(props).length > 0) active.text.format(props, label);
      if (align) active.text.formatParagraphs(() => ({ align }), label);
      refresh();
      return true;
    }
    const color = fill && hexOf(wb, fill.fg);
    this.commit(label, (objects, ids) =>
      changeObjects(objects, ids, (object) => {
        if (object.kind !== 'shape') return object;
        if (fill) return edited(object, { fill: color ? { t: 'solid', c: color, a: 1 } : { t: 'none' } });
        const { text } = object;
        return text
          ? edited(object, { text: edited(text, { paragraphs: formatted(wb, text.paragraphs, change) }) })
          : object;
      }),
    );
    return true;
  }

  get objects(): readonly DrawingObject[] {
    return this.drawing.objects;
  }

  private update(): void {
    for (const { objects, text } of this.editors) {
      if (text.active()) text.update();
      objects.update();
    }
  }

  /* ---------------------------------------------------------------- charts */

  /** Draws charts anew whose cells have changed, and all objects after an undo. */
  private followCells(): void {
    const { sheet, wb } = this.workspace;
    const charts = sheet.drawing.flatMap(({ object }) => (object.kind === 'chart' ? [liveChart(wb, object)] : []));
    const state = JSON.stringify(charts);
    if (state !== this.charts) {
      this.charts = state;
      if (!this.isTyping && charts.length > 0) this.drawing.redraw();
    }
    this.update();
  }

  /* -------------------------------------------------------------- clipboard */

  /** The copied objects; null when cells or texts were copied since. */
  get clipboard(): readonly DrawingObject[] | null {
    return this.copied?.objects ?? null;
  }

  forgetCopy(): void {
    this.copied = null;
    this.shared.forget();
  }

  /** Copies or cuts the selected objects. False when there are none. */
  copy(cut = false, data?: DataTransfer): boolean {
    const { selection } = this;
    if (selection.length === 0 || this.isTyping) return false;
    this.onCopy();
    const { wb } = this.workspace;
    const around = surroundingsOf(wb);
    const chart = (object: ChartObject) => ({
      chart: liveChart(wb, object),
      pkg: object.source ? (registeredPackage(object.source) ?? null) : wb.pkg,
    });
    const token = this.shared.copy(selection, { around, chart }, { ...(data && { data }) });
    this.copied = { token, objects: selection, pasted: 0 };
    if (cut) this.commit('Cut', deleteObjects);
    return true;
  }

  async pasteShared(token: string): Promise<boolean> {
    if (token === this.copied?.token) {
      this.pasteObject();
      return true;
    }
    const { r, c } = this.workspace.selection;
    // Tables belong into cells, and come as such.
    const found = (await this.shared.ask(token))?.filter(({ kind }) => kind !== 'table') ?? [];
    if (found.length === 0) return false;
    if (this.isLocked) return true;
    const cell = this.grid.viewport.metrics.box({ r1: r, c1: c, r2: r, c2: c });
    const { x, y } = boundsOf(found);
    const [dx, dy] = [cell.x / PX_PER_PT - x, cell.y / PX_PER_PT - y];
    const copies = copiesFor(this.drawing.objects, found.map(withoutCells));
    this.add(
      'Paste',
      copies.map((object) => edited(object, { x: object.x + dx, y: object.y + dy })),
    );
    return true;
  }

  pasteObject(): void {
    const { copied } = this;
    if (!copied || this.isLocked) return;
    const by = ++copied.pasted * STEP;
    const { wb } = this.workspace;
    const copies = copiesFor(
      this.drawing.objects,
      copied.objects.map((object) => withOwnCharts(wb, object)),
    );
    this.add(
      'Paste',
      copies.map((object) => edited(object, { x: object.x + by, y: object.y + by })),
    );
  }
}
