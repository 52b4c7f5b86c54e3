import { computed, reactive } from 'vue';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import { findSideItem, type SideState } from '../state.ts';
import { customFolder, type DropPlace, type Filing } from './filing.ts';

/** The target that takes a session out of its folder. */
export const ROOT_DROP = 'root';

interface Drag {
  /** What is dragged: a session or one of the user's folders, never both. */
  sid: string;
  folderId: string;
  /** The target under the pointer, if it would take the drop. */
  over: string;
  place: DropPlace;
}

const NO_DRAG: Drag = { sid: '', folderId: '', over: '', place: 'before' };

/** Dragging sessions into and out of folders, and folders past each other. A target names itself in `data-drop`. */
export function createDragging(side: SideState, filing: Filing) {
  const drag = reactive({ ...NO_DRAG });
  const armTimer = createTimer(0);
  const dragCanExit = computed(() => !!side.membership[drag.sid]);

  function armDragState({ dataTransfer }: DragEvent, what: 'sid' | 'folderId', id: string): void {
    if (!dataTransfer) return;
    dataTransfer.effectAllowed = 'move';
    dataTransfer.setData('text/plain', id);
    // Not in this task: the browser cancels a drag whose surroundings change while it starts.
    armTimer.restart(() => Object.assign(drag, NO_DRAG, { [what]: id }));
  }

  function onDragEnd(): void {
    armTimer.cancel();
    Object.assign(drag, NO_DRAG);
  }

  function dropAllowed(target: string): boolean {
    if (target === ROOT_DROP) return dragCanExit.value;
    if (!customFolder(side, target)) return false;
    return drag.folderId ? target !== drag.folderId : !!drag.sid && target !== side.membership[drag.sid];
  }

  /** Aims at the target under the pointer. False leaves the browser's default in place, which refuses the drop. */
  function aim(event: DragEvent): boolean {
    const selector = drag.folderId ? '.side-folder[data-drop]' : '[data-drop]';
    const row = event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null;
    const target = row?.dataset.drop ?? '';
    drag.over = dropAllowed(target) ? target : '';
    if (!row || !drag.over) return false;
    event.preventDefault();
    event.stopPropagation();
    const { top, height } = row.getBoundingClientRect();
    drag.place = event.clientY < top + height / 2 ? 'before' : 'after';
    return true;
  }

  function onDropTargetOver(event: DragEvent): void {
    if (aim(event) && event.dataTransfer) event.dataTransfer.dropEffect = 'move';
  }

  function onDropTargetLeave({ currentTarget, relatedTarget }: DragEvent): void {
    const inside =
      currentTarget instanceof Node && relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
    if (!inside) drag.over = '';
  }

  function onDropTarget(event: DragEvent): void {
    if (!aim(event)) return;
    const { sid, folderId, over, place } = drag;
    onDragEnd();
    const item = findSideItem(side, sid);
    if (folderId) filing.moveFolder(folderId, over, place);
    else if (item) filing.moveSessionToFolder(item, over === ROOT_DROP ? '' : over);
  }

  return {
    drag,
    dragCanExit,
    onRowDragStart: (event: DragEvent, sid: string) => armDragState(event, 'sid', sid),
    onFolderDragStart: (event: DragEvent, id: string) => customFolder(side, id) && armDragState(event, 'folderId', id),
    onDragEnd,
    onDropTargetOver,
    onDropTargetLeave,
    onDropTarget,
  };
}
