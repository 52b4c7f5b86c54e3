/*
 * Chooses one of five edit modes from a flat set of arguments, runs the matching engine function
 * and tags a success with its mode. Arguments that fit no single mode give a usage answer before
 * the engine is called; engine failures pass through unchanged.
 */
import {
  applyEdits,
  applyInsert,
  applyLineEdit,
  applyLineEdits,
  applyStringEdit,
  type EditFailure,
  type EditResult,
  type EditSuccess,
  type Insertion,
  type LineEdit,
  type StringEdit,
} from './engine.ts';

export interface EditArgs extends StringEdit, Partial<LineEdit>, Partial<Insertion> {
  edits?: readonly StringEdit[];
  line_edits?: readonly LineEdit[];
}

export interface AppliedEdit extends EditSuccess {
  kind: 'batch' | 'line_batch' | 'insert' | 'lines' | 'string';
}

/** The arguments name no single usable mode. */
interface EditUsage {
  ok: false;
  usage: true;
  needBoth?: boolean;
  needNew?: boolean;
}

export type EditOutcome = AppliedEdit | EditFailure | EditUsage;

const USAGE: EditUsage = { ok: false, usage: true };

/** Runs the one edit mode that the arguments name. */
export function applyEditArgs(text: string, args: EditArgs): EditOutcome {
  const { edits, line_edits, insert_after_line, start_line, end_line, old_string, new_string } = args;
  // Either end of a range is enough to name the line mode, so a missing other end can be reported
  // precisely further down.
  const modes = [edits, line_edits, insert_after_line, start_line ?? end_line, old_string];
  // Presence counts, not content: an empty old string still names its mode, while one beside a
  // start line makes two and is refused.
  if (modes.filter((mode) => mode !== undefined).length !== 1) return USAGE;

  if (edits) return edits.length > 0 ? ofKind('batch', applyEdits(text, edits)) : USAGE;
  if (line_edits) return line_edits.length > 0 ? ofKind('line_batch', applyLineEdits(text, line_edits)) : USAGE;
  if (insert_after_line !== undefined) return ofKind('insert', applyInsert(text, { insert_after_line, new_string }));
  if (old_string !== undefined) {
    // The engine reads a missing new string as an empty one, which would delete the match, so it
    // must be given explicitly here.
    return new_string === undefined ? { ...USAGE, needNew: true } : ofKind('string', applyStringEdit(text, args));
  }
  if (start_line === undefined || end_line === undefined) return { ...USAGE, needBoth: true };
  if (new_string === undefined) return { ...USAGE, needNew: true };
  return ofKind('lines', applyLineEdit(text, { ...args, start_line, end_line }));
}

function ofKind(kind: AppliedEdit['kind'], result: EditResult): EditOutcome {
  return result.ok ? { ...result, kind } : result;
}
