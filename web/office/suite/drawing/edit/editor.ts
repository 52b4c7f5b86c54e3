/*
 * Holds the selection of a drawing and decides what each press, double click and key does with it.
 * A press goes to the tool in hand, to a handle, to table cells or to the object under it; the
 * drag functions then get this editor as their Dragging and call follow back, which shows each
 * step and writes the last one to the host. The objects themselves belong to the host: they are
 * read afresh when needed, replaced through its change method, and then shown by update. The
 * selection is kept as ids, so it outlives the replacement of the objects.
 */
import { type Rect, rotBounds } from '../../core/geometry.ts';
import { media } from '../../files/media.ts';
import { N } from '../../page/i18n.ts';
import { drag, dragCancel } from '../../ui/drag.ts';
import type { DrawingObject } from '../model.ts';
import { chosenOnPage, findObject, onPage } from '../placement.ts';
import { deleteObjects, turnObjects } from './arrange.ts';
import { followTies } from './connectors.ts';
import { moveCut, shiftCut, wholeOf } from './cutting.ts';
import {
  adjustShape,
  dragEnd,
  type Dragging,
  dragObjects,
  type DragStep,
  frameOf,
  resizeObjects,
  shiftedBy,
  TURN_STEP,
  turnByPointer,
} from './drags.ts';
import { Handles, hasEnds, type Hold } from './handles.ts';
import type { DrawingHost } from './host.ts';
import { rectBetween } from './points.ts';
import { placesOf, replaceObjects } from './records.ts';
import { cellAt, dragLine, isInCells, markCells, pickCells, tableLines } from './table-drags.ts';
import type { CellRange } from './tables.ts';
import { draw, type DrawingSession, type DrawingTool } from './tools.ts';

/**
 * How far one press of an arrow moves or resizes, in the document's units; Ctrl or the command key
 * takes the fine step.
 */
const STEP = 6;
const FINE_STEP = 1;

const ARROWS: Record<string, readonly [dx: number, dy: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Selects, moves and reshapes the objects of a drawing, by pointer and by keyboard. */
export class DrawingEditor implements Dragging {
  readonly host: DrawingHost;
  readonly handles: Handles;
  private readonly listening = new AbortController();
  private chosen: ReadonlySet<string> = new Set();
  /** The picture that is being cut. */
  private cut: string | null = null;
  /**
   * Cells within the selected table. A new selection clears them, so they do not outlive the table
   * they were chosen in.
   */
  private picked: CellRange | null = null;
  private toolInHand: DrawingTool | null = null;
  /**
   * The session of a shape being drawn, kept so that endInteraction can cancel it.
   */
  private drawing: DrawingSession | null = null;

  constructor(host: DrawingHost) {
    this.host = host;
    const { layer } = host.drawing;
    this.handles = new Handles(layer);
    const { signal } = this.listening;
    layer.addEventListener('pointerdown', (event) => this.onPress(event), { signal });
    layer.addEventListener('dblclick', (event) => this.onDouble(event), { signal });
    this.handles.element.addEventListener('pointerdown', (event) => this.onHold(event), { signal });
  }

  close(): void {
    // One signal carries all three listeners, so this takes them off together.
    this.listening.abort();
    this.handles.remove();
  }

  /** What the next press on the page draws; null for nothing. */
  get tool(): DrawingTool | null {
    return this.toolInHand;
  }

  setTool(tool: DrawingTool | null): void {
    // Whatever is under way ends before the tool changes, so that a half-finished drawing does not
    // go on with a tool that was put away.
    this.endInteraction();
    this.toolInHand = tool;
    this.host.drawing.layer.classList.toggle('drawing', tool !== null);
    if (tool) this.select([]);
  }

  /** Ends whatever the pointer is doing, without a result. */
  endInteraction(): void {
    dragCancel();
    this.drawing?.cancel();
  }

  /* ------------------------------------------------------------- selection */

  get ids(): ReadonlySet<string> {
    return this.chosen;
  }

  /** The selected objects, from the back to the front. */
  get selection(): DrawingObject[] {
    return chosenOnPage(this.host.objects(), this.chosen).map(({ object }) => object);
  }

  /** The chosen cells of the selected table. */
  get cells(): CellRange | null {
    return this.picked;
  }

  select(ids: Iterable<string>): void {
    const next = new Set(ids);
    this.cut = null;
    // Comes before chosen is replaced, because pick finds the table whose marks it has to remove
    // through the old selection.
    this.pick(null);
    // Two sets of the same size are equal when one is a subset of the other. The host hears of a
    // selection only when it differs, while cutting ends and the handles are shown anew either
    // way.
    const isSame = next.size === this.chosen.size && next.isSubsetOf(this.chosen);
    this.chosen = next;
    this.refresh();
    if (!isSame) this.host.selected?.();
  }

  /** A menu is about the cell that it was opened on, or all the chosen ones around it. */
  private pickForMenu(cell: readonly [r: number, c: number] | null): void {
    const [table, ...others] = this.selection;
    if (!cell || table?.kind !== 'table' || others.length > 0) return;
    const [r, c] = cell;
    // Without chosen cells these defaults make an empty range, which no cell lies in, so the cell
    // under the menu is picked.
    const { r1 = 0, r2 = -1, c1 = 0, c2 = -1 } = this.picked ?? {};
    if (r >= r1 && r <= r2 && c >= c1 && c <= c2) return;
    // A merged cell is picked with all that it covers: at row 1 with rows 2, the range runs from
    // row 1 to row 2.
    const { rows = 1, cols = 1 } = table.table.rows[r]?.cells[c] ?? {};
    this.pick({ r1: r, c1: c, r2: r + rows - 1, c2: c + cols - 1 });
  }

  private pick(range: CellRange | null): void {
    if (!range && !this.picked) return;
    this.picked = range;
    const [table] = this.selection;
    if (table?.kind === 'table') markCells(this.host.drawing.elementOf(table.id), table, range);
    this.host.selected?.();
  }

  /** Shows the document as it is now, after an edit or another zoom. */
  update(): void {
    const objects = this.host.objects();
    this.host.drawing.show(objects);
    // Objects can be gone after a deletion or an undo. Their ids are dropped here, and select then
    // refreshes the handles itself.
    const left = new Set(Array.from(this.chosen).filter((id) => findObject(objects, id)));
    if (left.size < this.chosen.size) this.select(left);
    else this.refresh();
  }

  refresh(): void {
    this.handles.measure();
    this.showHandles(this.host.objects(), this.chosen);
  }

  /**
   * Takes objects and ids as parameters since, during a drag, those shown have not reached the
   * host and copies have ids that are not selected yet.
   */
  private showHandles(objects: readonly DrawingObject[], ids: ReadonlySet<string>): void {
    const chosen = ids.size > 0 ? chosenOnPage(objects, ids) : [];
    const picture = chosen[0]?.object;
    // While a picture is cut, its whole and the frame over it take the place of the usual handles.
    if (this.cut && picture?.kind === 'picture') {
      const place = chosen[0]?.placement ?? picture;
      this.handles.showCut(place, media.url(picture.media), wholeOf(place, picture.crop));
      return;
    }
    const [only, ...others] = chosen;
    // Lines between columns and rows can be dragged only when the table is selected alone.
    const table = others.length === 0 && only?.object.kind === 'table' ? only.object : null;
    const element = table && this.host.drawing.elementOf(table.id);
    if (table) markCells(element, table, this.picked);
    const lines = table ? tableLines(table, element) : [];
    this.handles.show(chosen, frameOf(chosen.map(({ placement }) => placement)), lines);
  }

  /** The selectable object under an event: a whole group, but a member of one in which something is selected. */
  private objectAt(target: EventTarget | null): string | null {
    // Filled from the inside out with unshift, so the outermost group comes first.
    const found: string[] = [];
    const { layer } = this.host.drawing;
    let element = target instanceof Element ? target.closest<HTMLElement>('[data-id]') : null;
    while (element && layer.contains(element)) {
      found.unshift(element.dataset.id ?? '');
      element = element.parentElement?.closest<HTMLElement>('[data-id]') ?? null;
    }
    const objects = this.host.objects();
    const known = found.filter((id) => findObject(objects, id));
    // A group counts as open while something inside it is selected, at whatever depth.
    const isOpen = (id: string) => {
      const group = findObject(objects, id);
      return (
        group?.kind === 'group' && Array.from(onPage(group.items)).some(({ object }) => this.chosen.has(object.id))
      );
    };
    // For a member a of h within g, a press gives g at first. Once another direct member of g is
    // selected, g is open and the same press gives h. With nothing known under the pointer the
    // result is null.
    return known.find((id) => !isOpen(id)) ?? null;
  }

  /* --------------------------------------------------------------- pointer */

  private onPress(event: PointerEvent): void {
    const target = event.target instanceof Element ? event.target : null;
    // A press inside the text being written belongs to the text, which places its own caret.
    if (target?.closest('[contenteditable="true"]')) return;
    // Comes before the objects are looked up, so that the rest of the press works with what they
    // are once the text has ended.
    this.host.endText?.();
    if (this.toolInHand && event.button === 0) {
      this.drawNew(event, this.toolInHand);
      return;
    }
    const id = this.objectAt(target);
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    if (id === null) {
      if (!adds) this.select([]);
      // A band starts on the bare layer alone. With an adding key held, what was selected before
      // is kept beside what the band catches.
      if (target === this.host.drawing.layer) this.band(event, adds ? this.chosen : new Set());
      return;
    }
    // Noted before select changes it, since the click at the end has to know whether this press
    // was the first on the object.
    const wasChosen = this.chosen.has(id);
    // An object that is selected already is not selected again, as that would end cutting and
    // reduce a selection of several to one before a drag could move them all.
    if (!wasChosen) this.select(adds ? [...this.chosen, id] : [id]);
    // The right button goes no further than choosing what the menu is about. In a document that is
    // read only, a press still selects.
    if (event.button === 2) this.pickForMenu(cellAt(target));
    if (event.button !== 0 || this.host.readOnly?.()) return;
    if (this.cut) {
      shiftCut(this, event);
      return;
    }
    // A press in the cells of a lone selected table picks cells, or opens the text when it turns
    // out to be a click.
    if (!adds && this.chosen.size === 1 && isInCells(this, event, id)) {
      this.pick(null);
      pickCells(
        this,
        event,
        (range) => this.pick(range),
        () => this.editText(id, event),
      );
      return;
    }
    dragObjects(this, event, () => {
      // Taking an object out of the selection waits for the release without movement, because the
      // same press with Ctrl may become a drag that copies it.
      if (adds && wasChosen) this.select(Array.from(this.chosen).filter((other) => other !== id));
      else if (!adds && wasChosen) this.pressedAgain(event, id);
    });
  }

  private drawNew(press: PointerEvent, tool: DrawingTool): void {
    const { handles } = this;
    this.drawing = draw(press, tool, {
      host: this.host,
      pointAt: (event) => handles.pointAt(event),
      scale: handles.scale,
      done: (object) => {
        // Has to be cleared before setTool, which cancels a session that is still there. A null
        // object means that nothing was drawn, and the tool stays in hand.
        this.drawing = null;
        if (!object) return;
        this.setTool(null);
        this.host.change(N('Draw'), [...this.host.objects(), object]);
        // The object has to be shown before it is selected, since the handles are laid around what
        // is drawn.
        this.update();
        this.select([object.id]);
        if (tool.kind === 'textBox') this.editText(object.id, null);
      },
    });
  }

  /** A press on what is selected already goes deeper: to a member of a group, or into a text. */
  private pressedAgain(event: PointerEvent, id: string): void {
    // A member of a group comes first, then one object out of several, and last the text, if the
    // press was on its words.
    const inner = this.memberAt(event.target, id);
    if (inner) this.select([inner]);
    else if (this.chosen.size > 1) this.select([id]);
    else if (event.target instanceof Element && event.target.closest('.drawn-words')) this.editText(id, event);
  }

  private memberAt(target: EventTarget | null, group: string): string | null {
    const element = target instanceof Element ? target : null;
    const outer = element?.closest(`[data-id="${CSS.escape(group)}"]`);
    let member = element?.closest<HTMLElement>('[data-id]') ?? null;
    if (!outer || member === outer || findObject(this.host.objects(), group)?.kind !== 'group') return null;
    // Climbs to the direct child of the group, so a nested group is selected before its own
    // members.
    while (member && member.parentElement !== outer) member = member.parentElement;
    return member?.dataset.id ?? null;
  }

  private onDouble(event: MouseEvent): void {
    // The drag that a press might have become has taken the event's own target.
    const under = document.elementFromPoint(event.clientX, event.clientY);
    const id = this.objectAt(under);
    const object = id === null ? undefined : findObject(this.host.objects(), id);
    if (!object || this.host.readOnly?.()) return;
    if (object.kind === 'group') {
      const inner = this.memberAt(under, object.id);
      if (inner) this.select([inner]);
    } else if (object.kind === 'shape' || object.kind === 'table') this.editText(object.id, event);
    else this.host.open?.(object);
  }

  private editText(id: string, from: MouseEvent | KeyboardEvent | null): void {
    const object = findObject(this.host.objects(), id);
    // Lines have no text to write into, so the call does nothing for them.
    if (object && !hasEnds(object)) this.host.editText?.(object, from);
  }

  /** Follows a drag, showing each state that `step` makes of the present one, and keeps the last. */
  follow(
    press: PointerEvent,
    label: string,
    step: (dx: number, dy: number, event: PointerEvent) => DragStep,
    click?: () => void,
  ): void {
    const { drawing } = this.host;
    const { scale } = this.handles;
    // The most recent step; nothing is written to the host until the button is released.
    let last: DragStep | null = null;
    // Serves both endings. After a cancel the host still has the old objects, so showing them
    // takes back whatever the drag showed.
    const back = () => {
      this.handles.showGuides([]);
      this.update();
    };
    drag(press, {
      capture: drawing.layer,
      move: (event, { dx, dy }) => {
        // Copies from the step before are not among the changed objects, so pushing those alone
        // would leave them on the page. The first step after copying shows the full list instead.
        const hadCopies = last?.ids !== undefined;
        last = step(dx / scale, dy / scale, event);
        if (last.near && !hadCopies) drawing.push(last.near);
        else drawing.show(last.objects, true);
        this.showHandles(last.near ?? last.objects, last.ids ?? this.chosen);
      },
      up: (_, { moved }) => {
        // A press without movement is a click and leaves the document as it was, without an entry
        // to undo.
        if (!moved || !last) {
          click?.();
          return;
        }
        // For a move, reading objects puts the full list together, which happens here once instead
        // of at each step.
        const { objects, ids } = last;
        this.host.change(label, objects);
        // New ids can be selected only after the change, when the host has the objects that they
        // belong to.
        if (ids) this.select(ids);
        back();
      },
      cancel: back,
    });
    // Keeps the browser from answering the press in its own way, such as by selecting text.
    press.preventDefault();
  }

  private band(press: PointerEvent, before: ReadonlySet<string>): void {
    const from = this.handles.pointAt(press);
    const dragging = new AbortController();
    // Or the browser would select the texts that the pointer passes.
    getSelection()?.removeAllRanges();
    document.addEventListener('selectstart', (event) => event.preventDefault(), { signal: dragging.signal });
    const started = drag(press, {
      capture: this.host.drawing.layer,
      move: (event) => this.handles.showBand(rectBetween(from, this.handles.pointAt(event))),
      up: (event, { moved }) => {
        dragging.abort();
        this.handles.showGuides([]);
        if (!moved) return;
        const band = rectBetween(from, this.handles.pointAt(event));
        // An object has to lie wholly inside the band, measured by the box around its turned
        // shape. Groups count as one, since only the outer list is searched.
        const inside = this.host.objects().filter((object) => isWithin(rotBounds(object), band) && !object.hidden);
        // An object may be both in the old selection and in the band; the set in select merges the
        // two.
        this.select([...before, ...inside.map(({ id }) => id)]);
      },
      cancel: () => {
        dragging.abort();
        this.handles.showGuides([]);
      },
    });
    // If no drag began, neither up nor cancel will come, and the listener would go on blocking the
    // selection of text.
    if (!started) dragging.abort();
  }

  /* --------------------------------------------------------------- handles */

  private onHold(press: PointerEvent): void {
    const hold = this.handles.holdAt(press);
    if (!hold || press.button !== 0 || this.host.readOnly?.()) return;
    // Keeps the press from travelling on to the elements around the handles, where it would count
    // as one on the page.
    press.stopPropagation();
    this.host.endText?.();
    this.take(press, hold);
  }

  private take(press: PointerEvent, hold: Hold): void {
    switch (hold.t) {
      case 'grip':
        resizeObjects(this, press, hold.grip);
        break;
      case 'turn':
        turnByPointer(this, press);
        break;
      case 'adjust':
        adjustShape(this, press, hold.index);
        break;
      case 'end':
        dragEnd(this, press, hold.end);
        break;
      case 'cut':
        moveCut(this, press, hold.grip);
        break;
      case 'line':
        dragLine(this, press, hold.line);
        break;
    }
  }

  /* --------------------------------------------------------------- cutting */

  get cutting(): boolean {
    return this.cut !== null;
  }

  /** Lets the user cut the selected picture, until something else is selected. */
  startCutting(): void {
    const [picture] = this.selection;
    if (picture?.kind !== 'picture') return;
    this.cut = picture.id;
    // Refreshes instead of selecting, because select would end the cutting at once.
    this.refresh();
  }

  /* -------------------------------------------------------------- keyboard */

  /** Does what a key means for the selected objects. True when it meant something. */
  key(event: KeyboardEvent): boolean {
    // Returns before preventDefault is reached; otherwise the letter that opens the text would not
    // be written into it.
    if (this.typeInto(event)) return true;
    // With nothing selected, Tab is the one key that means something here, and it selects the
    // first object, or the last with Shift.
    const used = this.chosen.size > 0 ? this.objectKey(event) : event.key === 'Tab' && this.selectNext(event.shiftKey);
    if (used) event.preventDefault();
    return used;
  }

  private objectKey(event: KeyboardEvent): boolean {
    const { key } = event;
    const command = event.ctrlKey || event.metaKey;
    if (key === 'Escape') {
      // The first Escape leaves cutting and keeps the picture selected; the next one clears the
      // selection.
      if (this.cut) {
        this.cut = null;
        this.refresh();
      } else this.select([]);
      return true;
    }
    // Stands before the check for reading only, as choosing objects changes nothing in them.
    if (key === 'Tab' && !command) return this.selectNext(event.shiftKey);
    if (this.host.readOnly?.()) return false;
    if (Object.hasOwn(ARROWS, key)) return this.arrow(event);
    if (key === 'Delete' || key === 'Backspace') {
      this.host.change(N('Delete'), deleteObjects(this.host.objects(), this.chosen));
      // The deleted ids are still in the selection here; update finds them gone and drops them.
      this.update();
      return true;
    }
    const [only, ...others] = this.selection;
    if (!only || others.length > 0 || !(key === 'Enter' || key === 'F2')) return false;
    if (only.kind === 'shape' || only.kind === 'table') this.editText(only.id, event);
    else this.host.open?.(only);
    return true;
  }

  /** A letter begins to write into the selected shape or table, where it arrives by itself. */
  private typeInto(event: KeyboardEvent): boolean {
    if (!isLetter(event) || this.chosen.size !== 1 || this.host.readOnly?.()) return false;
    const [only] = this.selection;
    // A line may be stored as a shape, but it has ends and takes no text.
    if (only?.kind !== 'table' && (only?.kind !== 'shape' || hasEnds(only))) return false;
    this.editText(only.id, event);
    return true;
  }

  private selectNext(backwards: boolean): boolean {
    const objects = this.host.objects().filter(({ hidden }) => !hidden);
    const at = objects.findIndex(({ id }) => this.chosen.has(id));
    const step = backwards ? -1 : 1;
    // The length is added to keep the index from going below 0: of three objects, back from the
    // first gives (0 - 1 + 3) % 3, the last. Without objects next is undefined, and the key is
    // left to others.
    const next = objects[at < 0 ? (backwards ? objects.length - 1 : 0) : (at + step + objects.length) % objects.length];
    if (next) this.select([next.id]);
    return next !== undefined;
  }

  /** Arrows move; with Shift they resize, and with Alt they turn. Ctrl makes the steps small. */
  private arrow(event: KeyboardEvent): boolean {
    const [across = 0, down = 0] = ARROWS[event.key] ?? [];
    const step = event.ctrlKey || event.metaKey ? FINE_STEP : STEP;
    const start = this.host.objects();
    const places = placesOf(start, this.chosen);
    if (event.altKey) {
      // Up and down have no turn to make, so the key goes unused and keeps its usual meaning.
      if (across === 0) return false;
      const turned = turnObjects(start, this.chosen, across * (step === FINE_STEP ? 1 : TURN_STEP));
      this.commit(N('Rotate'), turned);
      return true;
    }
    if (!event.shiftKey) {
      this.commit(N('Move'), shiftedBy(start, places, { x: across * step, y: down * step }));
      return true;
    }
    const grown = Array.from(places, ([id, place]) => {
      // Down is -1 for the upper arrow, so subtracting it makes the object higher. Neither side
      // falls below 1.
      const [w, h] = [Math.max(1, place.w + across * step), Math.max(1, place.h - down * step)];
      // Half of the growth goes to each side, which keeps the middle still: a height of 40 at y 51
      // becomes 46 at y 48.
      return [id, { ...place, x: place.x + (place.w - w) / 2, y: place.y + (place.h - h) / 2, w, h }] as const;
    });
    this.commit(N('Resize'), replaceObjects(start, new Map(grown)));
    return true;
  }

  /** Takes the result of a command on the selected objects, with what is tied to them. */
  commit(label: string, objects: readonly DrawingObject[]): void {
    // The ids still name the objects that were changed, which tells followTies whose connectors
    // have to be laid again.
    this.host.change(label, followTies(objects, this.chosen));
    this.update();
  }
}

/** Whether a key writes, by itself or through an input method. */
export const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  (key.length === 1 && !ctrlKey && !metaKey && !altKey) || key === 'Process';

/**
 * Edges that touch count as inside.
 */
const isWithin = (inner: Rect, outer: Rect): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h;
