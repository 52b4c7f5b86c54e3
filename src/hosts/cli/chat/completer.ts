import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { expandHome } from '../../../platform/foundation/paths.ts';
import type { Completer } from '../editor/terminal-ui.ts';

interface Completion {
  /** The text up to the cursor, completed. */
  text: string;
  candidates: string[];
}

/** Completes slash commands, and paths: words that hold a slash, relative to `cwd`. */
export function createCompleter({ commands, cwd }: { commands: readonly string[]; cwd: string }): Completer {
  return (buffer, cursor) => {
    const chars = Array.from(buffer);
    const before = chars.slice(0, cursor).join('');
    const completion = completeCommand(before, commands) ?? completePath(before, cwd);
    if (!completion) return null;
    const { text, candidates } = completion;
    return { buffer: text + chars.slice(cursor).join(''), cursor: Array.from(text).length, candidates };
  };
}

function completeCommand(before: string, commands: readonly string[]): Completion | null {
  const matches = commands.map((name) => `/${name}`).filter((command) => command.startsWith(before));
  return before ? extend('', matches) : null;
}

function completePath(before: string, cwd: string): Completion | null {
  const wordStart = Math.max(before.lastIndexOf(' '), before.lastIndexOf('\t')) + 1;
  const nameStart = before.lastIndexOf('/') + 1;
  if (nameStart <= wordStart) return null;
  const prefix = before.slice(nameStart);
  const matches = entriesOf(resolve(cwd, expandHome(before.slice(wordStart, nameStart))))
    .filter((name) => name.startsWith(prefix))
    .filter((name) => !name.startsWith('.') || prefix.startsWith('.'));
  return extend(before.slice(0, nameStart), matches);
}

function entriesOf(dir: string): string[] {
  try {
    return readdirSync(dir, { withFileTypes: true }).map((entry) => entry.name + (entry.isDirectory() ? '/' : ''));
  } catch {
    // What has been typed so far need not be a directory.
    return [];
  }
}

/** `stem` and all that the matches have in common; a blank follows a word that is complete. */
function extend(stem: string, matches: string[]): Completion | null {
  const candidates = matches.toSorted();
  const [first] = candidates;
  if (first === undefined) return null;
  if (candidates.length === 1) return { text: stem + first + (first.endsWith('/') ? '' : ' '), candidates };

  const last = Array.from(candidates.at(-1) ?? '');
  const parting = Array.from(first).findIndex((char, at) => char !== last[at]);
  return { text: stem + (parting < 0 ? first : last.slice(0, parting).join('')), candidates };
}
