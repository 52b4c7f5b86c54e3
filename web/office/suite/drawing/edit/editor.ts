import { type Rect, rotBounds, rotPt } from '../../core/geometry.ts';
import { media } from '../../files/media.ts';
import { N } from '../../page/i18n.ts';
import { drag, dragCancel } from '../../ui/drag.ts';
import { adj, handles } from '../geometry/geometry.ts';
import type { Connector, DrawingObject, Picture, Placement, Shape, Sides } from '../model.ts';
import { boundsOf, chosenOnPage, findObject, onPage } from '../placement.ts';
import { deleteObjects, turnObjects } from './arrange.ts';
import { connected, type End, endsOf, followTies, type Site, sitesOf } from './connectors.ts';
import { Handles, hasEnds, type Hold, inShape } from './handles.ts';
import type { DrawingHost } from './host.ts';
import { rectBetween, constrained } from './points.ts';
import { changeObjects, copiesFor, edit, movedTo, placesOf, replaceObjects } from './records.ts';
import { type Grip, resized, stretched } from './resize.ts';
import { snapping } from './snap.ts';
import { draw, type DrawingSession, type DrawingTool } from './tools.ts';

/** How near, in screen pixels, something pulls. */
const REACH = 6;
const TIE_REACH = 14;
const STEP = 6;
const FINE_STEP = 1;
const TURN_STEP = 15;

const ARROWS: Record<string, readonly [dx: number, dy: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

const UNCUT: Sides = { l: 0, t: 0, r: 0, b: 0 };

interface DragStep {
  objects: readonly DrawingObject[];
  /** What is selected while these are shown, when that differs. */
  ids?: ReadonlySet<string>;
}

/** Selects, moves and reshapes the objects of a drawing, by pointer and by keyboard. */
export class DrawingEditor {
  private readonly host: DrawingHost;
  private readonly handles: Handles;
  private readonly listening = new AbortController();
  private chosen: ReadonlySet<string> = new Set();
  /** The picture that is being cut. */
  private cut: string | null = null;
  private toolInHand: DrawingTool | null = null;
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
    this.listening.abort();
    this.handles.remove();
  }

  /** What the next press on the page draws; null for nothing. */
  get tool(): DrawingTool | null {
    return this.toolInHand;
  }

  setTool(tool: DrawingTool | null): void {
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

  select(ids: Iterable<string>): void {
    const next = new Set(ids);
    this.cut = null;
    const isSame = next.size === this.chosen.size && next.isSubsetOf(this.chosen);
    this.chosen = next;
    this.refresh();
    if (!isSame) this.host.selected?.();
  }

  /** Shows the document as it is now, after an edit or another zoom. */
  update(): void {
    const objects = this.host.objects();
    this.host.drawing.show(objects);
    const left = new Set(Array.from(this.chosen).filter((id) => findObject(objects, id)));
    if (left.size < this.chosen.size) this.select(left);
    else this.refresh();
  }

  refresh(): void {
    this.handles.measure();
    this.showHandles(this.host.objects(), this.chosen);
  }

  private showHandles(objects: readonly DrawingObject[], ids: ReadonlySet<string>): void {
    const chosen = ids.size > 0 ? chosenOnPage(objects, ids) : [];
    const picture = chosen[0]?.object;
    if (this.cut && picture?.kind === 'picture') {
      const place = chosen[0]?.placement ?? picture;
      this.handles.showCut(place, media.url(picture.media), wholeOf(place, picture.crop));
      return;
    }
    this.handles.show(chosen, frameOf(chosen.map(({ placement }) => placement)));
  }

  /** The selectable object under an event: a whole group, but a member of one in which something is selected. */
  private objectAt(event: Event): string | null {
    const found: string[] = [];
    const { layer } = this.host.drawing;
    let element = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-id]') : null;
    while (element && layer.contains(element)) {
      found.unshift(element.dataset.id ?? '');
      element = element.parentElement?.closest<HTMLElement>('[data-id]') ?? null;
    }
    const objects = this.host.objects();
    const known = found.filter((id) => findObject(objects, id));
    const isOpen = (id: string) => {
      const group = findObject(objects, id);
      return (
        group?.kind === 'group' && Array.from(onPage(group.items)).some(({ object }) => this.chosen.has(object.id))
      );
    };
    return known.find((id) => !isOpen(id)) ?? null;
  }

  /* --------------------------------------------------------------- pointer */

  private onPress(event: PointerEvent): void {
    const target = event.target instanceof Element ? event.target : null;
    if (target?.closest('[contenteditable="true"]')) return;
    this.host.endText?.();
    if (this.toolInHand && event.button === 0) {
      this.drawNew(event, this.toolInHand);
      return;
    }
    const id = this.objectAt(event);
    const adds = event.shiftKey || event.ctrlKey || event.metaKey;
    if (id === null) {
      if (!adds) this.select([]);
      if (target === this.host.drawing.layer) this.band(event, adds ? this.chosen : new Set());
      return;
    }
    const wasChosen = this.chosen.has(id);
    if (!wasChosen) this.select(adds ? [...this.chosen, id] : [id]);
    if (event.button !== 0 || this.host.readOnly?.()) return;
    if (this.cut) {
      this.shiftCut(event);
      return;
    }
    this.move(event, () => {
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
        this.drawing = null;
        if (!object) return;
        this.setTool(null);
        this.host.change(N('Draw'), [...this.host.objects(), object]);
        this.update();
        this.select([object.id]);
        if (tool.kind === 'textBox') this.editText(object.id, null);
      },
    });
  }

  /** A press on what is selected already goes deeper: to a member of a group, or into a text. */
  private pressedAgain(event: PointerEvent, id: string): void {
    const inner = this.memberAt(event, id);
    if (inner) this.select([inner]);
    else if (this.chosen.size > 1) this.select([id]);
    else if (event.target instanceof Element && event.target.closest('.drawn-words')) this.editText(id, event);
  }

  private memberAt(event: Event, group: string): string | null {
    const element = event.target instanceof Element ? event.target : null;
    const outer = element?.closest(`[data-id="${CSS.escape(group)}"]`);
    let member = element?.closest<HTMLElement>('[data-id]') ?? null;
    if (!outer || member === outer || findObject(this.host.objects(), group)?.kind !== 'group') return null;
    while (member && member.parentElement !== outer) member = member.parentElement;
    return member?.dataset.id ?? null;
  }

  private onDouble(event: MouseEvent): void {
    const id = this.objectAt(event);
    const object = id === null ? undefined : findObject(this.host.objects(), id);
    if (!object || this.host.readOnly?.()) return;
    if (object.kind === 'group') {
      const inner = this.memberAt(event, object.id);
      if (inner) this.select([inner]);
    } else if (object.kind === 'shape' || object.kind === 'table') this.editText(object.id, event);
    else this.host.open?.(object);
  }

  private editText(id: string, from: MouseEvent | KeyboardEvent | null): void {
    const object = findObject(this.host.objects(), id);
    if (object && !hasEnds(object)) this.host.editText?.(object, from);
  }

  /** Follows a drag, showing each state that `step` makes of the present one, and keeps the last. */
  private follow(
    press: PointerEvent,
    label: string,
    step: (dx: number, dy: number, event: PointerEvent) => DragStep,
    click?: () => void,
  ): void {
    const { drawing } = this.host;
    const { scale } = this.handles;
    let last: DragStep | null = null;
    const back = () => {
      this.handles.showGuides([]);
      this.update();
    };
    drag(press, {
      capture: drawing.layer,
      move: (event, { dx, dy }) => {
        last = step(dx / scale, dy / scale, event);
        drawing.show(last.objects, true);
        this.showHandles(last.objects, last.ids ?? this.chosen);
      },
      up: (_, { moved }) => {
        if (!moved || !last) {
          click?.();
          return;
        }
        const { objects, ids } = last;
        this.host.change(label, objects);
        if (ids) this.select(ids);
        back();
      },
      cancel: back,
    });
    press.preventDefault();
  }

  private move(press: PointerEvent, click: () => void): void {
    const start = this.host.objects();
    const places = placesOf(start, this.chosen);
    const box = boundsOf([...places.values()]);
    let snap: ReturnType<typeof snapping> | undefined;
    this.follow(
      press,
      N('Move'),
      (dx, dy, event) => {
        snap ??= snapping([this.host.page(), ...start.filter(({ id }) => !this.chosen.has(id)).map(rotBounds)]);
        if (event.shiftKey) [dx, dy] = Math.abs(dx) > Math.abs(dy) ? [dx, 0] : [0, dy];
        const pulled = event.altKey
          ? { dx: 0, dy: 0, guides: [] }
          : snap({ ...box, x: box.x + dx, y: box.y + dy }, REACH / this.handles.scale);
        this.handles.showGuides(pulled.guides);
        const shift = { x: dx + pulled.dx, y: dy + pulled.dy };
        if (event.ctrlKey || event.metaKey) return this.copied(start, shift);
        return { objects: followTies(shiftedBy(start, places, shift), this.chosen) };
      },
      click,
    );
  }

  private copied(objects: readonly DrawingObject[], shift: End): DragStep {
    const copies = copiesFor(
      objects,
      objects.filter(({ id }) => this.chosen.has(id)),
    );
    const ids = new Set(copies.map(({ id }) => id));
    const all = [...objects, ...copies];
    return { objects: shiftedBy(all, placesOf(all, ids), shift), ids };
  }

  private band(press: PointerEvent, before: ReadonlySet<string>): void {
    const from = this.handles.pointAt(press);
    drag(press, {
      capture: this.host.drawing.layer,
      move: (event) => this.handles.showBand(rectBetween(from, this.handles.pointAt(event))),
      up: (event, { moved }) => {
        this.handles.showGuides([]);
        if (!moved) return;
        const band = rectBetween(from, this.handles.pointAt(event));
        const inside = this.host.objects().filter((object) => isWithin(rotBounds(object), band) && !object.hidden);
        this.select([...before, ...inside.map(({ id }) => id)]);
      },
      cancel: () => this.handles.showGuides([]),
    });
  }

  /* --------------------------------------------------------------- handles */

  private onHold(press: PointerEvent): void {
    const hold = this.handles.holdAt(press);
    if (!hold || press.button !== 0 || this.host.readOnly?.()) return;
    press.stopPropagation();
    this.host.endText?.();
    this.take(press, hold);
  }

  private take(press: PointerEvent, hold: Hold): void {
    switch (hold.t) {
      case 'grip':
        this.resize(press, hold.grip);
        break;
      case 'turn':
        this.turn(press);
        break;
      case 'adjust':
        this.adjust(press, hold.index);
        break;
      case 'end':
        this.moveEnd(press, hold.end);
        break;
      case 'cut':
        this.moveCut(press, hold.grip);
        break;
    }
  }

  private resize(press: PointerEvent, grip: Grip): void {
    const start = this.host.objects();
    const places = placesOf(start, this.chosen);
    const frame = frameOf([...places.values()]);
    if (!frame) return;
    const [only, ...others] = this.selection;
    const keeps = others.length === 0 && (only?.kind === 'picture' || only?.kind === 'kept');
    this.follow(press, N('Resize'), (dx, dy, { shiftKey, ctrlKey, metaKey }) => {
      const options = { proportional: keeps !== shiftKey, centred: ctrlKey || metaKey };
      const next = resized(frame, grip, dx, dy, options);
      const isAlone = places.size === 1;
      const moved = Array.from(places, ([id, place]) => [id, isAlone ? next : stretched(place, frame, next)] as const);
      const objects = replaceObjects(start, new Map(moved));
      return {
        objects: followTies(
          objects.map((object) => (this.chosen.has(object.id) ? fittedTable(object) : object)),
          this.chosen,
        ),
      };
    });
  }

  private turn(press: PointerEvent): void {
    const start = this.host.objects();
    const places = placesOf(start, this.chosen);
    const frame = frameOf([...places.values()]);
    if (!frame) return;
    const [cx, cy] = [frame.x + frame.w / 2, frame.y + frame.h / 2];
    const angleOf = ({ x, y }: End) => (Math.atan2(y - cy, x - cx) * 180) / Math.PI;
    const from = angleOf(this.handles.pointAt(press));
    this.follow(press, N('Rotate'), (_, __, event) => {
      const old = places.size === 1 ? (frame.rot ?? 0) : 0;
      const wanted = old + angleOf(this.handles.pointAt(event)) - from;
      const by = (event.shiftKey ? Math.round(wanted / TURN_STEP) * TURN_STEP : Math.round(wanted)) - old;
      const turned = Array.from(places, ([id, place]) => {
        const centre = rotPt(place.x + place.w / 2, place.y + place.h / 2, cx, cy, by);
        const rot = ((place.rot ?? 0) + by + 720) % 360;
        return [id, { ...place, x: centre.x - place.w / 2, y: centre.y - place.h / 2, rot }] as const;
      });
      return { objects: followTies(replaceObjects(start, new Map(turned)), this.chosen) };
    });
  }

  private adjust(press: PointerEvent, index: number): void {
    const start = this.host.objects();
    this.follow(press, N('Adjust Shape'), (_, __, event) => {
      const places = placesOf(start, this.chosen);
      const objects = changeObjects(start, this.chosen, (object) => {
        const place = places.get(object.id);
        if (!place || !(object.kind === 'shape' || object.kind === 'connector')) return object;
        const [x, y] = inShape(place, this.handles.pointAt(event));
        const changed = handles(object)[index]?.set(x, y, place.w, place.h, adj(object));
        return edit<Shape | Connector>(object, { adj: { ...object.adj, ...changed } });
      });
      return { objects };
    });
  }

  /** Drags one end of a line, which can be tied to whatever it comes near to. */
  private moveEnd(press: PointerEvent, which: 0 | 1): void {
    const start = this.host.objects();
    const [line] = this.selection;
    const place = line && placesOf(start, this.chosen).get(line.id);
    if (!place || !(line.kind === 'connector' || line.kind === 'shape')) return;
    const ends = endsOf(place);
    const other = line.kind === 'connector' ? line[which === 0 ? 'to' : 'from'] : undefined;
    const sites = Array.from(onPage(start))
      .filter(({ object }) => object.id !== line.id && object.kind !== 'group' && !hasEnds(object))
      .map(({ object, placement }) => ({ box: rotBounds(placement), sites: sitesOf(object, placement) }));
    const otherEnd = sites
      .flatMap((near) => near.sites)
      .find(({ id, site }) => id === other?.id && site === other.site);

    this.follow(press, N('Move'), (_, __, event) => {
      const pointer = this.handles.pointAt(event);
      const reach = TIE_REACH / this.handles.scale;
      const near =
        line.kind === 'connector' && !event.altKey ? sites.filter(({ box }) => isNear(box, pointer, reach)) : [];
      const offered = near.flatMap((object) => object.sites);
      const tied = nearestSite(offered, pointer, reach);
      this.handles.showSites(offered, tied);
      const loose = event.shiftKey ? constrained(ends[which === 0 ? 1 : 0], pointer) : pointer;
      const [from, to] = which === 0 ? [tied ?? loose, otherEnd ?? ends[1]] : [otherEnd ?? ends[0], tied ?? loose];
      const objects = changeObjects(start, this.chosen, (object) => {
        if (object.kind === 'shape') return connected(object, from, to);
        if (object.kind !== 'connector') return object;
        const tie = tied && { id: tied.id, site: tied.site };
        return connected(edit(object, which === 0 ? { from: tie } : { to: tie }), from, to);
      });
      return { objects };
    });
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
    this.refresh();
  }

  private changeCut(
    press: PointerEvent,
    step: (place: Placement, whole: Rect, dx: number, dy: number) => Placement & { whole: Rect },
  ): void {
    const start = this.host.objects();
    const [picture] = this.selection;
    const place = picture && placesOf(start, this.chosen).get(picture.id);
    if (picture?.kind !== 'picture' || !place) return;
    const whole = wholeOf(place, picture.crop);
    this.follow(press, N('Crop'), (dx, dy) => {
      const drag_ = rotPt(dx, dy, 0, 0, -(place.rot ?? 0));
      const next = step(place, whole, drag_.x, drag_.y);
      const objects = changeObjects(start, this.chosen, (object, groups) => {
        const cropped = edit<Picture>(object as Picture, { crop: cropOf(next, next.whole) });
        return movedTo(cropped, next, groups);
      });
      return { objects };
    });
  }

  private moveCut(press: PointerEvent, grip: Grip): void {
    this.changeCut(press, (place, whole, dx, dy) => {
      const [left, top] = [grip.across < 0 ? dx : 0, grip.down < 0 ? dy : 0];
      const [right, bottom] = [grip.across > 0 ? dx : 0, grip.down > 0 ? dy : 0];
      // No side leaves the picture, nor passes the one opposite.
      const l = Math.min(Math.max(left, whole.x), place.w - 1);
      const t = Math.min(Math.max(top, whole.y), place.h - 1);
      const w = Math.max(1, Math.min(place.w + right, whole.x + whole.w) - l);
      const h = Math.max(1, Math.min(place.h + bottom, whole.y + whole.h) - t);
      const { rot = 0 } = place;
      const centre = rotPt(place.x + l + w / 2, place.y + t + h / 2, place.x + place.w / 2, place.y + place.h / 2, rot);
      const rest = { ...whole, x: whole.x - l, y: whole.y - t };
      return { ...place, x: centre.x - w / 2, y: centre.y - h / 2, w, h, whole: rest };
    });
  }

  /** Moves the picture behind its frame. */
  private shiftCut(press: PointerEvent): void {
    this.changeCut(press, (place, whole, dx, dy) => {
      const x = Math.min(0, Math.max(place.w - whole.w, whole.x + dx));
      const y = Math.min(0, Math.max(place.h - whole.h, whole.y + dy));
      return { ...place, whole: { ...whole, x, y } };
    });
  }

  /* -------------------------------------------------------------- keyboard */

  /** Does what a key means for the selected objects. True when it meant something. */
  key(event: KeyboardEvent): boolean {
    if (this.typeInto(event)) return true;
    const used = this.chosen.size > 0 ? this.objectKey(event) : event.key === 'Tab' && this.selectNext(event.shiftKey);
    if (used) event.preventDefault();
    return used;
  }

  private objectKey(event: KeyboardEvent): boolean {
    const { key } = event;
    const command = event.ctrlKey || event.metaKey;
    if (key === 'Escape') {
      if (this.cut) {
        this.cut = null;
        this.refresh();
      } else this.select([]);
      return true;
    }
    if (key === 'Tab' && !command) return this.selectNext(event.shiftKey);
    if (this.host.readOnly?.()) return false;
    if (Object.hasOwn(ARROWS, key)) return this.arrow(event);
    if (key === 'Delete' || key === 'Backspace') {
      this.host.change(N('Delete'), deleteObjects(this.host.objects(), this.chosen));
      this.update();
      return true;
    }
    const [only, ...others] = this.selection;
    if (!only || others.length > 0 || !(key === 'Enter' || key === 'F2')) return false;
    if (only.kind === 'shape' || only.kind === 'table') this.editText(only.id, event);
    else this.host.open?.(only);
    return true;
  }

  /** A letter begins to write into the selected shape, where it arrives by itself. */
  private typeInto(event: KeyboardEvent): boolean {
    const { key, ctrlKey, metaKey, altKey } = event;
    const isLetter = (key.length === 1 && !ctrlKey && !metaKey && !altKey) || key === 'Process';
    if (!isLetter || this.chosen.size !== 1 || this.host.readOnly?.()) return false;
    const [only] = this.selection;
    if (only?.kind !== 'shape' || hasEnds(only)) return false;
    this.editText(only.id, event);
    return true;
  }

  private selectNext(backwards: boolean): boolean {
    const objects = this.host.objects().filter(({ hidden }) => !hidden);
    const at = objects.findIndex(({ id }) => this.chosen.has(id));
    const step = backwards ? -1 : 1;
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
      const [w, h] = [Math.max(1, place.w + across * step), Math.max(1, place.h - down * step)];
      return [id, { ...place, x: place.x + (place.w - w) / 2, y: place.y + (place.h - h) / 2, w, h }] as const;
    });
    this.commit(N('Resize'), replaceObjects(start, new Map(grown)));
    return true;
  }

  /** Takes the result of a command on the selected objects, with what is tied to them. */
  commit(label: string, objects: readonly DrawingObject[]): void {
    this.host.change(label, followTies(objects, this.chosen));
    this.update();
  }
}

/* ------------------------------------------------------------------ geometry */

function frameOf(places: readonly Placement[]): Placement | null {
  const [only, ...others] = places;
  if (!only) return null;
  return others.length === 0 ? only : { ...boundsOf(places) };
}

function shiftedBy(objects: readonly DrawingObject[], places: ReadonlyMap<string, Placement>, { x, y }: End) {
  const moved = Array.from(places, ([id, place]) => [id, { ...place, x: place.x + x, y: place.y + y }] as const);
  return replaceObjects(objects, new Map(moved));
}

const isWithin = (inner: Rect, outer: Rect): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h;

const isNear = ({ x, y, w, h }: Rect, point: End, reach: number): boolean =>
  point.x > x - reach && point.y > y - reach && point.x < x + w + reach && point.y < y + h + reach;

function nearestSite(sites: readonly Site[], point: End, reach: number): Site | undefined {
  const distance = (site: Site) => Math.hypot(site.x - point.x, site.y - point.y);
  const best = sites.toSorted((a, b) => distance(a) - distance(b))[0];
  return best && distance(best) < reach ? best : undefined;
}

/** Where the whole of a cut picture would lie, seen from its frame. */
function wholeOf({ w, h }: Placement, { l, t, r, b }: Sides = UNCUT): Rect {
  const [width, height] = [w / Math.max(0.001, 1 - l - r), h / Math.max(0.001, 1 - t - b)];
  return { x: -l * width, y: -t * height, w: width, h: height };
}

function cropOf({ w, h }: Placement, whole: Rect): Sides {
  const share = (value: number) => Math.round(value * 100_000) / 100_000 + 0;
  return {
    l: share(-whole.x / whole.w),
    t: share(-whole.y / whole.h),
    r: share((whole.x + whole.w - w) / whole.w),
    b: share((whole.y + whole.h - h) / whole.h),
  };
}

/** A table's columns and rows share the room that its frame has. */
function fittedTable(object: DrawingObject): DrawingObject {
  if (object.kind !== 'table') return object;
  const { columns, rows } = object.table;
  const sum = (list: readonly number[]) => list.reduce((total, size) => total + size, 0) || 1;
  const [sx, sy] = [object.w / sum(columns), object.h / sum(rows.map(({ h }) => h))];
  if (Math.abs(sx - 1) < 1e-6 && Math.abs(sy - 1) < 1e-6) return object;
  const table = edit(object.table, {
    columns: columns.map((width) => width * sx),
    rows: rows.map((row) => edit(row, { h: row.h * sy })),
  });
  return edit(object, { table });
}
