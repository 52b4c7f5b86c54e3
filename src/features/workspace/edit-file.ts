/*
 * Edits a text file, either directly in this thread or in a worker, depending on its size.
 * editFile settles access and resolves the path, then runEditFile checks the size and picks the
 * way. Both ways produce an EditReport, which finishEditResult turns into the answer, so the
 * caller sees no difference between them. A new text is reported back through onWritten only when
 * it was written in this thread.
 */
import { statSync } from 'node:fs';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { humanSize } from '../../common/human-size.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { entryFile } from '../../platform/foundation/install-tree.ts';
import { writeNoFollow } from '../../platform/security/no-follow.ts';
import { finishEditResult } from './edit/answer.ts';
import type { EditArgs } from './edit/modes.ts';
import { claimFile, createLatch, prepareEdit, type EditJob, type EditReport } from './edit/prepare.ts';
import { fileSoftBytes, interruptedResult, readFailed, runWorker } from './file-worker.ts';
import { checkPathSupplied } from './supplied-path.ts';
import { acceptWrite, noteApprovedText } from './write-access.ts';

export type { EditArgs };

/**
 * Above this an edit is refused outright, before the file is read.
 */
const EDIT_HARD_BYTES = 16 * 1024 * 1024;

export async function editFile({ path, ...args }: EditArgs & { path: string }, ctx: ToolContext): Promise<ToolResult> {
  await checkPathSupplied(path, ctx, { mustExist: true });
  // From here on the canonical path is used for the work, and the path as given only as a label.
  const target = acceptWrite(ctx, path, { mustExist: true });
  if (!target.ok) return fail(target.reason);
  const onWritten = (text: string) => noteApprovedText(ctx, target.real, text);
  return runEditFile(target.real, args, ctx, { pathLabel: path, onWritten });
}

/**
 * Edits a file that the caller has already found to be writable, by its canonical path. `pathLabel` names it in the
 * answer; `onWritten` hears of the new text, unless the file is a large one.
 */
export async function runEditFile(
  absPath: string,
  args: EditArgs,
  { t, signal }: Pick<ToolContext, 't' | 'signal'>,
  { pathLabel, onWritten }: { pathLabel: string; onWritten?: (text: string) => void },
): Promise<ToolResult> {
  let size: number;
  // The file may have vanished or become unreadable since the access check, so the failure is
  // answered instead of thrown.
  try {
    size = statSync(absPath).size;
  } catch (error) {
    return readFailed(error, t);
  }
  if (size > EDIT_HARD_BYTES) {
    return fail(t('builtin.fileTooLargeForEdit', { size: humanSize(size), max: humanSize(EDIT_HARD_BYTES) }));
  }
  // The soft limit is inclusive: a file of exactly that size is still edited here, which blocks
  // the thread until it is written.
  if (size <= fileSoftBytes()) return editFileSyncPath(absPath, args, t, { pathLabel, onWritten });

  const job: EditJob = { absPath, args, latch: createLatch() };
  // The worker gets the same latch inside its job. Stopping it depends on claiming that latch, so
  // an abort does not simply cut the worker off in the middle of a write.
  const mayStop = () => claimFile(job.latch);
  const outcome = await runWorker<EditReport>(entryFile('edit-file-worker'), job, { signal, mayStop });
  // Without a msg the worker ended before it could report, so there is no edit to describe.
  return 'msg' in outcome ? finishEditResult(outcome.msg, args, t, pathLabel) : interruptedResult(outcome, t);
}

function editFileSyncPath(
  absPath: string,
  args: EditArgs,
  t: Translate,
  { pathLabel, onWritten }: { pathLabel: string; onWritten?: (text: string) => void },
): ToolResult {
  const report = prepareEdit(absPath, args);
  try {
    // Any other report means that no new text was produced. The file stays untouched and
    // finishEditResult explains why.
    if (report.type === 'done') {
      writeNoFollow(absPath, report.text);
      onWritten?.(report.text);
    }
  } catch (error) {
    return fail(t('builtin.writeFailed', { message: errorMessage(error) }));
  }
  return finishEditResult(report, args, t, pathLabel);
}
