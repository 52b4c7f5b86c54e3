/*
 * Removes chosen entries and empties the trash, both after the user has confirmed. Chosen entries
 * go through the journal into the trash, or are deleted for good when they all lie there already
 * or the trash is closed. Both commands run as a batch, tally an outcome, and settle the view with
 * the paths that really went.
 */
import { isTrashPath } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { isRefusal } from '../files-api.ts';
import { AT_ONCE } from './batch.ts';
import { outermost } from './journal.ts';
import { newOutcome, type Workbench } from './workbench.ts';

export interface Removable {
  path: string;
  label: string;
}

export function createRemoving(bench: Workbench) {
  const { shell, t, files, batches, journal } = bench;
  const { os } = shell;

  /** Puts entries into the trash, or removes them for good when they are there already or there is none. */
  async function remove(entries: readonly Removable[]): Promise<void> {
    // With /a and /a/b chosen, only /a is removed, as /a/b goes along with it. The question below
    // still counts both.
    const paths = outermost(entries.map(({ path }) => path));
    const [first] = entries;
    if (!first || batches.progress.value) return;
    const inTrash = paths.every(isTrashPath);
    // Asking whether the trash is open also creates its folder, so this is skipped when everything
    // lies in there already.
    const hard = inTrash || !(await bench.trashIsOpen());

    const one = entries.length === 1;
    const question = one
      ? t(hard ? 'hardRemoveConfirm' : 'removeConfirm', { name: first.label })
      : t(hard ? 'hardRemoveManyConfirm' : 'removeManyConfirm', { n: entries.length });
    if (!(await os.confirm(hard && !inTrash ? `${question}\n${t('trashClosed')}` : question))) return;

    const outcome = newOutcome();
    const gone: string[] = [];
    const { items, keep } = journal.begin('delete');
    await batches.each(
      t('batchDelete'),
      paths,
      async (path) => {
        try {
          // A removal for good leaves no step in `items`, so `keep` records nothing and undo has
          // nothing to bring back.
          await (hard ? files.remove(path) : journal.discard(items, path));
          gone.push(path);
          outcome.ok++;
        } catch (error) {
          // A refusal lets the other entries go on; any other error returns 'stop', which ends the
          // batch.
          return bench.fail(outcome, error);
        }
      },
      { atOnce: AT_ONCE },
    );
    keep();
    // What has gone shows in the list; only what has stayed needs a word.
    if (outcome.fail > 0) bench.report(t('opDeleted', { n: outcome.ok }), outcome);
    await bench.settle(gone);
  }

  return {
    remove: (entries: readonly Removable[]) => shell.attempt(() => remove(entries)),

    async emptyTrash(): Promise<void> {
      if (batches.progress.value || !(await os.confirm(t('emptyTrashConfirm')))) return;
      // Declared outside the attempt, so that what was removed before an error is still known when
      // the view is settled.
      const gone: string[] = [];
      await shell.attempt(async () => {
        const entries = await files.list(TRASH_ROOT).then(
          (listing) => listing.entries,
          (error: unknown) => {
            // No trash folder means there is nothing to empty, which is not a failure.
            if (isRefusal(error, 404)) return [];
            throw error;
          },
        );
        const outcome = newOutcome();
        await batches.each(
          t('batchDelete'),
          entries,
          async ({ name }) => {
            const path = `${TRASH_ROOT}/${name}`;
            try {
              await files.remove(path);
              gone.push(path);
              outcome.ok++;
            } catch (error) {
              return bench.fail(outcome, error);
            }
          },
          { atOnce: AT_ONCE },
        );
        if (outcome.fail > 0) bench.report(t('opDeleted', { n: outcome.ok }), outcome);
      });
      await bench.settle(gone);
    },
  };
}
