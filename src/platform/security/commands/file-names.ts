import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { escapeRegExp } from '../../../common/glob.ts';
import { expandHome } from '../../foundation/paths.ts';
import type { ShellWord } from './shell-words.ts';

/** Beyond this many directory entries, the word stays as it is, and counts as one that cannot be known. */
const MAX_ENTRIES = 20_000;
const BRACE_LIST = /^([^{}]*)\{([^{},]*(?:,[^{},]*)+)\}([^{}]*)$/;

/**
 * Does what the shell will do with a word that matches file names, or that holds one list in braces. It may find more
 * than the shell does, but never less. A word that no file matches stays as it is.
 */
export function expandFileNames(word: ShellWord, dir: string): ShellWord[] {
  const [, before = '', list, after = ''] = (word.source === word.text && BRACE_LIST.exec(word.text)) || [];
  // Not every shell knows lists, so what is written counts too.
  const texts = list === undefined ? [word.text] : [word.text, ...list.split(',').map((item) => before + item + after)];
  if (texts.some((text) => text.includes('$')) || (word.expands === 'anything' && list === undefined)) return [word];
  const names = texts.map((text) => {
    if (!/[*?[]/.test(text)) return [text];
    return matchingNames(word.source.startsWith('~') ? expandHome(text) : text, dir);
  });
  if (names.includes(undefined)) return [{ ...word, expands: 'anything' }];
  return names.flatMap((found) => found ?? []).map((text) => ({ source: word.source, text, matched: true }));
}

function matchingNames(pattern: string, dir: string): string[] | undefined {
  let budget = MAX_ENTRIES;
  let found = [''];
  for (const [part = '', name = '', slashes = ''] of pattern.matchAll(/([^/]*)(\/*)/g)) {
    if (!part) continue;
    if (!/[*?[]/.test(name)) {
      found = found.map((path) => path + part);
      continue;
    }
    const matches = nameMatcher(name);
    found = found.flatMap((path) => {
      const names = budget > 0 ? entriesOf(path.startsWith('/') ? path : join(dir, path)) : [];
      budget -= names.length + 1;
      return names.filter((entry) => matches.test(entry)).map((entry) => path + entry + slashes);
    });
    if (budget <= 0) return undefined;
  }
  return found.length > 0 ? found : [pattern];
}

/** A set in brackets counts as any text: shells differ on what it may hold. */
function nameMatcher(pattern: string): RegExp {
  const [plain = ''] = pattern.split('[', 1);
  const source = plain.replace(/[*?]|[^*?]+/g, (piece) => ({ '*': '.*', '?': '.' })[piece] ?? escapeRegExp(piece));
  const hidden = pattern.startsWith('.') ? '' : '(?!\\.)';
  return new RegExp(`^${hidden}${source}${plain === pattern ? '$' : ''}`, 'su');
}

function entriesOf(dir: string): string[] {
  try {
    return ['.', '..', ...readdirSync(dir)];
  } catch {
    // The shell can't list it either.
    return [];
  }
}
