/*
 * Wires the commands that change files into one object. They share one batch runner, one journal
 * and one undo stack through the workbench, so a step that any of them records can be taken back
 * by `undo`. Uploads also get the transfers, because they need `freeName` from there.
 */
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { FilesApi } from '../files-api.ts';
import type { Text } from '../texts/texts.ts';
import { shallowRef } from 'vue';
import { createBatches } from './batch.ts';
import { createCreating } from './creating.ts';
import { createJournal, type UndoRecord } from './journal.ts';
import { createRemoving } from './removing.ts';
import { createTransfers } from './transfers.ts';
import { createUndo } from './undoing.ts';
import { createUploads } from './uploads.ts';
import { type ChangedView, createWorkbench } from './workbench.ts';

export type Changes = ReturnType<typeof createChanges>;

/** Everything that changes files. */
export function createChanges(shell: Shell, t: Text, files: FilesApi, view: ChangedView) {
  // The journal hands over a new array at every change, so a shallow ref is enough to notice it.
  const undoStack = shallowRef<readonly UndoRecord[]>([]);
  const batches = createBatches();
  const journal = createJournal(files, (stack) => (undoStack.value = stack));
  const bench = createWorkbench(shell, t, { files, batches, journal, ...view });
  const transfers = createTransfers(bench);
  return {
    undoStack,
    progress: batches.progress,
    conflict: batches.conflict,
    ...transfers,
    ...createCreating(bench),
    ...createRemoving(bench),
    undo: createUndo(bench),
    uploadFiles: createUploads(bench, transfers),
  };
}
