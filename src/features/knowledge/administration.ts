// What an administrator does to a whole base, by its id.
import { join } from 'node:path';
import { trimBothOf } from '../../common/trim.ts';
import type { KnowledgeKernel } from './kernel.ts';
import { exportKb } from './portability/export.ts';
import { importKb } from './portability/import.ts';
import { classifyTitleNorm } from './portability/titles.ts';
import { backupKb, checkKb, dirSize } from './portability/upkeep.ts';
import { entryFileText } from './store/entry-file.ts';

export { importKb };

export async function administer(kernel: KnowledgeKernel, kb: string) {
  const { store, meta } = await kernel.requireRuntime(kb);
  const kbDir = store.dir ?? join(kernel.root, meta.id);

  /** Several entries may share one display path. */
  function idsAt(given: string): string[] {
    const path = trimBothOf(given, '/').replace(/\.md$/i, '');
    return store.allEntries().flatMap((entry) => (entry.path === path ? entry.id : []));
  }

  return {
    measure: () => ({ count: store.counts({ entriesOnly: true }).entries, bytes: dirSize(kbDir) }),
    export: (out: string, zip: boolean) => exportKb({ store, meta, out, zip }),
    backup: (out: string) => backupKb({ kbDir, out }),
    check: () => checkKb(kbDir),

    /** The entries at `path`, or else the one with `id`, each as a Markdown file. */
    entryFiles: ({ id, path }: { id: string; path: string }) =>
      (path ? idsAt(path) : [id])
        .flatMap((found) => store.getEntry(found) ?? [])
        .map((entry) => ({ id: entry.id, path: entry.path, text: entryFileText(entry, entry.body) })),

    /** The entries whose first heading repeats their title, or ought to be it. */
    titleRepairs: () =>
      store.allEntries().flatMap(({ id }) => {
        const entry = store.getEntry(id);
        return (entry && classifyTitleNorm(entry, meta.previewStyle)) ?? [];
      }),
  };
}
