/*
 * Holds the toolbar's tools as constant data, in groups, and derives the type of an item from that
 * table. `satisfies` checks the entries against the interface while `as const` keeps their literal
 * values, so the type follows the table when an entry is added or removed.
 */
import type { TextKey } from '../../texts/dictionary.ts';
import type { ToolName } from '../gestures/gesture.ts';

interface ToolSpec {
  id: string;
  icon: string;
  label: TextKey;
  /** The key that does the same. */
  key: string;
  /**
   * Not always the same as `id`: the item `files` picks the tool `region`, while the item `region`
   * picks `section`.
   */
  tool: ToolName;
}

/** The tools in their groups, the most used first: what has no room goes from the end into the menu. */
export const TOOL_GROUPS = [
  [
    { id: 'select', icon: 'mousePointer2', label: 'canvasSelect', key: 'V', tool: 'select' },
    { id: 'hand', icon: 'hand', label: 'canvasHand', key: 'H', tool: 'hand' },
  ],
  [
    { id: 'memo', icon: 'type', label: 'canvasMemo', key: 'T', tool: 'memo' },
    { id: 'rect', icon: 'square', label: 'canvasShape', key: 'S', tool: 'rect' },
    { id: 'link', icon: 'spline', label: 'canvasLink', key: 'C', tool: 'link' },
    { id: 'line', icon: 'minus', label: 'canvasLine', key: 'L', tool: 'line' },
  ],
  [
    { id: 'pen', icon: 'pen', label: 'canvasPen', key: 'P', tool: 'pen' },
    { id: 'eraser', icon: 'eraser', label: 'canvasEraser', key: 'E', tool: 'eraser' },
    { id: 'highlight', icon: 'laser', label: 'canvasHighlight', key: 'J', tool: 'highlight' },
  ],
  [
    { id: 'files', icon: 'folder', label: 'canvasRegion', key: 'G', tool: 'region' },
    { id: 'region', icon: 'rectangleHorizontal', label: 'canvasSection', key: 'Shift+S', tool: 'section' },
  ],
] as const satisfies readonly (readonly ToolSpec[])[];

/**
 * The first index takes any group and the second any item in it, which gives a union of the exact
 * entries.
 */
export type ToolItem = (typeof TOOL_GROUPS)[number][number];
