import type { Rect } from '../../core/geometry.ts';
import type { DrawingObject } from '../model.ts';
import type { Drawing } from '../paint/drawing.ts';

/** What an app offers to the editor of its drawing objects. */
export interface DrawingHost {
  readonly drawing: Drawing;
  /** As the document has them now. */
  objects: () => readonly DrawingObject[];
  /**
   * Takes the result of an action as one step that can be undone. `label` is a text to translate. Steps in a row with the
   * same `joins` are undone together.
   */
  change: (label: string, objects: readonly DrawingObject[], joins?: string) => void;
  /** The page's place and size in the layer, by which objects line up. */
  page: () => Rect;
  readOnly?: () => boolean;
  /** Other objects are selected. */
  selected?: () => void;
  /** Lets the user type into an object's text. `from` is the click or the key that asked for it. */
  editText?: (object: DrawingObject, from: MouseEvent | KeyboardEvent | null) => void;
  /** Ends that, because the user has turned to something else. */
  endText?: () => void;
  /** Opens what can't be edited in place, as a chart's data. */
  open?: (object: DrawingObject) => void;
  /** How new objects look. */
  style?: (object: DrawingObject) => DrawingObject;
}
