import { isGroup } from '../../../../src/common/board/model/canvas.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import { useListener } from '../../../../web/widgets/use-listener.ts';
import { openAt } from '../commands/opening.ts';
import { itemAt, sectionFrameAt } from '../scene/picking.ts';
import { type BoardPointer, type Gesture, hasLeft } from './gesture.ts';
import { panBoard } from './panning.ts';
import { createPinch } from './pinch.ts';
import { scrollCard, scrollerIn } from './scrolling.ts';
import { selectPressed, takeBrush } from './selecting.ts';
import type { BoardSurface } from './surface.ts';
import { TOOLS } from './tools.ts';

const DOUBLE_TAP_MS = 400;

/** What inside a card takes presses for itself. A card marks its own kinds of control with `data-control`. */
const CONTROL =
  'button, input, select, textarea, a[href], label, summary, progress, video[controls], audio[controls], ' +
  '[contenteditable="true"], [data-control]';

export type StagePointer = ReturnType<typeof createStagePointer>;

/** Turns what the mouse, a pen and fingers do on the stage into gestures. */
export function createStagePointer(surface: BoardSurface) {
  const { board, stageEl, gesture, pointer, hover, draft, snap, sizeTip, spacePan } = surface;
  const pinch = createPinch(surface);
  let captured = 0;
  let start: BoardPointer | null = null;
  /** The click that follows a drag isn't meant for what lies under it. */
  let isClickSwallowed = false;
  let lastTap = { id: '', time: 0 };
  const forgetTap = () => void (lastTap = { id: '', time: 0 });
  // Two clicks with another one between them, on a bar or a panel, are no double click.
  const endTaps = (event: Event) => event.composedPath().includes(stageEl.value as Element) || forgetTap();
  useListener(document, 'pointerdown', endTaps, { capture: true });

  const hitAt = (point: Point) => itemAt(surface.scene.value.index, point, board.camera.value.zoom)?.id ?? '';

  /** The same for what is drawn or written, to which the inside of a section is blank board. */
  function contentAt(point: Point): string {
    const id = hitAt(point);
    const item = surface.item(id);
    const isInside = item?.kind === 'node' && isGroup(item.record) && !sectionFrameAt(surface.scene.value.index, point);
    return isInside ? '' : id;
  }

  function pointOf(event: PointerEvent): BoardPointer {
    const { clientX: cx, clientY: cy, shiftKey: shift, ctrlKey, metaKey } = event;
    const point = { ...surface.pointAt(event), cx, cy, shift, additive: shift || ctrlKey || metaKey };
    const trail = () => {
      const passed = event.getCoalescedEvents?.() ?? [];
      return (passed.length > 0 ? passed : [event]).map((each) => surface.pointAt(each));
    };
    return { ...point, trail };
  }

  /** The elements from the pressed one up to the stage. */
  function pathOf(event: Event): Element[] {
    const path = event.composedPath();
    const end = path.findIndex((target) => target === stageEl.value);
    return path.slice(0, Math.max(end, 0)).filter((target) => target instanceof Element);
  }

  function begin(event: PointerEvent, next: Gesture | null): void {
    start = pointOf(event);
    gesture.value = next;
    isClickSwallowed = false;
    captured = event.pointerId;
    if (next) stageEl.value?.setPointerCapture(captured);
  }

  function end(): Gesture | null {
    const { value: ended } = gesture;
    gesture.value = null;
    draft.value = snap.value = sizeTip.value = null;
    if (stageEl.value?.hasPointerCapture(captured)) stageEl.value.releasePointerCapture(captured);
    return ended;
  }

  function cancel(): boolean {
    const ended = end();
    start = null;
    ended?.cancel?.();
    return ended !== null;
  }

  /**
   * True when the press is for the control. With Ctrl or Command it selects the card instead, and a copied style that
   * waits is painted.
   */
  function pressControl(event: PointerEvent, path: readonly Element[]): boolean {
    if (!path.some((element) => element.matches(CONTROL))) return false;
    forgetTap();
    const id = path.map((element) => element.getAttribute('data-id')).find(Boolean);
    if (id && event.button === 0 && surface.tool.value === 'select' && takeBrush(surface, pointOf(event), id)) {
      event.preventDefault();
      isClickSwallowed = true;
      return true;
    }
    isClickSwallowed = event.ctrlKey || event.metaKey;
    if (id && surface.tool.value === 'select' && !event.shiftKey) selectPressed(surface, id, isClickSwallowed);
    return true;
  }

  /** Counts taps on the same item, or on blank board. The browser's own double clicks don't know what was dragged. */
  function tap(point: BoardPointer, time: number): void {
    const id = hitAt(point);
    const isDouble = lastTap.time > 0 && lastTap.id === id && time - lastTap.time < DOUBLE_TAP_MS;
    lastTap = isDouble ? { id: '', time: 0 } : { id, time };
    if (isDouble && !point.additive) openAt(surface, point, id);
  }

  return {
    cancel,

    /** Starts what a handle, port or end of a connector does. */
    startFrom(event: PointerEvent, begins: (point: BoardPointer) => Gesture | null): void {
      if (event.button !== 0) return;
      event.stopPropagation();
      stageEl.value?.focus({ preventScroll: true });
      begin(event, begins(pointOf(event)));
    },

    /** Before anything on the board has the press: a second finger ends what the first has begun. */
    countFinger(event: PointerEvent): void {
      if (event.pointerType !== 'touch' || !pinch.down(event)) return;
      event.stopPropagation();
      cancel();
    },

    press(event: PointerEvent): void {
      const path = pathOf(event);
      if (gesture.value || pressControl(event, path) || event.button === 2) return;
      // This also ends a text that is being edited.
      stageEl.value?.focus({ preventScroll: true });
      const point = pointOf(event);
      pointer.value = point;
      const { value: tool } = surface.tool;
      if (event.button === 1 || spacePan.value || tool === 'hand') {
        event.preventDefault();
        begin(event, panBoard(surface, point));
      } else {
        // The other end of a pen rubs out.
        const name = event.button === 5 ? 'eraser' : tool;
        const hit = name === 'select' ? hitAt(point) : contentAt(point);
        const scroller = name === 'select' ? scrollerIn(path, event.pointerType === 'touch') : undefined;
        begin(event, scroller ? scrollCard(surface, point, scroller, hit) : TOOLS[name].press(surface, point, hit));
      }
    },

    move(event: PointerEvent): void {
      if (pinch.move(event)) return;
      const point = pointOf(event);
      pointer.value = point;
      if (gesture.value) gesture.value.move?.(point);
      // A port lies partly outside its card, which must not make it go away.
      else if (!pathOf(event).some((element) => element.matches('.board-port'))) hover.value = hitAt(point);
    },

    release(event: PointerEvent): void {
      if (pinch.up(event)) return;
      const point = pointOf(event);
      pointer.value = point;
      const pressed = start;
      start = null;
      end()?.release?.(point);
      if (!pressed || event.button !== 0) return;
      isClickSwallowed = hasLeft(pressed, point);
      if (isClickSwallowed) forgetTap();
      else tap(point, event.timeStamp);
    },

    /** The system took the pointer away. */
    lose(event: PointerEvent): void {
      pinch.up(event);
      cancel();
    },

    leave(): void {
      if (!gesture.value) hover.value = '';
    },

    click(event: MouseEvent): void {
      if (!isClickSwallowed) return;
      isClickSwallowed = false;
      event.stopPropagation();
      event.preventDefault();
    },
  };
}
