import { computed, type ComputedRef, onScopeDispose, type Ref, shallowRef, watch } from 'vue';
import { bottomOf, boundsOf, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { formHeight } from '../generation/sizes.ts';
import type { BoardSurface } from '../gestures/surface.ts';

/** In pixels, from the edges of the board and from the selection. */
const MARGIN = 8;
const GAP = 12;
/** The knob and the dot above a selected shape, and the dot below it. */
const SHAPE_HANDLES = { above: 62, below: 36 };
/** The knob above a selected card, in board units. */
const KNOB = 28;
/** The toolbar lies there. */
const TOP = 56;

/** Where a bar stands beside what is selected: above it or, where there is no room, below. */
export function useBesideSelection(
  surface: BoardSurface,
  bar: Readonly<Ref<HTMLElement | null>>,
): ComputedRef<{ left: string; top: string }> {
  const { board, item, onStage, size: room } = surface;
  const size = shallowRef({ width: 0, height: 0 });
  const observer = new ResizeObserver(([entry]) => {
    const [box] = entry?.borderBoxSize ?? [];
    if (box) size.value = { width: box.inlineSize, height: box.blockSize };
  });
  watch(bar, (element) => {
    observer.disconnect();
    if (element) observer.observe(element);
  });
  onScopeDispose(() => observer.disconnect());

  return computed(() => {
    const items = board.selection.value.flatMap((id) => item(id) ?? []);
    const bounds = boundsOf(
      items.flatMap((each) => {
        if (each.kind === 'edge') return each.line?.pts ?? [];
        return each.kind === 'draw' ? elementFrame(each.record) : each.record;
      }),
    );
    const { zoom } = board.camera.value;
    const [single] = items.length === 1 ? items : [];
    const isCard = single?.kind === 'node' && single.record.type !== 'group';
    const cardEnds = isCard ? { above: KNOB * zoom, below: formHeight(single.record) * zoom } : { above: 0, below: 0 };
    const { above, below } = single?.kind === 'draw' ? SHAPE_HANDLES : cardEnds;

    const { width, height } = size.value;
    const start = onStage(bounds);
    const upper = start.top - above - GAP - height;
    const lower = onStage({ x: bounds.x, y: bottomOf(bounds) }).top + below + GAP;
    const top = upper >= TOP ? upper : lower + height + MARGIN <= room.value.height ? lower : TOP;
    const left = start.left + (bounds.width * zoom - width) / 2;
    const within = (value: number, end: number) => `${Math.round(Math.max(MARGIN, Math.min(value, end - MARGIN)))}px`;
    return { left: within(left, room.value.width - width), top: within(top, room.value.height - height) };
  });
}
