import type { DraggedEntry } from '../../../web/chat/entry/drag-payloads.ts';
import type { DropZone } from './drag-payloads.ts';
import { nodesAbove, type TreeIndex } from './loaded-tree.ts';

/** A pointer that moved less was pressed, not dragged. */
const TRIVIAL_DRAG_PX = 6;

interface Point {
  x: number;
  y: number;
}

export function isTrivialDrag(start: Partial<Point> | null, end: Partial<Point>): boolean {
  // Without a starting point the distance is no number, and so not smaller than any.
  return Math.hypot(Number(end.x) - Number(start?.x), Number(end.y) - Number(start?.y)) < TRIVIAL_DRAG_PX;
}

/** A single entry lies on itself. Several are put in order around the one they are dropped on. */
export function isNoopInternalDrop(items: readonly { id: string }[], target: { id?: string } | null): boolean {
  return items.length === 1 && !!target?.id && items[0]?.id === target.id;
}

export function dropZoneFromY(pointerY: number, rowTop: number, rowHeight: number): DropZone {
  if (!(Number.isFinite(rowHeight) && rowHeight > 0)) return 'into';
  const part = (pointerY - rowTop) / rowHeight;
  if (part <= 1 / 3) return 'before';
  return part >= 2 / 3 ? 'after' : 'into';
}

function isSelfOrDescendant(index: TreeIndex, source: string, destination: string): boolean {
  if (!source) return false;
  return source === destination || nodesAbove(index, destination).some(({ id }) => id === source);
}

/** `parent` is what the entries would lie in; empty for the root. No entry goes into itself. */
export function canDropSelection(items: readonly { id: string }[], parent: string, index: TreeIndex): boolean {
  return !items.some(({ id }) => isSelfOrDescendant(index, id, parent));
}

/** The folder that takes the content of a dragged directory, below the place of the drop; empty for a file. */
export function draggedEntryFolder({ path, dir = false, mount = '' }: DraggedEntry): string {
  return dir ? mount.trim() || (path.split('/').findLast(Boolean) ?? '') : '';
}
