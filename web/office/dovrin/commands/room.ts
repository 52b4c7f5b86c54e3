import type { Rect } from '../../suite/core/geometry.ts';
import type { Presentation } from '../model/presentation.ts';
import { isPrompting } from '../slide/prompts.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';

export interface Room {
  place: Rect;
  /** The empty placeholder that is filled. */
  instead?: ReadonlySet<string>;
}

/** Where something new goes: into an empty place for it or for any content, or the middle of the slide. */
export function roomFor(
  { deck }: Presentation,
  editor: SlideEditor,
  types: readonly string[],
  { w, h }: { w: number; h: number },
): Room {
  const empty = editor.list.find(
    (object) => isPrompting(object) && ['obj', ...types].includes(object.placeholder?.type ?? ''),
  );
  if (empty) return { place: empty, instead: new Set([empty.id]) };
  const { w: width, h: height } = deck.size;
  return { place: { x: (width * (1 - w)) / 2, y: (height * (1 - h)) / 2, w: width * w, h: height * h } };
}
