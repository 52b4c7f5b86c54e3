import { joinBrowserPath } from '../../../src/common/browser-path.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import { findDuplicate } from '../../../web/services/uploads/duplicates.ts';
import type { Transfers } from './transfers.ts';
import type { Workbench } from './workbench.ts';

/** Files from the user's machine. Those that come during an upload wait for their turn. */
export function createUploads(bench: Workbench, { freeName }: Transfers) {
  const { shell, files, batches, journal } = bench;
  const { os, t } = shell;
  let queue: Promise<unknown> = Promise.resolve();

  async function uploadAll(given: readonly File[], folder: string): Promise<void> {
    const whenTaken = batches.conflictPolicy();
    const { items, keep } = journal.begin('copy');

    /** False when the user wants no more. */
    async function upload(file: File): Promise<boolean> {
      const path = joinBrowserPath(folder, file.name.replace(/[/\\:*?"<>|\u0000-\u001f]/g, '_'));
      const send = (to: string) => os.upload(file, to);
      if (!(await files.exists(path))) {
        const { deduped } = await send(path);
        if (deduped) return true;
      } else if (await findDuplicate(file, path)) {
        os.notify(t('uploadDeduped', { name: file.name }), '');
        return true;
      } else {
        const action = await whenTaken(file.name);
        if (action === 'stop') return false;
        if (action === 'keepBoth') await send(await freeName(path));
        else if (!(await bench.replace(items, { path, name: file.name }, () => putInPlace(path, send)))) return true;
      }
      os.notify(t('uploaded', { name: file.name }), '', { type: 'success' });
      return true;
    }

    async function putInPlace(path: string, send: (to: string) => Promise<unknown>): Promise<void> {
      await send(path);
      items.push({ to: path });
    }

    try {
      for (const file of given) if (!(await upload(file))) break;
    } catch (error) {
      if (asRecord(error).aborted !== true) os.notify(t('uploadFailed'), errorMessage(error), { type: 'error' });
    }
    keep();
    await bench.settle();
  }

  return function uploadFiles(given: readonly File[], folder: string): Promise<unknown> {
    if (given.length > 0) queue = queue.then(() => uploadAll(given, folder));
    return queue;
  };
}
