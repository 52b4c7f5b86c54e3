// Entries that are dragged: from here, from other windows, and files from outside the shell.

import { computed, onScopeDispose, ref } from 'vue';
import { COMPUTER_ROOT } from '../../../src/common/file-api.ts';
import { OSTREL_ENTRIES_MIME, OSTREL_ENTRY_MIME, parseEntriesDragData } from '../../../web/chat/entry/drag-payloads.ts';
import { splitLocalDrop } from '../../../web/services/files/local-files.ts';
import { IS_MAC } from '../../../web/core/keys/accelerators.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import { type Browser, isComputerCwd, isTrashPath } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import type { Changes } from '../changes/changes.ts';
import { canDropTo, snapshotOf } from '../changes/transfers.ts';
import type { Row } from '../list/kinds.ts';
import type { Selection } from '../list/selection.ts';

const SPRING_MS = 800;

export function createDragging({ cwd, isReadOnly, load }: Browser, selection: Selection, changes: Changes) {
  /** What is dragged from this window; its paths can't be read from the drag before the drop. */
  const dragged = ref<readonly string[]>([]);
  const target = ref<{ path: string; mode: 'move' | 'copy' | 'none' } | null>(null);
  const badge = ref<{ x: number; y: number; copy: boolean } | null>(null);
  /** Files from outside the shell are over the window. */
  const isOutside = ref(false);
  const spring = createTimer(SPRING_MS);
  let springTarget = '';

  const typesOf = ({ dataTransfer }: DragEvent) => dataTransfer?.types ?? [];
  const isEntryDrag = (event: DragEvent) =>
    typesOf(event).includes(OSTREL_ENTRIES_MIME) || typesOf(event).includes(OSTREL_ENTRY_MIME);
  const isOutsideDrag = (event: DragEvent) => !isEntryDrag(event) && typesOf(event).includes('Files');

  /** Some drags, such as those from a chat, allow nothing else; and what lies outside the roots can't leave its place. */
  function wantCopy({ dataTransfer, altKey, ctrlKey }: DragEvent): boolean {
    const onlyCopy = dataTransfer?.effectAllowed === 'copy' || dragged.value.some(isComputerCwd);
    return onlyCopy || (IS_MAC ? altKey : ctrlKey);
  }

  function clearSpring(): void {
    spring.cancel();
    springTarget = '';
  }

  function armSpring(path: string): void {
    if (springTarget === path) return;
    clearSpring();
    springTarget = path;
    spring.start(() => {
      if (target.value?.path === path) void load(path);
    });
  }

  function clearHover(): void {
    clearSpring();
    target.value = null;
  }

  function endDrag(): void {
    dragged.value = [];
    badge.value = null;
    clearHover();
  }

  function updateBadge({ clientX, clientY }: DragEvent, copy: boolean): void {
    if (dragged.value.length > 0) badge.value = { x: clientX, y: clientY, copy };
  }

  /** Of a drag from elsewhere only the target can be judged. */
  function isAllowed(path: string, copy: boolean): boolean {
    if (isComputerCwd(path) || (path === cwd.value && isReadOnly.value)) return false;
    if (path === TRASH_ROOT) return !copy && !dragged.value.some(isTrashPath);
    return dragged.value.length === 0 || canDropTo(dragged.value, path, copy);
  }

  function hover(event: DragEvent, path: string, { background = false } = {}): void {
    if (!isEntryDrag(event)) return;
    event.preventDefault();
    event.stopPropagation();
    const copy = wantCopy(event);
    const allowed = isAllowed(path, copy);
    const mode = allowed ? (copy ? 'copy' : 'move') : 'none';
    updateBadge(event, copy);
    // The folder that is on show is no place to point at.
    target.value = { path: background ? '' : path, mode };
    if (event.dataTransfer) event.dataTransfer.dropEffect = mode;
    if (allowed && !background) armSpring(path);
    else clearSpring();
  }

  async function drop(event: DragEvent, path: string): Promise<void> {
    if (!isEntryDrag(event)) return;
    event.preventDefault();
    event.stopPropagation();
    const sources =
      dragged.value.length > 0 ? dragged.value : parseEntriesDragData(event.dataTransfer).map((e) => e.path);
    const copy = wantCopy(event);
    const allowed = isAllowed(path, copy);
    endDrag();
    if (!allowed) return;
    // In the trash each entry gets a folder of its own, and the user is asked, as for any removal.
    if (path === TRASH_ROOT) await changes.remove(sources.map((source) => ({ path: source, label: nameOf(source) })));
    else if (canDropTo(sources, path, copy)) await changes.runDrop(sources, path, copy);
  }

  function takeOutsideFiles(event: DragEvent): void {
    event.preventDefault();
    const { files, dirs } = splitLocalDrop(event.dataTransfer);
    if (!isReadOnly.value) void changes.uploadFiles([...files, ...dirs], cwd.value);
  }

  // A row that has left the page ends its drag unheard; but while something is dragged, the pointer doesn't move.
  useListener(window, 'pointermove', () => dragged.value.length > 0 && endDrag());
  onScopeDispose(clearHover);

  return {
    badge,
    draggedCount: computed(() => dragged.value.length),
    isOutside,
    target,
    hover,
    drop,

    onRowDrag(event: DragEvent, row: Row): void {
      const { dataTransfer, currentTarget } = event;
      if (!dataTransfer) return;
      if (!selection.isSel(row.path)) selection.only(row);
      const rows = selection.selectedEntries.value;
      dataTransfer.effectAllowed = 'all';
      dataTransfer.setData(OSTREL_ENTRIES_MIME, JSON.stringify(snapshotOf(rows)));
      dataTransfer.setData(OSTREL_ENTRY_MIME, JSON.stringify({ path: row.path, dir: row.dir }));
      dragged.value = rows.map(({ path }) => path);
      updateBadge(event, false);
      setEmptyDragImage(dataTransfer, event);
      // Heard here also when a folder has sprung open, and the row is no longer in the page.
      currentTarget?.addEventListener('dragend', endDrag, { once: true });
    },

    /** How a row, a crumb or a place shows that it is the target. */
    dropClass: (path: string) =>
      target.value?.path === path && path !== COMPUTER_ROOT && (target.value.mode === 'none' ? 'drop-no' : 'drop-ok'),

    /** For the window as a whole. */
    onDragLeave({ relatedTarget, currentTarget }: DragEvent): void {
      if (relatedTarget instanceof Node && currentTarget instanceof Node && currentTarget.contains(relatedTarget))
        return;
      isOutside.value = false;
      badge.value = null;
      clearHover();
    },
    onMainDragOver(event: DragEvent): void {
      isOutside.value = isOutsideDrag(event);
      if (isOutside.value) event.preventDefault();
      else hover(event, cwd.value, { background: true });
    },
    async onDrop(event: DragEvent): Promise<void> {
      isOutside.value = false;
      if (isOutsideDrag(event)) takeOutsideFiles(event);
      else await drop(event, cwd.value);
    },
  };
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** The badge stands for the entries. Without a place of its own, the browser lets the image fly in from the corner. */
function setEmptyDragImage(transfer: DataTransfer, { clientX, clientY }: DragEvent): void {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 });
  canvas.style.cssText = `position: fixed; left: ${clientX}px; top: ${clientY}px; opacity: 0; pointer-events: none;`;
  document.body.append(canvas);
  try {
    transfer.setDragImage(canvas, 0, 0);
  } catch {
    // Some environments have an image of their own, and keep it.
  }
  requestAnimationFrame(() => canvas.remove());
}
