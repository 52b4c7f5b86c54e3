import { shallowReactive } from 'vue';
import type { FileEntry } from '../../../src/common/file-api.ts';
import type { FilesApi } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';
import type { Browser } from './browser.ts';
import { TRASH_ROOT } from './places.ts';

/**
 * The trash keeps each entry in a folder of its own, whose name says nothing. So a row there is called after what its
 * folder holds.
 */
export function createTrashNames({ cwd, search }: Browser, files: Pick<FilesApi, 'list'>) {
  const contents = shallowReactive(new Map<string, FileEntry | null>());
  const isTrashRoot = () => cwd.value === TRASH_ROOT && !search.isOn();
  const contentOf = ({ path }: Row) => (isTrashRoot() ? (contents.get(path) ?? undefined) : undefined);

  async function read(path: string): Promise<void> {
    contents.set(path, null);
    try {
      const [entry, other] = (await files.list(path)).entries;
      if (entry && !other) contents.set(path, entry);
    } catch {
      // The row keeps the folder's own name.
    }
  }

  return {
    contentOf,
    labelOf: (row: Row) => contentOf(row)?.name ?? row.label,
    /** Reads what the rows hold that have come into view. */
    see(rows: readonly Row[]): void {
      if (!isTrashRoot()) return;
      for (const { path, dir } of rows) if (dir && !contents.has(path)) void read(path);
    },
  };
}
