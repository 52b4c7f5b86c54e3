import { shallowRef } from 'vue';
import type { LINE_MENU } from '../../../../src/common/board/geometry/lines.ts';
import type { GeoStamp } from '../../../../src/common/board/model/frame-shapes.ts';
import { type Canvas, DEFAULT_INK, type Drawing, type GenMode } from '../../../../src/common/board/model/records.ts';
import type { Pictures } from '../session/pictures.ts';

export type ShapeKind = GeoStamp['id'];
export type LineKind = (typeof LINE_MENU)[number]['id'];

/** What was copied on a board, as it was then. */
export interface Clip extends Canvas {
  drawing: Drawing;
  /** The base and the key of the board that it came from, and what reads its pictures there. */
  kb: string;
  board: string;
  pictures: Pick<Pictures, 'read'>;
  /** What the system's clipboard got. While that still has it, nothing newer was copied elsewhere. */
  text: string;
  /** How often it was pasted, so that copies don't hide one another. */
  pasted: number;
}

export type Kit = ReturnType<typeof createKit>;

/** What the tools of a window draw with, and what was copied: it stays the same from board to board. */
export function createKit() {
  return {
    ink: shallowRef<string>(DEFAULT_INK),
    inkWidth: shallowRef(2),
    /** What the shape tool draws, and the line tool. */
    shape: shallowRef<ShapeKind>('rectangle'),
    line: shallowRef<LineKind>('arrow'),
    /** Id of the item whose style is painted onto the next one that is pressed, or empty. */
    brush: shallowRef(''),
    /** Id of the picture whose visible part is being chosen, or empty. */
    cropping: shallowRef(''),
    clip: shallowRef<Clip | null>(null),
    /** The row of the section menu that was used last. */
    sectionPick: shallowRef(''),
    /** What the next generating card makes: the same as the last one. */
    genMode: shallowRef<GenMode>('image'),
    /** Memos take the colours in turn, from yellow on. */
    memoCount: shallowRef(2),

    /** A frame selects only what lies wholly inside it. */
    precisePick: shallowRef(false),
    /** A selected shape has handles that copy it to one side. */
    quickCreate: shallowRef(true),
    /** The size is shown while something is resized. */
    showSize: shallowRef(false),
    /** Exported pictures have no background. */
    clearExport: shallowRef(false),
    gridOn: shallowRef(true),
    mapOn: shallowRef(false),
    outlineOn: shallowRef(false),
  };
}
