import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { globToRegExp } from '../../../common/glob.ts';
import { pathDenied } from '../../../platform/security/deny-read.ts';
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
  const pattern = compilePattern(spec);
  const wantedName = spec.glob ? globToRegExp(spec.glob) : undefined;
  const deadline = Date.now() + GREP_MAX_SCAN_MS;
  const matches: GrepMatch[] = [];
  let stopReason: GrepFindings['stopReason'];
  let filesScanned = 0;

  function finished(): boolean {
    if (matches.length >= spec.max) return true;
    if (filesScanned >= spec.maxFilesScanned) stopReason ??= 'files';
    if (Date.now() >= deadline) stopReason ??= 'time';
    return stopReason !== undefined;
  }

  function scanFile(file: string): void {
    filesScanned++;
    for (const [index, line] of searchableLines(file).entries()) {
      if (!pattern.test(line)) continue;
      matches.push({ file: displayPath(file, spec.workspaceRoot), line: index + 1, text: matchText(line) });
      if (matches.length >= spec.max) return;
    }
  }

  function walk(dir: string): void {
    for (const entry of listable(dir)) {
      if (finished()) return;
      const wanted = entry.isDirectory()
        ? !SKIP_DIRS.has(entry.name)
        : entry.isFile() && (wantedName?.test(entry.name) ?? true);
      const path = join(dir, entry.name);
      if (!wanted || pathDenied(path, { roots: spec.denyRoots })) continue;
      if (entry.isDirectory()) walk(path);
      else scanFile(path);
    }
  }

  if (statSync(spec.absPath).isDirectory()) walk(spec.absPath);
  else scanFile(spec.absPath);
  return { matches, stopReason };
}

function listable(dir: string) {
  try {
    return sortedEntries(dir);
  } catch {
    // A search covers what can be read.
    return [];
  }
}

function searchableLines(file: string): string[] {
  try {
    const stats = statSync(file);
    if (!stats.isFile() || stats.size > GREP_MAX_FILE_SIZE) return [];
    const text = readFileSync(file, 'utf8');
    return isBinaryText(text) ? [] : text.split('\n');
  } catch {
    // A search covers what can be read.
    return [];
  }
}
