/*
 * Moves, copies and duplicates entries, and holds the clipboard for cut, copy and paste. A paste
 * hands the clipboard's paths to `runDrop`, which sends the outermost of them through the journal
 * as one batch and asks what to do where a name is taken. The steps are kept for undo before the
 * outcome is reported and the view settled.
 */
import { shallowRef } from 'vue';
import { basenameBrowserPath, isWithin, joinBrowserPath, parentBrowserPath } from '../../../src/common/browser-path.ts';
import { isComputerCwd } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { isRefusal } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';
import { outermost, trashPathFor } from './journal.ts';
import { newOutcome, type Outcome, type Workbench } from './workbench.ts';

/** The app's own clipboard. */
export interface Clipboard {
  mode: 'copy' | 'cut';
  paths: string[];
  /** True under the path of each folder. */
  dirs: Record<string, true>;
}

export const snapshotOf = (rows: readonly Row[]) => ({
  paths: rows.map(({ path }) => path),
  dirs: Object.fromEntries(rows.filter(({ dir }) => dir).map(({ path }) => [path, true as const])),
});

/** Whether a move or copy of `srcs` into that folder would do anything. */
export function canDropTo(srcs: readonly string[], destDir: string, copy: boolean): boolean {
  if (!destDir || isComputerCwd(destDir) || srcs.length === 0) return false;
  // A folder can't go into what lies below it: /a into /a/b is refused, and the other sources with
  // it.
  if (srcs.some((source) => isWithin(destDir, source))) return false;
  // A move needs one source from elsewhere: /x/a and /y/b into /x will do, because /y/b still
  // moves.
  return copy || srcs.some((source) => parentBrowserPath(source) !== destDir);
}

export type Transfers = ReturnType<typeof createTransfers>;

export function createTransfers(bench: Workbench) {
  const { t, files, batches, journal } = bench;
  const clipboard = shallowRef<Clipboard | null>(null);

  /** Moves or copies entries into a folder, and asks about names that are taken. */
  async function runDrop(paths: readonly string[], destDir: string, copy: boolean): Promise<Outcome> {
    const outcome = newOutcome();
    if (isComputerCwd(destDir)) return outcome;
    const kind = copy ? 'copy' : 'move';
    const whenTaken = batches.conflictPolicy();
    const { items, keep } = journal.begin(kind);
    const gone: string[] = [];
    const skip = () => {
      outcome.skip++;
    };

    async function transfer(chosen: string): Promise<'stop' | void> {
      if (parentBrowserPath(chosen) === destDir || isWithin(destDir, chosen)) return skip();
      // For a trash folder that holds a single entry, that entry is what travels. `chosen` stays
      // the path that the view knows.
      const source = await journal.heldBy(chosen);
      const name = basenameBrowserPath(source);
      // In the trash each entry gets a folder of its own, so two files called a.txt don't compete
      // for one name.
      const to = destDir === TRASH_ROOT ? trashPathFor(source) : joinBrowserPath(destDir, name);
      const put = (taken?: 'overwrite' | 'keepBoth') => journal.transfer(items, kind, source, to, taken);
      try {
        // The first try names no way to deal with a taken name. Only a refusal with 409 leads to
        // the question; other errors go to `bench.fail` below.
        await put();
      } catch (error) {
        if (!isRefusal(error, 409)) throw error;
        const action = await whenTaken(name);
        if (action === 'stop') return 'stop';
        if (action === 'keepBoth') await put('keepBoth');
        else if (!(await bench.replace(items, { path: to, name }, put))) return skip();
      }
      outcome.ok++;
      if (copy) return;
      gone.push(chosen);
      // The move has emptied the folder that held the entry in the trash, so that folder can go
      // too.
      if (chosen !== source) await journal.dropTrashFolder(source);
    }

    const ran = await batches.each(t(copy ? 'batchCopy' : 'batchMove'), outermost(paths), (source) =>
      transfer(source).catch((error: unknown) => bench.fail(outcome, error)),
    );
    // When the batch didn't run, there are no steps to keep and nothing to report.
    if (!ran) return outcome;
    keep();
    bench.report(t(copy ? 'opCopied' : 'opMoved', { n: outcome.ok }), outcome);
    await bench.settle(gone, items);
    return outcome;
  }

  return {
    clipboard,
    runDrop,

    async duplicate(rows: readonly Row[]): Promise<void> {
      const outcome = newOutcome();
      const { items, keep } = journal.begin('copy');
      const ran = await batches.each(t('batchDuplicate'), outermost(rows.map(({ path }) => path)), async (path) => {
        try {
          // Source and target are the same path, so the name is always taken and the server picks
          // another. The journal records the path it answers with.
          await journal.transfer(items, 'copy', path, path, 'keepBoth');
          outcome.ok++;
        } catch (error) {
          return bench.fail(outcome, error);
        }
      });
      if (!ran) return;
      keep();
      bench.report(t('opCopied', { n: outcome.ok }), outcome);
      await bench.settle([], items);
    },

    take(mode: Clipboard['mode'], rows: readonly Row[]): void {
      // An empty selection leaves the clipboard as it was.
      if (rows.length > 0) clipboard.value = { mode, ...snapshotOf(rows) };
    },

    isCutEntry: ({ path }: Row) => clipboard.value?.mode === 'cut' && clipboard.value.paths.includes(path),

    async paste(destDir: string): Promise<void> {
      const taken = clipboard.value;
      if (!taken) return;
      const { ok } = await runDrop(taken.paths, destDir, taken.mode === 'copy');
      // The clipboard is emptied only if something moved and it still holds the same object.
      // `take` stores a new one each time, so a cut or copy made during the paste survives.
      if (taken.mode === 'cut' && ok > 0 && clipboard.value === taken) clipboard.value = null;
    },

    /** A free name beside a taken one, as the server would choose it. */
    async freeName(path: string): Promise<string> {
      const name = basenameBrowserPath(path);
      const dot = name.endsWith('.') ? -1 : name.lastIndexOf('.');
      // "a.tar.gz" splits into "a.tar" and ".gz". A dot at the start or the end doesn't count, so
      // ".env" and "notes." stay whole.
      const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
      const word = bench.shell.os.lang === 'zh-CN' ? '副本' : 'copy';
      for (let number = 1; ; number++) {
        // With the English word, "photo.jpg" gives "photo copy.jpg", then "photo copy 2.jpg",
        // until one is free.
        const other = `${stem} ${word}${number > 1 ? ` ${number}` : ''}${extension}`;
        const candidate = joinBrowserPath(parentBrowserPath(path) ?? '.', other);
        if (!(await files.exists(candidate))) return candidate;
      }
    },
  };
}
