import { isWholeNumber } from '../../../common/numbers.ts';
import { withoutCarriageReturn } from '../../../platform/foundation/line-splitter.ts';
import {
  adaptIndent,
  closestWindow,
  EDIT_DIAG_MAX_LINES,
  findExact,
  findLooseMatches,
  linesOfIndexes,
  type ClosestWindow,
} from './matching.ts';

export interface StringEdit {
  old_string?: string;
  new_string?: string;
  replace_all?: boolean;
}

export interface LineEdit {
  start_line: number;
  end_line: number;
  new_string?: string;
  verify_first_line?: string;
  verify_last_line?: string;
}

export interface Insertion {
  insert_after_line: number;
  new_string?: string;
}

export interface EditSuccess {
  ok: true;
  /** The whole new text. */
  text: string;
  count: number;
  /** Where the change stands in the new text, both ends inclusive. */
  startLine: number;
  endLine: number;
  matchMode?: 'exact' | 'loose';
  deleted?: boolean;
}

interface Span {
  start: number;
  end: number;
}

export type EditFailure = { ok: false } & (
  | { code: 'empty_old' | 'no_change' | 'empty_insert' | 'empty_batch' }
  | { code: 'not_unique'; count: number; lines: number[] }
  | { code: 'not_found'; closest?: ClosestWindow; diagSkipped: boolean }
  | { code: 'bad_range'; start: number; end: number; total: number }
  | { code: 'verify_failed'; line: number; expected: string; actual: string }
  | { code: 'bad_insert_line'; line: number; total: number }
  | { code: 'overlap'; a: Span; b: Span }
  | { code: 'batch_failed'; index: number; failure: EditFailure; textAtFailure: string; batchKind?: 'line' }
);

export type EditResult = EditSuccess | EditFailure;

/** Replaces a string: exactly where it occurs, else where whole lines match but for their indentation. */
export function applyStringEdit(text: string, edit: StringEdit): EditResult {
  const { old_string: oldString = '', new_string: newString = '', replace_all: replaceAll = false } = edit;
  if (oldString === '') return { ok: false, code: 'empty_old' };
  if (oldString === newString) return { ok: false, code: 'no_change' };

  const lines = linesOfIndexes(text, findExact(text, oldString));
  const [startLine] = lines;
  if (startLine === undefined) return replaceLoosely(text, oldString, newString, replaceAll);
  if (lines.length > 1 && !replaceAll) return notUnique(lines);
  return {
    ok: true,
    // A function, so that "$&" and its kin in the new string stay literal.
    text: text.replaceAll(oldString, () => newString),
    count: lines.length,
    ...placed(startLine, newString.split('\n').length),
    matchMode: 'exact',
  };
}

function replaceLoosely(text: string, oldString: string, newString: string, replaceAll: boolean): EditResult {
  const fileLines = linesOf(text);
  const oldLines = oldString.split('\n').map(withoutCarriageReturn);
  const starts = findLooseMatches(fileLines, oldLines);
  const [first] = starts;
  if (first === undefined) {
    const closest = closestWindow(fileLines, oldLines);
    return { ok: false, code: 'not_found', closest, diagSkipped: fileLines.length > EDIT_DIAG_MAX_LINES };
  }
  if (starts.length > 1 && !replaceAll) return notUnique(starts.map((start) => start + 1));

  const newLines = toFileLines(newString, text);
  const pieces: (readonly string[])[] = [];
  let next = 0;
  let count = 0;
  for (const start of starts) {
    // Replacing two windows that share a line would swallow the lines after them.
    if (start < next) continue;
    pieces.push(fileLines.slice(next, start), adaptIndent(fileLines, start, oldLines, newLines));
    next = start + oldLines.length;
    count++;
  }
  pieces.push(fileLines.slice(next));
  return {
    ok: true,
    text: joined(pieces.flat(), text),
    count,
    ...placed(first + 1, newLines.length),
    matchMode: 'loose',
  };
}

/** Replaces a range of lines, or deletes it when the new text is empty. */
export function applyLineEdit(text: string, edit: LineEdit): EditResult {
  const { start_line: start, end_line: end } = edit;
  const lines = linesOf(text);
  if (!isWholeNumber(start, 1, lines.length) || !isWholeNumber(end, start, lines.length)) {
    return { ok: false, code: 'bad_range', start, end, total: lines.length };
  }
  const mismatch = verifyLine(lines, start, edit.verify_first_line) ?? verifyLine(lines, end, edit.verify_last_line);
  if (mismatch) return mismatch;

  const newLines = toFileLines(edit.new_string ?? '', text);
  return {
    ok: true,
    text: joined(spliced(lines, start - 1, end, newLines), text),
    count: 1,
    ...placed(start, newLines.length),
    deleted: newLines.length === 0,
  };
}

function verifyLine(lines: readonly string[], line: number, claimed: string | undefined): EditFailure | undefined {
  if (!claimed) return undefined;
  const expected = claimed.trim();
  const actual = lines[line - 1]?.trim() ?? '';
  return actual === expected ? undefined : { ok: false, code: 'verify_failed', line, expected, actual };
}

/** Inserts after a line; line 0 is the top of the text. */
export function applyInsert(text: string, { insert_after_line: line, new_string: newString }: Insertion): EditResult {
  const lines = linesOf(text);
  if (!isWholeNumber(line, 0, lines.length)) return { ok: false, code: 'bad_insert_line', line, total: lines.length };
  if (!newString) return { ok: false, code: 'empty_insert' };
  const newLines = toFileLines(newString, text);
  return {
    ok: true,
    text: joined(spliced(lines, line, line, newLines), text),
    count: 1,
    ...placed(line + 1, newLines.length),
  };
}

/** Applies string replacements in order, each to the result of the one before; all of them or none. */
export function applyEdits(text: string, edits: readonly StringEdit[]): EditResult {
  let current = text;
  let first: EditSuccess | undefined;
  for (const [index, edit] of edits.entries()) {
    const result = applyStringEdit(current, edit);
    if (!result.ok) return { ok: false, code: 'batch_failed', index, failure: result, textAtFailure: current };
    first ??= result;
    current = result.text;
  }
  return batchDone(current, edits.length, first);
}

/** Applies line edits whose numbers all refer to the text as given; all of them or none. */
export function applyLineEdits(text: string, lineEdits: readonly LineEdit[]): EditResult {
  const ordered = lineEdits
    .map((edit, index) => ({ edit, index, span: { start: edit.start_line, end: edit.end_line } }))
    .sort((a, b) => a.span.start - b.span.start || a.span.end - b.span.end);
  let above: Span | undefined;
  for (const { span } of ordered) {
    if (above && span.start <= above.end) return { ok: false, code: 'overlap', a: above, b: span };
    above = span;
  }

  let current = text;
  let topmost: EditSuccess | undefined;
  // From the bottom up, so that no edit moves the lines of one still to come.
  for (const { edit, index } of ordered.toReversed()) {
    const result = applyLineEdit(current, edit);
    if (!result.ok) {
      return { ok: false, code: 'batch_failed', batchKind: 'line', index, failure: result, textAtFailure: current };
    }
    topmost = result;
    current = result.text;
  }
  return batchDone(current, lineEdits.length, topmost);
}

function batchDone(text: string, count: number, shown: EditSuccess | undefined): EditResult {
  if (!shown) return { ok: false, code: 'empty_batch' };
  return { ok: true, text, count, startLine: shown.startLine, endLine: shown.endLine };
}

const hasCrLf = (text: string) => text.includes('\r\n');
/** The last line of a text has no line end, and so no half of one either. */
const lacksLastCr = (text: string) => hasCrLf(text) && !text.endsWith('\r');

/** The lines of a text. A carriage return that the others have is given to the last one too: it may not stay the last. */
function linesOf(text: string): string[] {
  return (lacksLastCr(text) ? `${text}\r` : text).split('\n');
}

/** The text of lines that `linesOf` has taken from `fileText`, once they are changed. */
function joined(lines: readonly string[], fileText: string): string {
  const text = lines.join('\n');
  return lacksLastCr(fileText) ? withoutCarriageReturn(text) : text;
}

/** The lines of `newString`, with the line ends that `fileText` uses. */
function toFileLines(newString: string, fileText: string): string[] {
  if (newString === '') return [];
  const ending = hasCrLf(fileText) ? '\r' : '';
  return newString.split('\n').map((line) => withoutCarriageReturn(line) + ending);
}

function spliced(lines: readonly string[], from: number, to: number, newLines: readonly string[]): string[] {
  return lines.slice(0, from).concat(newLines, lines.slice(to));
}

function placed(startLine: number, lineCount: number): Pick<EditSuccess, 'startLine' | 'endLine'> {
  return { startLine, endLine: startLine + Math.max(0, lineCount - 1) };
}

function notUnique(lines: number[]): EditFailure {
  return { ok: false, code: 'not_unique', count: lines.length, lines };
}
