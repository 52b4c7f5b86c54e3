import type { DenySpec } from '../../../platform/security/deny-read.ts';
import { pathBelow } from '../relative-path.ts';

/** A file that the search is not given by name is passed over when it is larger. */
export const GREP_MAX_FILE_SIZE = 5 * 1024 * 1024;
export const GREP_MAX_RESULTS = 10_000;
export const GREP_MAX_SCAN_MS = 30_000;
const MAX_MATCH_CHARS = 300;

/** One search, as either back end takes it. */
export interface GrepSpec {
  pattern: string;
  absPath: string;
  workspaceRoot: string;
  glob: string | null;
  ignore_case: boolean;
  max: number;
  /** Binds the worker only. */
  maxFilesScanned: number;
  denyRoots: DenySpec;
}

export interface GrepMatch {
  file: string;
  line: number;
  text: string;
}

export interface GrepFindings {
  matches: GrepMatch[];
  /** The budget that ran out before the search was through. */
  stopReason?: 'files' | 'time';
  /** The files passed over for their size. */
  skipped?: string[];
}

export function compilePattern({ pattern, ignore_case }: { pattern: string; ignore_case?: boolean }): RegExp {
  return new RegExp(pattern, ignore_case ? 'i' : '');
}

export function displayPath(file: string, workspaceRoot: string): string {
  return pathBelow(workspaceRoot, file) ?? file;
}

export function matchText(line: string): string {
  return line.trim().slice(0, MAX_MATCH_CHARS);
}
