/*
 * Turns the language-neutral report of an edit into the translated text of a tool result. A
 * finished edit gives a summary followed by a snippet of the new text; the other reports end as
 * failures with a message of their own. Rendering a failure can recurse once, because a failed
 * batch carries the failure of one step together with the text that step was applied to.
 */
import { fail, MAX_OUTPUT, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { clip } from '../../../common/shorten.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { readFailed } from '../file-worker.ts';
import { contextSnippet } from '../numbered-lines.ts';
import type { EditFailure } from './engine.ts';
import type { AppliedEdit, EditArgs } from './modes.ts';
import type { EditReport } from './prepare.ts';

/** How many of the places where a text occurs are named. */
const MAX_PLACES = 50;

/** The answer to an edit that is over. */
export function finishEditResult(report: EditReport, args: EditArgs, t: Translate, pathLabel: string): ToolResult {
  switch (report.type) {
    case 'done': {
      const { result, text } = report;
      // Both line numbers count in the new text. After a deletion they are equal, at the line
      // number where the removed range began.
      const snippet = contextSnippet(text.split('\n'), result.startLine, result.endLine);
      return ok(
        clip(`${editSummary(result, args, t, pathLabel)}\n${t('builtin.editSnippet', { snippet })}`, MAX_OUTPUT),
      );
    }
    case 'fail': {
      const { result, text } = report;
      // The note is added outside the clipping below, so shortening the message cannot cut it off.
      const note = result.code === 'not_found' && result.diagSkipped ? `\n${t('builtin.editDiagSkipped')}` : '';
      return fail(clip(renderEditFailure(result, text, t), MAX_OUTPUT) + note);
    }
    case 'usage':
      if (report.needBoth) return fail(t('builtin.lineRangeNeedsBoth'));
      return fail(t(report.needNew ? 'builtin.editNeedsNewString' : 'builtin.editUsage'));
    case 'not_utf8':
      return fail(t('builtin.editNotUtf8'));
    case 'error':
      return readFailed(report.message, t);
  }
}

function editSummary(result: Omit<AppliedEdit, 'text'>, args: EditArgs, t: Translate, path: string): string {
  const { count, startLine: start, endLine: end } = result;
  switch (result.kind) {
    case 'batch':
    case 'line_batch':
      return t('builtin.editedBatch', { path, count });
    case 'insert':
      return t('builtin.editedInsert', { path, count: end - start + 1, line: args.insert_after_line });
    case 'lines':
      // Deleted lines have no place in the new text, so the message takes its numbers from the
      // arguments. For a deletion of 3 to 5 the result itself says only 3 to 3.
      if (result.deleted) return t('builtin.editedDeleted', { path, start: args.start_line, end: args.end_line });
      return t('builtin.editedLines', { path, start, end });
    case 'string':
      return t(result.matchMode === 'loose' ? 'builtin.editedLoose' : 'builtin.editedExact', { path, count });
  }
}

/** `text` is what the failed operation was applied to. */
export function renderEditFailure(failure: EditFailure, text: string, t: Translate): string {
  switch (failure.code) {
    case 'empty_old':
      return t('builtin.emptyOldString');
    case 'no_change':
      return t('builtin.editNoChange');
    case 'empty_insert':
      return t('builtin.insertNeedsContent');
    case 'empty_batch':
      return t('builtin.emptyLineEdits');
    case 'bad_range':
      return t('builtin.badLineRange', failure);
    case 'bad_insert_line':
      return t('builtin.badInsertLine', failure);
    case 'verify_failed':
      return t('builtin.verifyFailed', failure);
    case 'not_unique': {
      const { count, lines } = failure;
      // The count stays complete when the list is cut: 60 places give 50 numbers and an ellipsis,
      // beside a count of 60.
      const shown = lines.slice(0, MAX_PLACES).join(', ') + (lines.length > MAX_PLACES ? ', …' : '');
      return t('builtin.oldStringNotUnique', { count, lines: shown });
    }
    case 'overlap': {
      const { a, b } = failure;
      return t('builtin.lineEditsOverlap', { aStart: a.start, aEnd: a.end, bStart: b.start, bEnd: b.end });
    }
    case 'not_found': {
      if (!failure.closest) return t('builtin.oldStringNotFound');
      const { startLine: start, endLine: end, similarity } = failure.closest;
      // The line numbers hold only for the text that was searched, which for a batch step is the
      // intermediate text and not the original.
      const snippet = contextSnippet(text.split('\n'), start, end, 0);
      return t('builtin.oldStringNotFoundClosest', { start, end, pct: Math.round(similarity * 100), snippet });
    }
    case 'batch_failed': {
      const key = failure.batchKind === 'line' ? 'builtin.batchLineEditFailed' : 'builtin.batchEditFailed';
      // The index is the zero-based position in the caller's list, even for line edits, which run
      // from the bottom up.
      return t(key, { index: failure.index, message: renderEditFailure(failure.failure, failure.textAtFailure, t) });
    }
  }
}
