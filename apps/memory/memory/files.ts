// The files of the agent's memory, as the app tells them apart.

import type { MemoryTarget } from '../../../src/common/memory.ts';

export const MAIN_FILES = { user: 'USER.md', memory: 'MEMORY.md' } as const satisfies Record<MemoryTarget, string>;

/** Secondary files hold details, each named after the layer that it belongs to. */
const SEC_FILE_RE = /^(?:MEMORY|USER|PROJECT|APP)-.+\.md$/i;

export const isSecondaryFile = (name: string): boolean => SEC_FILE_RE.test(name);
export const isAppMemoryFile = (name: string): boolean => /^APP-/i.test(name);

export function targetOf(file: string): MemoryTarget | null {
  if (file === MAIN_FILES.user) return 'user';
  return file === MAIN_FILES.memory ? 'memory' : null;
}

/** How the `memory` tool is told of a file. */
export function addressOf(file: string): { target: MemoryTarget } | { file: string } {
  const target = targetOf(file);
  return target ? { target } : { file };
}

/** A text on one line. */
export function previewLine(text: string, max = 72): string {
  const line = text.replace(/\s*\n\s*/g, ' ').trim();
  return line.length > max ? `${line.slice(0, max)}…` : line;
}

/** What an entry is called in a list: its tag, if it has one. */
export const tagLabel = (entry: string): string => /^\s*\[([^\]]+)\]/.exec(entry)?.[1] ?? previewLine(entry, 40);

export interface Piece {
  t: string;
  hl: boolean;
}

/** One line of a text, cut where it matches the query. */
export function highlightParts(text: string, query: string, max?: number): Piece[] {
  const line = previewLine(text, max);
  const wanted = query.trim().toLowerCase();
  if (!wanted || !line) return [{ t: line, hl: false }];
  const pieces: Piece[] = [];
  let end = 0;
  for (let at = 0; (at = line.toLowerCase().indexOf(wanted, end)) >= 0; end = at + wanted.length) {
    if (at > end) pieces.push({ t: line.slice(end, at), hl: false });
    pieces.push({ t: line.slice(at, at + wanted.length), hl: true });
  }
  if (end < line.length) pieces.push({ t: line.slice(end), hl: false });
  return pieces;
}
