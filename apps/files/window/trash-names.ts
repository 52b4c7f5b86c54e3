import { shallowReactive, type Ref, watch } from 'vue';
import type { FileEntry } from '../../../src/common/file-api.ts';
import type { Browser } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import type { FilesApi } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';

/**
 * The trash keeps each entry in a folder of its own, whose name says nothing. So a row there is called after what its
 * folder holds, which is read when the row comes into view.
 */
export function useTrashNames(
  { cwd, search }: Browser,
  files: Pick<FilesApi, 'list'>,
  visible: Readonly<Ref<readonly Row[]>>,
) {
  const contents = shallowReactive(new Map<string, FileEntry | null>());
  const isTrashRoot = () => cwd.value === TRASH_ROOT && !search.isOn();

  async function read(path: string): Promise<void> {
    contents.set(path, null);
    try {
      const { entries } = await files.list(path);
      contents.set(path, entries[0] ?? null);
    } catch {
      // The row keeps the folder's own name.
    }
  }

  watch(
    visible,
    (rows) => {
      if (!isTrashRoot()) return;
      for (const { path, dir } of rows) if (dir && !contents.has(path)) void read(path);
    },
    { immediate: true },
  );

  return { contentOf: (row: Row) => (isTrashRoot() ? (contents.get(row.path) ?? undefined) : undefined) };
}
