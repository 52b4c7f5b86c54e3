// What is dragged to, from and within the tree and the lists. Documents move, files and folders are imported.

import { computed, type InjectionKey, shallowRef } from 'vue';
import { OSTREL_ENTRIES_MIME, OSTREL_ENTRY_MIME } from '../../../web/chat/entry/drag-payloads.ts';
import { splitLocalDrop } from '../../../web/services/files/local-files.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import type { ImportApi } from '../import/import-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import { collectDroppedFiles } from '../tree/collect-files.ts';
import { type DraggedEntry, type DropZone, TREE_DRAG_TYPE, type TreeDragItem } from '../tree/drag-payloads.ts';
import { dropZoneFromY, isTrivialDrag } from '../tree/dropping.ts';
import { parseWorkspaceDrag } from '../tree/read-drag.ts';
import { pruneNestedSelection, selKey } from '../tree/selection.ts';
import type { BrowseApi } from './browse-api.ts';

export type Dragging = ReturnType<typeof createDragging>;
export const DRAGGING: InjectionKey<Dragging> = Symbol('drag and drop');

/** Something to drop on: a document, or the top of the base. */
export interface DropPlace {
  /** `e:<id>`, or "root". */
  key: string;
  /** Empty for the top. */
  id: string;
  title?: string;
}

export const ROOT_PLACE: DropPlace = { key: 'root', id: '' };
export const placeOf = (id: string, title?: string): DropPlace =>
  id ? { key: `e:${id}`, id, ...(title && { title }) } : ROOT_PLACE;

interface Context {
  tr: Tr;
  browse: Pick<BrowseApi, 'selection' | 'findMeta' | 'tree' | 'moving' | 'openEntry' | 'readonly'>;
  importing: Pick<ImportApi, 'ingestLocalFiles' | 'ingestWorkspaceItems'>;
}

/** Writes what other parts of the shell read: chats, boards, and this app's other windows. */
function writeItems(transfer: DataTransfer, items: readonly TreeDragItem[]): void {
  const text = JSON.stringify({ items });
  for (const type of ['text/plain', OSTREL_ENTRY_MIME, TREE_DRAG_TYPE]) transfer.setData(type, text);
}

/** The pointer carries the number of documents. */
function showCount(event: DragEvent, count: number): void {
  const row = event.currentTarget;
  if (count < 2 || !(row instanceof HTMLElement)) return;
  const ghost = Object.assign(document.createElement('div'), { className: 'kb-drag-ghost', textContent: count });
  const root = row.getRootNode();
  (root instanceof ShadowRoot ? root : document.body).append(ghost);
  event.dataTransfer?.setDragImage(ghost, 12, 12);
  requestAnimationFrame(() => ghost.remove());
}

export function createDragging({ tr, browse, importing }: Context) {
  const { selection, findMeta, tree, moving, openEntry, readonly } = browse;
  /** The documents that are dragged within this window. A drag tells them only when it is dropped. */
  let dragged: readonly DraggedEntry[] = [];
  let isTabDragged = false;
  let origin: { x: number; y: number } | null = null;
  const aim = shallowRef<{ place: DropPlace; zone: DropZone; isImport: boolean } | null>(null);
  const tabBarAimed = shallowRef(false);

  function endDrag(): void {
    dragged = [];
    isTabDragged = false;
    origin = null;
    aim.value = null;
    tabBarAimed.value = false;
  }
  // A row that leaves the page ends its drag unheard. But the pointer doesn't move while something is dragged.
  useListener(window, 'pointermove', () => (dragged.length > 0 || aim.value) && endDrag());

  const typesOf = ({ dataTransfer }: DragEvent) => dataTransfer?.types ?? [];
  /** Files of the user's computer or of the workspace. The tree's own drags have a type that theirs lack. */
  function isImport(event: DragEvent): boolean {
    const types = typesOf(event);
    if (types.includes(TREE_DRAG_TYPE)) return false;
    return ['Files', OSTREL_ENTRY_MIME, OSTREL_ENTRIES_MIME].some((type) => types.includes(type));
  }

  function entryItem(id: string): DraggedEntry {
    const { title = '', path = '' } = findMeta(id) ?? {};
    return { kind: 'entry', id, title, path };
  }

  function start(event: DragEvent, items: readonly DraggedEntry[]): void {
    const { dataTransfer, clientX: x, clientY: y } = event;
    if (!dataTransfer) return;
    dragged = items;
    origin = { x, y };
    dataTransfer.effectAllowed = 'copyMove';
    writeItems(dataTransfer, items);
    showCount(event, items.length);
  }

  function zoneAt(event: DragEvent, { id }: DropPlace, into: boolean): DropZone {
    if (into || !id || !(event.currentTarget instanceof Element)) return 'into';
    const { top, height } = event.currentTarget.getBoundingClientRect();
    return dropZoneFromY(event.clientY, top, height);
  }

  function over(event: DragEvent, place: DropPlace, { into = false } = {}): void {
    const isForeign = isImport(event);
    if (!isForeign && dragged.length === 0) return;
    event.preventDefault();
    event.stopPropagation();
    const zone = isForeign ? 'into' : zoneAt(event, place, into);
    const isAllowed = isForeign ? !readonly.value : moving.canDrop(dragged, place.id, zone);
    if (event.dataTransfer) event.dataTransfer.dropEffect = isAllowed ? (isForeign ? 'copy' : 'move') : 'none';
    const { place: before, zone: zoneBefore } = aim.value ?? {};
    if (!isAllowed) aim.value = null;
    else if (before?.key !== place.key || zoneBefore !== zone) aim.value = { place, zone, isImport: isForeign };
  }

  /** The browser empties a drop when the event is over, so all is taken from it at once. */
  function importDrop({ dataTransfer }: DragEvent, parent: string): void {
    if (!dataTransfer || readonly.value) return;
    const items = parseWorkspaceDrag(dataTransfer);
    if (items.length > 0) void importing.ingestWorkspaceItems(items, parent);
    else {
      const dropped = splitLocalDrop(dataTransfer);
      void importing.ingestLocalFiles(() => collectDroppedFiles(dropped), parent);
    }
  }

  function drop(event: DragEvent, place: DropPlace): void {
    const [items, from, isForeign, zone] = [dragged, origin, isImport(event), aim.value?.zone ?? 'into'];
    if (!isForeign && items.length === 0) return;
    event.preventDefault();
    event.stopPropagation();
    endDrag();
    if (isForeign) importDrop(event, place.id);
    // A click whose pointer slipped.
    else if (!isTrivialDrag(from, { x: event.clientX, y: event.clientY })) void moving.drop(items, place.id, zone);
  }

  return {
    endDrag,

    /** Takes along all that is selected when the row is. */
    dragEntry(event: DragEvent, id: string): void {
      selection.ensureRowSelected(selKey({ id }));
      const items = selection.selectedIds.value.map(entryItem);
      start(event, pruneNestedSelection(items, tree.index.value));
    },

    dragTab(event: DragEvent, id: string): void {
      start(event, [entryItem(id)]);
      isTabDragged = true;
    },

    /** A whole base becomes the subject of a chat. It can't be moved. */
    dragBase({ dataTransfer }: DragEvent, { id, title }: { id: string; title: string }): void {
      if (!dataTransfer) return;
      dataTransfer.effectAllowed = 'copy';
      writeItems(dataTransfer, [{ kind: 'kb', id, title }]);
    },

    /** The handlers of an element that takes drops. `into` is for one that has no place beside it. */
    takesDrops: (place: DropPlace, options?: { into?: boolean }) => ({
      onDragover: (event: DragEvent) => over(event, place, options),
      onDrop: (event: DragEvent) => drop(event, place),
      onDragleave({ currentTarget, relatedTarget }: DragEvent): void {
        const isInside = currentTarget instanceof Node && relatedTarget instanceof Node;
        if (!(isInside && currentTarget.contains(relatedTarget)) && aim.value?.place.key === place.key) {
          aim.value = null;
        }
      },
    }),

    /** Shows where a drop would go. */
    rowDropClass: (key: string) => (aim.value?.place.key === key ? `drop-${aim.value.zone}` : ''),

    /** Files are held over the tree or a list; says where they would go. */
    importDropLabel: computed(() => {
      const { place, isImport: isForeign } = aim.value ?? {};
      if (!place || !isForeign) return '';
      return place.id
        ? tr('importInto', { title: place.title || findMeta(place.id)?.title || tr('untitledDoc') })
        : tr('importIntoRoot');
    }),

    /** Documents that are dropped on the tabs are opened. */
    tabBarAimed,
    tabBar: {
      onDragover(event: DragEvent): void {
        if (dragged.length === 0 || isTabDragged) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
        tabBarAimed.value = true;
      },
      onDragleave: () => void (tabBarAimed.value = false),
      async onDrop(event: DragEvent): Promise<void> {
        const items = dragged;
        if (items.length === 0 || isTabDragged) return;
        event.preventDefault();
        event.stopPropagation();
        endDrag();
        for (const { id } of items) await openEntry(id, null, { newTab: true });
      },
    },

    /** Elsewhere in the window files go nowhere. */
    refuse(event: DragEvent): void {
      if (event.defaultPrevented || !isImport(event)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    },
  };
}
