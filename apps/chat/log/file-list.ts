/*
 * Keeps the delivered files in one ref, which a snapshot replaces, a single delivery amends and
 * leaving the session empties. Whether a file still exists is found out only by asking for it, so
 * that flag is kept per row and carried over by path when a snapshot replaces the rows. Opening a
 * row looks for its file first, and then reads the list again, because it may have changed during
 * the wait.
 */
import { ref } from 'vue';
import type { FileNavEntry } from '../../../src/common/history/outline.ts';
import type { DeliveredFile } from '../../../src/common/message/record.ts';
import type { HistoryWindow } from '../../../src/common/protocol/payloads/session.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { FileActions } from '../messages/file-actions.ts';
import type { Session } from '../window/session.ts';

export interface FileRow extends FileNavEntry {
  /** The file was gone when it was last looked for. */
  missing: boolean;
}

/** The list with this delivery at its top, in place of any earlier one of the same path. */
export function upsertFileNav(rows: readonly FileRow[], { path, name, size }: DeliveredFile, time: string): FileRow[] {
  const delivered = { path, name: name || fileNameOf(path), size: size || 0, time, missing: false };
  // Delivering b again to [a, b] gives [b, a]. Without a path the rows stay as they are, in a new
  // array.
  return path ? [delivered, ...rows.filter((row) => row.path !== path)] : [...rows];
}

export type FileList = ReturnType<typeof createFileList>;

/** The files that the agent has delivered in this session, newest first. */
export function createFileList({ os, t }: Shell, session: Session, files: FileActions) {
  const fileNav = ref<FileRow[]>([]);
  session.onLeave(() => (fileNav.value = []));

  async function refreshFileNavMissing(paths = fileNav.value.map((row) => row.path)): Promise<void> {
    const found = await session.unlessLeft(Promise.all(paths.map(files.locate)));
    const missing = new Map(found?.map((abs, position) => [paths[position], !abs]));
    // Without a result the map is empty and each row keeps its flag, as do rows that were not
    // asked about.
    for (const row of fileNav.value) row.missing = missing.get(row.path) ?? row.missing;
  }

  return {
    fileNav,
    refreshFileNavMissing,

    noteFileNav(snapshot: HistoryWindow): void {
      const gone = new Set(fileNav.value.flatMap((row) => (row.missing ? row.path : [])));
      fileNav.value = snapshot.fileNav.map((entry) => ({ ...entry, missing: gone.has(entry.path) }));
    },

    noteDelivered(file: DeliveredFile): void {
      fileNav.value = upsertFileNav(fileNav.value, file, nowIso());
    },

    /** False when the file is gone. */
    async openFileNavItem({ path, name }: FileRow): Promise<boolean> {
      await refreshFileNavMissing([path]);
      const row = fileNav.value.find((current) => current.path === path);
      if (row?.missing) os.notify(t('fileNavDeleted'));
      else if (row) await files.openPreview(path, name);
      // A row that left the list during the check also gives false, but without a notice.
      return row?.missing === false;
    },
  };
}
