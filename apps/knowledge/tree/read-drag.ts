// Reads what is dragged over the app. What doesn't have the expected form counts as not being there.

import { asList, asRecord, asText, asTrimmed, parseJson } from '../../../src/common/json.ts';
import {
  type EntryChipDrag,
  type LocalTransfer,
  type TreeDragItem,
  WORKSPACE_ITEM_TYPE,
  WORKSPACE_ITEMS_TYPE,
  type WorkspaceDragItem,
} from './drag-payloads.ts';

function readData(data: DataTransfer, type: string): unknown {
  try {
    return parseJson(data.getData(type));
  } catch {
    // Some browsers refuse to name what they don't know.
    return undefined;
  }
}

/** Files and folders of the workspace, from the file manager or a chat. */
export function parseWorkspaceDrag(data: DataTransfer): WorkspaceDragItem[] {
  const { paths, dirs } = asRecord(readData(data, WORKSPACE_ITEMS_TYPE));
  const isDir = asRecord(dirs);
  const several = workspaceItems(asList(paths).map((path) => [path, isDir[asText(path)] === true]));
  if (several.length > 0) return several;
  const { path, dir, items } = asRecord(readData(data, WORKSPACE_ITEM_TYPE));
  return Array.isArray(items) ? [] : workspaceItems([[path, dir === true]]);
}

function workspaceItems(items: readonly (readonly [path: unknown, dir: boolean])[]): WorkspaceDragItem[] {
  const found = new Map<string, WorkspaceDragItem>();
  for (const [given, dir] of items) {
    const path = asTrimmed(given).replaceAll('\\', '/').replace(/^\/+/, '');
    if (path && !found.has(path)) found.set(path, { path, dir });
  }
  return [...found.values()];
}

/** One file or folder chip. */
export function parseOstrelEntryDrag(text: string): EntryChipDrag | null {
  const { path, dir, mount, items } = asRecord(parseJson(text));
  const trimmed = asTrimmed(path);
  return trimmed && !Array.isArray(items) ? { path: trimmed, dir: dir === true, mount: asText(mount) } : null;
}

/** Rows of the tree. */
export function parseTreeDragItems(text: string): TreeDragItem[] {
  return asList(asRecord(parseJson(text)).items).flatMap((given): TreeDragItem[] => {
    const item = asRecord(given);
    const [id, title] = [asText(item.id), asText(item.title)];
    if (!id.trim()) return [];
    if (item.kind === 'kb') return [{ kind: 'kb', id, title }];
    return item.kind === 'entry' ? [{ kind: 'entry', id, title, path: asText(item.path) }] : [];
  });
}

/** Files and folders from the user's own computer. */
export function splitLocalTransfer(data: Pick<DataTransfer, 'items' | 'files'>): LocalTransfer {
  const items = [...(data.items ?? [])];
  if (items.length === 0) return { files: [...(data.files ?? [])].filter(Boolean), dirs: [] };
  const transfer: LocalTransfer = { files: [], dirs: [] };
  for (const item of items) {
    if (item.kind !== 'file') continue;
    const entry = item.webkitGetAsEntry?.();
    const file = entry?.isDirectory ? null : item.getAsFile();
    if (entry?.isDirectory) transfer.dirs.push(entry);
    else if (file) transfer.files.push(file);
  }
  return transfer;
}
