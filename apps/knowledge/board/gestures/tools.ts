import { drawSection, drawShape, drawStroke, eraseStroke, pressMemo } from './drawing.ts';
import type { BoardPointer, Gesture, ToolName } from './gesture.ts';
import { pressEdge, pressLink } from './linking.ts';
import { selectArea } from './marquee.ts';
import { panBoard } from './panning.ts';
import { pressItem } from './selecting.ts';
import type { BoardSurface } from './surface.ts';

export interface Tool {
  /** The class of the stage while nothing goes on. */
  cursor?: string;
  /** A press on the board; `hit` is the id of what lies there, or empty. What it gives goes on until the release. */
  press(surface: BoardSurface, start: BoardPointer, hit: string): Gesture | null;
}

function select(surface: BoardSurface, start: BoardPointer, hit: string): Gesture | null {
  if (surface.item(hit)?.kind === 'edge') return pressEdge(surface, start, hit);
  const pressed = hit || surface.selectedShapeAt(start);
  return pressed ? pressItem(surface, start, pressed) : selectArea(surface, start);
}

/** Draws on blank board. What lies there already can be selected and moved with such a tool, too. */
const onBlank =
  (draw: Tool['press']): Tool['press'] =>
  (surface, start, hit) =>
    hit ? pressItem(surface, start, hit) : draw(surface, start, hit);

/** What each tool does. The work itself lies in the file of its kind. */
export const TOOLS: Record<ToolName, Tool> = {
  select: { press: select },
  hand: { cursor: 'cursor-grab', press: panBoard },
  pen: { cursor: 'cursor-cross', press: drawStroke },
  highlight: { cursor: 'cursor-laser', press: ({ laser }, start) => laser.point(start) },
  eraser: {
    cursor: 'cursor-cross',
    press: (surface, start, hit) => (eraseStroke(surface, start) || !hit ? null : pressItem(surface, start, hit)),
  },
  link: { cursor: 'cursor-cross', press: pressLink },
  memo: {
    cursor: 'cursor-text',
    press(surface, start, hit) {
      const pressed = hit || surface.selectedShapeAt(start);
      return pressed ? pressItem(surface, start, pressed) : pressMemo(surface, start);
    },
  },
  rect: { press: onBlank((surface, start) => drawShape(surface, start, 'rect')) },
  ellipse: { press: onBlank((surface, start) => drawShape(surface, start, 'ellipse')) },
  line: { press: onBlank((surface, start) => drawShape(surface, start, 'line')) },
  region: { press: onBlank((surface, start) => drawSection(surface, start, 'region')) },
  section: { press: onBlank((surface, start) => drawSection(surface, start, 'section')) },
};
