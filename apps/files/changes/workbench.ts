import { errorMessage } from '../../../src/common/errors.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Browser } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { type FilesApi, isRefusal } from '../files-api.ts';
import type { Selection } from '../list/selection.ts';
import type { Text } from '../texts/texts.ts';
import { type Batches } from './batch.ts';
import type { Journal, Step } from './journal.ts';

/** The view that follows the changes: what has gone leaves it, and the folder is read again. */
export interface ChangedView {
  browser: { search: Pick<Browser['search'], 'forget'>; refresh: Browser['refresh'] };
  selection: Pick<Selection, 'forget' | 'choose'>;
}

/** How a batch went, for the notice at its end. */
export interface Outcome {
  ok: number;
  skip: number;
  fail: number;
  /** The latest failure. */
  error: string;
}

export type Workbench = ReturnType<typeof createWorkbench>;

/** What every command that changes files works with. */
export function createWorkbench(
  shell: Shell,
  t: Text,
  parts: { files: FilesApi; batches: Batches; journal: Journal } & ChangedView,
) {
  const { files, batches, journal, browser, selection } = parts;

  /** False where the settings close the data area to the window. */
  async function trashIsOpen(): Promise<boolean> {
    try {
      await files.makeFolder(TRASH_ROOT);
      return true;
    } catch (error) {
      if (isRefusal(error, 403)) return false;
      throw error;
    }
  }

  /** Asks before something is removed for good because there is no trash to take it. */
  const confirmWithoutTrash = (name: string) =>
    shell.os.confirm(`${t('hardRemoveConfirm', { name })}\n${t('trashClosed')}`);

  return {
    shell,
    t,
    files,
    batches,
    journal,
    trashIsOpen,
    confirmWithoutTrash,

    /**
     * Puts something into the place of what is at `path`. The old entry goes to the trash, and without a trash for good
     * once the user has agreed. False when they have not.
     */
    async replace(
      items: Step[],
      { path, name }: { path: string; name: string },
      put: (taken?: 'overwrite') => Promise<unknown>,
    ): Promise<boolean> {
      if (await trashIsOpen()) await journal.replacing(items, path, () => put());
      else if (await confirmWithoutTrash(name)) await put('overwrite');
      else return false;
      return true;
    },

    /** Shows the folder as it is now, and nothing that is no longer where it was. What has come into it is selected. */
    async settle(gone: readonly string[] = [], come: readonly Step[] = []): Promise<void> {
      browser.search.forget(gone);
      selection.forget(gone);
      await browser.refresh({ byUser: true });
      selection.choose(come.map(({ to }) => to));
    },

    report(title: string, { ok, skip, fail, error }: Outcome): void {
      if (ok + fail === 0) return;
      const parts = [
        skip + fail > 0 && t('opPartial', { ok, skip: skip + fail }),
        fail > 0 && error && t('opFailed', { err: error }),
      ];
      shell.os.notify(title, parts.filter(Boolean).join(' · '), { type: fail > 0 ? 'error' : 'success' });
    },

    /** Notes a failure. After one that is no refusal the server is out of reach, and the batch had better end. */
    fail(outcome: Outcome, error: unknown): 'stop' | void {
      outcome.fail++;
      outcome.error = errorMessage(error);
      if (!isRefusal(error)) return 'stop';
    },
  };
}

export const newOutcome = (): Outcome => ({ ok: 0, skip: 0, fail: 0, error: '' });
