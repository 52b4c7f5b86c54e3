import type { BoardPointer, Gesture, ToolName } from './gesture.ts';
import { selectArea } from './marquee.ts';
import { pressItem } from './selecting.ts';
import type { BoardSurface } from './surface.ts';

export interface Tool {
  /** The class of the stage while nothing goes on. */
  cursor?: string;
  /** The tool gives way to "select" once it has placed something. */
  isOnce?: boolean;
  /** A press on the board; `hit` is the id of what lies there, or empty. What it gives goes on until the release. */
  press(surface: BoardSurface, start: BoardPointer, hit: string): Gesture | null;
}

const select = (surface: BoardSurface, start: BoardPointer, hit: string): Gesture | null =>
  hit ? pressItem(surface, start, hit) : selectArea(surface, start);

/** What each tool does. A tool's work lies in a file of its own, and its line here. */
export const TOOLS: Partial<Record<ToolName, Tool>> = {
  select: { press: select },
  hand: { cursor: 'cursor-grab', press: (surface, start) => panBoard(surface, start) },
};

export function panBoard({ board }: BoardSurface, start: BoardPointer): Gesture {
  let last = start;
  return {
    cursor: 'cursor-grab',
    move(point) {
      board.panBy(point.cx - last.cx, point.cy - last.cy);
      last = point;
    },
  };
}
