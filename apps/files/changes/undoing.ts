import { basenameBrowserPath } from '../../../src/common/browser-path.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { isRefusal } from '../files-api.ts';
import { AT_ONCE } from './batch.ts';
import type { Step } from './journal.ts';
import type { Workbench } from './workbench.ts';

/** Takes the newest command back, its last step first. */
export function createUndo(bench: Workbench) {
  const { shell, t, files, batches, journal } = bench;
  const { os } = shell;

  /** The key may be pressed again before the last step is done. */
  let last: Promise<void> = Promise.resolve();

  async function undoOne(): Promise<void> {
    if (batches.progress.value) return;
    const record = journal.take();
    if (!record) return void os.notify(t('undoEmpty'), '', { type: 'info' });

    const left = new Set(record.items);
    const failed: string[] = [];
    const gone: string[] = [];
    let lost: unknown;
    /** New entries go to the trash with all that came into them since. */
    let trash = true;

    /** False when the user wants to keep what could only be removed for good. */
    async function revert(step: Step): Promise<boolean> {
      if (step.from || trash) await journal.revert(step);
      else if (await bench.confirmWithoutTrash(basenameBrowserPath(step.to))) await files.remove(step.to);
      else return false;
      gone.push(step.to);
      return true;
    }

    try {
      if (record.items.some(({ from }) => !from)) trash = await bench.trashIsOpen();
      await batches.each(
        t('undo'),
        record.items.toReversed(),
        async (step) => {
          try {
            if (!(await revert(step))) return 'stop';
          } catch (error) {
            // Out of reach, the rest waits for the next attempt.
            if (!isRefusal(error)) throw error;
            failed.push(`${basenameBrowserPath(step.from ?? step.to)}: ${errorMessage(error)}`);
          }
          left.delete(step);
          // Removed entries lie apart, so their order doesn't matter.
        },
        { atOnce: record.type === 'delete' ? AT_ONCE : 1 },
      );
    } catch (error) {
      lost = error;
    }

    if (left.size > 0) journal.putBack({ type: record.type, items: [...left] });
    if (lost) shell.notifyFailure(lost);
    if (failed.length > 0) os.notify(t('undoFailed'), failed.join('\n'), { type: 'error' });
    else if (left.size === 0)
      os.notify(t('undoDone'), '', { type: 'success', category: 'app', channel: 'toast', source: 'files' });
    await bench.settle(gone);
  }

  return function undo(): Promise<void> {
    last = last.then(undoOne);
    return last;
  };
}
