import type { DraggedEntry } from '../../../web/chat/entry/drag-payloads.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

/** The server can't read a directory that only the page has mounted. */
export async function supplyMount({ mount = '' }: DraggedEntry, mounts: Os['mounts']): Promise<void> {
  if (!mount || !mounts.has(mount)) return;
  for (const path of mounts.paths(mount)) {
    if (!path.endsWith('/')) await mounts.supply(path);
  }
}
