/*
 * Selects items with a frame pulled over the board. The press sets the selection it starts from,
 * moves only show the frame, and the release adds what marqueeHits picks from the candidates that
 * the index finds in the box.
 */
import { boundsOf, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { marqueeHits } from '../../../../src/common/board/geometry/hit-test.ts';
import type { Box } from '../../../../src/common/board/model/records.ts';
import type { BoardItem } from '../scene/board-index.ts';
import { type BoardPointer, DRAG_SLOP, type Gesture } from './gesture.ts';
import type { BoardSurface } from './surface.ts';

/** Cards come first, then drawing elements, then connectors. */
const KINDS = ['node', 'draw', 'edge'] as const;

/**
 * A connector counts by the box around its two ends, and one without a line has no frame and is
 * left out.
 */
function frameOf(item: BoardItem): Box | null {
  if (item.kind === 'node') return item.record;
  if (item.kind === 'draw') return elementFrame(item.record);
  return item.line && boundsOf([item.line.from, item.line.to]);
}

/** Selects what lies in the frame that is drawn. */
export function selectArea(surface: BoardSurface, start: BoardPointer): Gesture {
  const { board, draft, scene, kit } = surface;
  // Kept for cancel, since the press itself may already empty the selection.
  const before = board.selection.value;
  const kept = start.additive ? before : [];
  board.selection.value = kept;
  const boxTo = (point: BoardPointer) => boundsOf([start, point].map(({ x, y }) => ({ x, y })));
  return {
    move: (point) => (draft.value = { kind: 'marquee', ...boxTo(point) }),
    release(point) {
      const box = boxTo(point);
      // Both sides must be short to make it a click, so a flat frame of 200 by 2 still selects.
      if (box.width < DRAG_SLOP && box.height < DRAG_SLOP) return;
      const items = scene.value.index.inside(box).sort((a, b) => a.at - b.at);
      const frames = KINDS.flatMap((kind) => items.filter((item) => item.kind === kind)).flatMap((item) => {
        const frame = frameOf(item);
        return frame ? { ...frame, id: item.id } : [];
      });
      // The set drops items that were already selected.
      board.selection.value = [...new Set([...kept, ...marqueeHits(frames, box, kit.precisePick.value)])];
    },
    cancel: () => (board.selection.value = before),
  };
}
