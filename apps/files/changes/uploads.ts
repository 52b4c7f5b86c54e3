import { joinBrowserPath } from '../../../src/common/browser-path.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import { entriesBelow } from '../../../web/services/mounts/walk.ts';
import { findDuplicate } from '../../../web/services/uploads/duplicates.ts';
import { AT_ONCE } from './batch.ts';
import type { Transfers } from './transfers.ts';
import { newOutcome, type Workbench } from './workbench.ts';

/** A file of the user's machine, or a folder as the browser hands it over. */
export type LocalItem = File | FileSystemEntry;

const storedName = (name: string) => name.replace(/[/\\:*?"<>|\u0000-\u001f]/g, '_');

/** Where what lies below a folder is stored. Names that have become alike must not take each other's place. */
function storedPaths(to: string, entries: readonly { names: readonly string[] }[]): Map<string, string> {
  const paths = new Map([['', to]]);
  const taken = new Set<string>();
  for (const { names } of entries) {
    const folder = paths.get(names.slice(0, -1).join('/')) ?? to;
    let name = storedName(names.at(-1) ?? '');
    while (taken.has(joinBrowserPath(folder, name))) name = `_${name}`;
    const path = joinBrowserPath(folder, name);
    taken.add(path);
    paths.set(names.join('/'), path);
  }
  return paths;
}

/** Files and folders from the user's machine. Those that come during an upload wait for their turn. */
export function createUploads(bench: Workbench, { freeName }: Transfers) {
  const { shell, files, batches, journal } = bench;
  const { os, t } = shell;
  let queue: Promise<unknown> = Promise.resolve();

  async function sendFile(file: File, to: string): Promise<void> {
    const { deduped } = await os.upload(file, to);
    if (!deduped) os.notify(t('uploaded', { name: file.name }), '', { type: 'success' });
  }

  /** Stores a folder with all that it holds, and tells how much of that has arrived. False when it was stopped. */
  async function sendFolder(folder: FileSystemEntry, to: string): Promise<boolean> {
    const entries = await Array.fromAsync(entriesBelow(folder));
    const paths = storedPaths(to, entries);
    await files.makeFolder(to);
    const outcome = { ...newOutcome(), ok: 1 };
    async function send({ names, read }: (typeof entries)[number]): Promise<'stop' | void> {
      const path = paths.get(names.join('/')) ?? to;
      try {
        if (read) await os.upload(await read(), path, { silent: true });
        else await files.makeFolder(path);
        outcome.ok++;
      } catch (error) {
        const end = bench.fail(outcome, error);
        // One unreadable file is no reason to go without the others.
        return error instanceof DOMException ? undefined : end;
      }
    }
    const sendAll = () => batches.each(bench.t('batchUpload'), entries, send, { atOnce: AT_ONCE });
    while (!(await sendAll())) await batches.idle();
    outcome.skip = 1 + entries.length - outcome.ok - outcome.fail;
    bench.report(t('uploaded', { name: folder.name }), outcome);
    return outcome.skip === 0;
  }

  async function uploadAll(given: readonly LocalItem[], folder: string): Promise<void> {
    const whenTaken = batches.conflictPolicy();
    const { items, keep } = journal.begin('copy');

    /** False when the user wants no more. */
    async function upload(item: LocalItem): Promise<boolean> {
      const { name } = item;
      const path = joinBrowserPath(folder, storedName(name));
      let goesOn = true;
      async function send(to: string): Promise<void> {
        if (item instanceof File) await sendFile(item, to);
        else goesOn = await sendFolder(item, to);
      }
      if (!(await files.exists(path))) {
        await send(path);
      } else if (item instanceof File && (await findDuplicate(item, path))) {
        os.notify(t('uploadDeduped', { name }), '');
      } else {
        const action = await whenTaken(name);
        if (action === 'stop') return false;
        if (action === 'keepBoth') await send(await freeName(path));
        else await bench.replace(items, { path, name }, (taken) => putInPlace(path, send, taken));
      }
      return goesOn;
    }

    async function putInPlace(path: string, send: (to: string) => Promise<void>, taken?: 'overwrite'): Promise<void> {
      // A file takes the place of another by itself, but a folder would be mixed with the old one.
      if (taken && (await files.stat(path)).dir) await files.remove(path);
      await send(path);
      items.push({ to: path });
    }

    try {
      for (const item of given) if (!(await upload(item))) break;
    } catch (error) {
      if (asRecord(error).aborted !== true) os.notify(t('uploadFailed'), errorMessage(error), { type: 'error' });
    }
    keep();
    await bench.settle();
  }

  return function uploadFiles(given: readonly LocalItem[], folder: string): Promise<unknown> {
    if (given.length > 0) queue = queue.then(() => uploadAll(given, folder));
    return queue;
  };
}
