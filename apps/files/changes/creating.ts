/*
 * Makes folders and files and renames entries, each after asking for a name. A usable name becomes
 * a path, the change runs inside `shell.attempt`, and its step goes to the journal for undo. The
 * view is then settled with the new path selected.
 */
import { basenameBrowserPath, joinBrowserPath, parentBrowserPath } from '../../../src/common/browser-path.ts';
import type { Row } from '../list/kinds.ts';
import type { Workbench } from './workbench.ts';

/** New entries and new names. Each command keeps to the folder that was on show when it began. */
export function createCreating(bench: Workbench) {
  const { shell, t, files, journal } = bench;
  const { os, notifyFailure } = shell;

  function isUsable(name: string): boolean {
    const usable = !/[/\\]/.test(name) && name !== '.' && name !== '..';
    if (!usable) notifyFailure(t('nameInvalid'));
    return usable;
  }

  async function create(prompt: string, folder: string, make: (path: string) => Promise<unknown>): Promise<void> {
    const name = (await os.prompt(prompt))?.trim();
    if (!name || !isUsable(name)) return;
    const path = joinBrowserPath(folder, name);
    const { items, keep } = journal.begin('create');
    await shell.attempt(async () => {
      // The server would take a folder that is there for a new one, and empty a file.
      if (await files.exists(path)) throw new Error(t('nameTaken', { name }));
      await make(path);
      // Reached only when `make` succeeded. After a failure `items` stays empty, and `keep` adds
      // no record to the undo stack.
      items.push({ to: path });
    });
    keep();
    await bench.settle([], items);
  }

  return {
    mkdir: (folder: string) => create(t('folderPrompt'), folder, files.makeFolder),
    newFile: (folder: string) => create(t('filePrompt'), folder, files.makeFile),

    async renameEntry(row: Row): Promise<void> {
      // For a trash folder that holds a single entry, the entry inside is renamed and not the
      // folder around it.
      const path = await journal.heldBy(row.path);
      const before = basenameBrowserPath(path);
      const typed = await os.prompt(t('renamePrompt'), before);
      const name = typed?.trim();
      if (!name || typed === before || !isUsable(name)) return;
      const { items, keep } = journal.begin('rename');
      const to = joinBrowserPath(parentBrowserPath(path) ?? '.', name);
      await shell.attempt(() => journal.transfer(items, 'move', path, to));
      keep();
      // The view knows the entry by `row.path`, which can differ from the `path` that was moved.
      await bench.settle(items.length > 0 ? [row.path] : [], items);
    },
  };
}
