/*
 * Runs one regular-expression search over a file or a directory tree with synchronous calls, and
 * returns the matches, the budget that ran out and the files passed over for size. A directory is
 * walked depth first and its files are split into lines in memory; an oversized file is streamed
 * if the search names it directly. The nested functions share the match list, the file count and
 * the stop reason, and `finished` reads them to end the walk. Deny rules are applied to the path
 * during the walk and again to the held file before its text is read.
 */
import { closeSync, openSync, readFileSync, readSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { StringDecoder } from 'node:string_decoder';
import { globToRegExp } from '../../../common/glob.ts';
import { withoutCarriageReturn } from '../../../platform/foundation/line-splitter.ts';
import { type DenySpec, pathDenied, tableDenies } from '../../../platform/security/deny-read.ts';
import { holdFile } from '../../../platform/security/held-file.ts';
import { isBinaryText } from '../file-meta.ts';
import { SKIP_DIRS } from '../skip-dirs.ts';
import { sortedEntries } from '../sorted-entries.ts';
import {
  compilePattern,
  displayPath,
  GREP_MAX_FILE_SIZE,
  GREP_MAX_SCAN_MS,
  matchText,
  type GrepFindings,
  type GrepMatch,
  type GrepSpec,
} from './search.ts';

/** Searches by walking the tree. It blocks its thread throughout, so it belongs in a worker. */
export function scan(spec: GrepSpec): GrepFindings {
  // The flags are at most "i", so `test` keeps no `lastIndex` and one expression can serve every
  // line.
  const pattern = compilePattern(spec);
  const wantedName = spec.glob ? globToRegExp(spec.glob) : undefined;
  const deadline = Date.now() + GREP_MAX_SCAN_MS;
  const matches: GrepMatch[] = [];
  let stopReason: GrepFindings['stopReason'];
  const skipped: string[] = [];
  let filesScanned = 0;

  // Reaching `max` ends the search without a stop reason; the two budgets set one. `??=` keeps the
  // first reason, and "files" wins when both have run out.
  function finished(): boolean {
    if (matches.length >= spec.max) return true;
    if (filesScanned >= spec.maxFilesScanned) stopReason ??= 'files';
    if (Date.now() >= deadline) stopReason ??= 'time';
    return stopReason !== undefined;
  }

  function scanFile(file: string, lines: Iterable<string>): void {
    filesScanned++;
    let lineNumber = 0;
    for (const line of lines) {
      lineNumber++;
      // "$" stands before the whole line end, but a carriage return can be searched for too.
      if (!pattern.test(withoutCarriageReturn(line)) && !(line.endsWith('\r') && pattern.test(line))) continue;
      matches.push({ file: displayPath(file, spec.workspaceRoot), line: lineNumber, text: matchText(line) });
      // Leaving the loop early also ends a `streamedLines` generator, whose `finally` then closes
      // the file.
      if (finished()) return;
    }
  }

  function walk(dir: string): void {
    for (const entry of listable(dir)) {
      // A nested walk that stops returns to its parent's loop, which stops here in turn before its
      // next entry.
      if (finished()) return;
      const wanted = entry.isDirectory()
        ? !SKIP_DIRS.has(entry.name)
        : entry.isFile() && (wantedName?.test(entry.name) ?? true);
      const path = join(dir, entry.name);
      if (!wanted || pathDenied(path, { roots: spec.denyRoots })) continue;
      if (entry.isDirectory()) walk(path);
      else if (isOversized(path)) skipped.push(displayPath(path, spec.workspaceRoot));
      else scanFile(path, searchableLines(path, spec.denyRoots));
    }
  }

  if (statSync(spec.absPath).isDirectory()) walk(spec.absPath);
  else
    scanFile(
      spec.absPath,
      isOversized(spec.absPath)
        ? streamedLines(spec.absPath, spec.denyRoots)
        : searchableLines(spec.absPath, spec.denyRoots),
    );
  return { matches, stopReason, skipped };
}

function listable(dir: string) {
  try {
    return sortedEntries(dir);
  } catch {
    // A search covers what can be read.
    return [];
  }
}

function isOversized(file: string): boolean {
  return (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > GREP_MAX_FILE_SIZE;
}

function searchableLines(file: string, denyRoots: DenySpec): string[] {
  try {
    const held = holdFile(file);
    try {
      // The type is checked before reading, because reading a pipe would block until somebody
      // writes to it.
      const isOpen = statSync(held.path).isFile() && !tableDenies(denyRoots, held.real);
      const text = isOpen ? readFileSync(held.path, 'utf8') : '';
      return isBinaryText(text) ? [] : text.split('\n');
    } finally {
      held.release();
    }
  } catch {
    // A search covers what can be read.
    return [];
  }
}

/** The lines of a file that may not fit into memory. */
function* streamedLines(file: string, denyRoots: DenySpec): Generator<string> {
  const held = holdFile(file);
  const fd = openSync(held.path, 'r');
  try {
    if (tableDenies(denyRoots, held.real)) return;
    const decoder = new StringDecoder();
    const chunk = Buffer.alloc(GREP_MAX_FILE_SIZE);
    let unfinished = '';
    for (let length = readSync(fd, chunk); length > 0; length = readSync(fd, chunk)) {
      // The decoder keeps back a character split between chunks, and `unfinished` does the same
      // for a line. The chunks "ab\ncd" and "ef\ng" yield "ab", then "cdef", and at the end "g".
      const lines = (unfinished + decoder.write(chunk.subarray(0, length))).split('\n');
      unfinished = lines.pop() ?? '';
      if (isBinaryText(lines[0] ?? unfinished)) return;
      yield* lines;
    }
    yield unfinished + decoder.end();
  } finally {
    held.release();
    closeSync(fd);
  }
}
