import { shallowRef } from 'vue';
import { OSTREL_ENTRIES_MIME, OSTREL_ENTRY_MIME } from '../../../../web/chat/entry/drag-payloads.ts';
import { TREE_DRAG_TYPE } from '../../tree/drag-payloads.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardFiles } from './board-files.ts';

const TAKEN = ['Files', TREE_DRAG_TYPE, OSTREL_ENTRY_MIME, OSTREL_ENTRIES_MIME];

/** Lets files and documents be dropped on a board. */
export function createDropTarget(surface: BoardSurface, files: BoardFiles) {
  /** Something that the board takes is held over it. */
  const isAimed = shallowRef(false);
  const takes = ({ dataTransfer }: DragEvent) =>
    !surface.board.readonly.value && TAKEN.some((type) => dataTransfer?.types.includes(type));

  return {
    isAimed,
    listeners: {
      dragover(event: DragEvent): void {
        // A card that takes it for itself has said so.
        const isForCard = event.defaultPrevented;
        if (!takes(event)) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
        isAimed.value = !isForCard;
      },
      dragleave({ currentTarget, relatedTarget }: DragEvent): void {
        const isInside = currentTarget instanceof Node && relatedTarget instanceof Node;
        if (!isInside || !currentTarget.contains(relatedTarget)) isAimed.value = false;
      },
      drop(event: DragEvent): void {
        isAimed.value = false;
        if (event.defaultPrevented || !takes(event)) return;
        event.preventDefault();
        event.stopPropagation();
        // So that the next key is about what was dropped.
        surface.stageEl.value?.focus({ preventScroll: true });
        files.drop(surface, event);
      },
    },
  };
}
