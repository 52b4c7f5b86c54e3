// Reads what is dropped on the app. What doesn't have the expected form counts as not being there.

import { asList, asRecord, asText, parseJson } from '../../../src/common/json.ts';
import { type DraggedEntry, parseEntriesDragData } from '../../../web/chat/entry/drag-payloads.ts';
import type { TreeDragItem } from './drag-payloads.ts';

/** Files and folders of the workspace, from the file manager or a chat, each once. */
export function parseWorkspaceDrag(data: Pick<DataTransfer, 'getData'>): DraggedEntry[] {
  const dragged = parseEntriesDragData(data).filter(({ path }) => path.trim());
  return [...new Map(dragged.map((item) => [item.path, item])).values()];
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
