// What a drag of an icon means, whether the browser drives it or a finger does.

import { setAppDragData } from '../../chat/entry/app-drag.ts';
import { desktopDropData } from '../../chat/entry/open-chat.ts';
import type { IconPositionMap } from '../../core/records/desktop.ts';
import { store } from '../../core/store.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { mergeIntoFolder, openFolder, putIntoFolder, reorderFolderItem, takeOutOfFolders } from '../folders/folders.ts';
import { saveIconPos } from '../prefs/save.ts';
import { addToDesktop } from '../shortcuts/shortcuts.ts';
import { isWithin } from '../within.ts';
import {
  clearDrop,
  dragGrab,
  dragKey,
  type DragPoint,
  type DropMode,
  iconBoxAt,
  setDrop,
  takeDrag,
} from './drag-state.ts';
import { cellId, DESKTOP_ICON_GAP, desktopCellAt, insertIconInColumn, nearestFreeCell } from './grid.ts';
import { type DesktopItem, isAppKey } from './items.ts';
import {
  activeIconPos,
  desktopBox,
  desktopFree,
  desktopGrid,
  desktopLayout,
  desktopNarrow,
  initializeNarrowLayout,
  layoutColumnLimit,
  pinCurrentLayout,
  shownCell,
  takenCells,
} from './layout.ts';
import { desktopIconsRef, pageAtScroll, stopPageTurning, trackDragPage } from './paging.ts';

/** How much of an icon's height, at its top and at its bottom, means "beside it" when an app is held over it. */
const EDGE_SHARE = { folder: 0.22, app: 0.3 };

/**
 * Without an icon under the pointer the grab point is the top left corner. The ghost and the final
 * cell are both computed from it.
 */
export function beginIconDrag(point: DragPoint, item: DesktopItem): void {
  initializeNarrowLayout();
  const box = iconBoxAt(point);
  dragGrab.dx = box ? point.clientX - box.left : 0;
  dragGrab.dy = box ? point.clientY - box.top : 0;
  dragKey.value = item.key;
}

/** Starts a native drag. An app also travels as a reference, which a chat can take. */
export function iconDragStart(event: DragEvent, item: DesktopItem): void {
  beginIconDrag(event, item);
  // The narrow desktop without stored positions refuses the native drag; takeDrag then undoes the
  // key that beginIconDrag has just set.
  if (desktopNarrow.value && !store.narrowIconPos) {
    event.preventDefault();
    takeDrag();
  } else if (item.kind === 'app' && event.dataTransfer) {
    event.dataTransfer.effectAllowed = 'copyMove';
    setAppDragData(event.dataTransfer, item);
  }
}

export function iconDragOver(point: DragPoint, target: DesktopItem): void {
  // Clearing here removes the mark that the previous target may have left.
  if (!dragKey.value || dragKey.value === target.key) return clearDrop();
  const box = iconBoxAt(point);
  // For a box of height 100 with its top at 200, a pointer at 225 gives a depth of 0.25: 'into' on
  // a folder, but still 'before' on an app. Without a usable box the depth is the middle.
  setDrop(target.key, intentOver(target, box?.height ? (point.clientY - box.top) / box.height : 0.5));
}

/** `depth` is 0 at the top edge of the target and 1 at its bottom edge. */
function intentOver({ kind }: DesktopItem, depth: number): DropMode {
  // A file cannot take anything in, and only apps go into folders, so the target is just split
  // into two halves.
  if (kind === 'file' || !isAppKey(dragKey.value)) return depth < 0.5 ? 'before' : 'after';
  if (depth < EDGE_SHARE[kind]) return 'before';
  if (depth > 1 - EDGE_SHARE[kind]) return 'after';
  return kind === 'folder' ? 'into' : 'merge';
}

export function iconDrop(point: DragPoint, target: DesktopItem): void {
  stopPageTurning();
  // The intent has to be read before anything else happens, because takeDrag also empties the
  // shared drag state.
  const { src, mode } = takeDrag();
  if (!src || src === target.key) return;
  if (mode === 'into' && target.kind === 'folder') return putIntoFolder(target.folder.id, src);
  if (mode === 'merge') return mergeIntoFolder(target.key, src);

  const cell = shownCell(target.key);
  // 'after' on the last row gives a row equal to the row count, which insertIconInColumn takes as
  // the head of the next column.
  const row = (cell?.row ?? 0) + Number(mode === 'after');
  const moves =
    cell && insertIconInColumn(desktopLayout.value, src, cell.col, row, desktopGrid.value.rows, layoutColumnLimit());
  // An empty set of moves still counts as a success, so an app dropped beside its own place stays
  // there. Null, from a target without a cell or a run that leaves the grid, falls back to the
  // pointer's position.
  if (moves) applyIconPositions(src, moves);
  else placeIconAtPointer(src, point);
}

export function folderIconDragOver(point: DragPoint, target: DesktopItem): void {
  const members = openFolder.value?.items ?? [];
  // Only a member of the open folder can be reordered in it.
  if (dragKey.value === target.key || !members.includes(dragKey.value)) return clearDrop();
  const box = iconBoxAt(point);
  // Folder icons are split left and right, not top and bottom.
  setDrop(target.key, box && point.clientX < box.left + box.width / 2 ? 'before' : 'after');
}

export function folderIconDrop(target: DesktopItem): void {
  stopPageTurning();
  const { src, mode } = takeDrag();
  if (src && src !== target.key) reorderFolderItem(src, target.key, mode === 'after' ? 'after' : 'before');
}

export function desktopDragOver(point: DragPoint): void {
  trackDragPage(point);
  // Over an icon the mark stays, since that icon's own handler sets it.
  if (!isWithin(point.target, '.dicon')) clearDrop();
}

/** A drop that no icon took: of an icon, or of something from outside. Windows see to their own. */
export function desktopDragDrop(point: DragPoint & { dataTransfer?: DataTransfer | null }): void {
  stopPageTurning();
  const { src } = takeDrag();
  // The drag has been ended by now even if a window takes the drop. The backdrop of a folder's
  // pop-up counts as desktop, so dropping there takes an icon out of its folder.
  if (isWithin(point.target, '.window, .sys-mask:not(.folder-pop-mask)')) return;
  if (!src && point.dataTransfer)
    desktopDropData(point.dataTransfer, (path, dir) => addToDesktop(path, { dir })).catch(notifyError);
  else if (src && !isWithin(point.target, '.folder-pop')) placeIconAtPointer(src, point);
}

/** The centre of the dragged icon picks the cell, wherever it was grabbed. */
function placeIconAtPointer(src: string, { clientX, clientY }: DragPoint): void {
  const area = desktopIconsRef.value?.getBoundingClientRect();
  // Without free placement there is no cell to choose, and leaving its folder is all the icon can
  // do.
  if (!area || !desktopFree.value) return takeOutOfFolders(src);

  const { cellW, cellH } = desktopBox;
  const { cols, rows } = desktopGrid.value;
  // With the area at 10, the pointer at 200, a grab of 30 and a cell 86 wide, x is 203; divided by
  // 92 with the gap, that is column 2.
  const x = clientX - area.left - dragGrab.dx + cellW / 2;
  const y = clientY - area.top - dragGrab.dy + cellH / 2;
  const wanted = desktopCellAt(x, y, cellW, cellH, DESKTOP_ICON_GAP, cols, rows);
  // The column was clamped to one page, so the page's offset is added afterwards: column 1 on page
  // 2 of four columns becomes 9.
  if (desktopNarrow.value) wanted.col += pageAtScroll() * cols;

  const taken = takenCells(src);
  const cell = taken.has(cellId(wanted))
    ? nearestFreeCell(taken, wanted.col, wanted.row, layoutColumnLimit(), rows)
    : wanted;
  // When no cell is free, nothing is moved or saved.
  if (cell) applyIconPositions(src, { [src]: cell });
}

function applyIconPositions(src: string, positions: IconPositionMap): void {
  // The new cells are written last, so that they win over whatever the pinning has stored for the
  // same keys.
  pinCurrentLayout();
  takeOutOfFolders(src);
  Object.assign(activeIconPos.value, positions);
  saveIconPos();
}
