/*
 * Writes the text of a Seatbelt profile for one command, and tells whether macOS has the program
 * that applies it. The profile denies everything first, then opens reading and process rights,
 * then writing in the workspace, `tmp` and the write roots, and last closes what is protected
 * inside them. Small helpers turn each path or pattern into a quoted filter before the rules are
 * joined in order.
 */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { DenyReadEntry } from '../deny-read.ts';
import type { Confinement } from './launch.ts';

export const SANDBOX_BIN = '/usr/bin/sandbox-exec';

export function seatbeltAvailable(platform = process.platform): boolean {
  return platform === 'darwin' && existsSync(SANDBOX_BIN);
}

/** The profile for one run. A later rule overrides an earlier one, so the order is part of its meaning. */
export function buildSeatbeltProfile(
  confinement: Confinement & { tmp: string; readOnly?: readonly DenyReadEntry[] },
): string {
  const {
    workspace,
    tmp,
    writeRoots = [],
    denyReads = [],
    denyWrites = [],
    network,
    writeWorkspace = true,
    readOnly = [],
  } = confinement;
  const allowWrite = (root: string) => `(allow file-write* (subpath ${literal(root)}))`;
  const denyWrite = (root: string) => `(deny file-write* (subpath ${literal(root)}))`;
  // The `literal` filter covers the entry itself and nothing below it, so an ancestor cannot be
  // removed or renamed while files inside it can still be.
  const denyUnlink = (path: string) => `(deny file-write-unlink (literal ${literal(path)}))`;
  // Renaming an ancestor would carry a protected directory out from under its rule.
  const protectedParents = [...denyReads.filter((entry) => typeof entry === 'string'), ...denyWrites].flatMap(
    ancestors,
  );

  // Each deny that protects something stands after the write roots are allowed, so a root that
  // contains a protected path cannot reopen it. The two `.git` rules likewise come after every
  // rule that allows writing.
  const items = [
    '(version 1)',
    '(deny default)',
    '(allow process-exec)',
    '(allow process-fork)',
    '(allow signal)',
    '(allow sysctl-read)',
    network ? '(allow mach-lookup (global-name "com.apple.mDNSResponder"))' : '',
    '(allow ipc-posix-shm)',
    '(allow file-ioctl)',
    '(allow file-read*)',
    '(allow file-map-executable)',
    '(deny file-write*)',
    ...(writeWorkspace ? [allowWrite(workspace)] : []),
    allowWrite(tmp),
    '(allow file-write* (literal "/dev/null"))',
    writeRoots.map(allowWrite),
    denyReads.flatMap(filtersFor).map((filter) => `(deny file-read* file-write* ${filter})`),
    denyWrites.flatMap((root) => [denyWrite(root), ...[root, ...ancestors(root)].map(denyUnlink)]),
    [...new Set(protectedParents)].map(denyUnlink),
    ...readOnly.flatMap(filtersFor).map((filter) => `(deny file-write* ${filter})`),
    denyWrite(join(workspace, '.git')),
    String.raw`(deny file-write* (regex #"(^|/)\.git($|/)"))`,
    networkRules(network),
  ];
  // An item is one rule or a list of rules; `flat` makes both a list. An empty string or list
  // leaves a blank line.
  return `${items.map((item) => [item].flat().join('\n')).join('\n')}\n`;
}

function networkRules(network: Confinement['network']): string[] {
  // The later rule reopens outgoing connections alone, so listening and incoming ones stay denied.
  if (network === 'outbound') return ['(deny network*)', '(allow network-outbound)'];
  return [network ? '(allow network*)' : '(deny network*)'];
}

function filtersFor(entry: DenyReadEntry): string[] {
  if (typeof entry === 'string') return [`(subpath ${literal(entry)})`, `(literal ${literal(entry)})`];
  // Seatbelt knows no look-ahead, which `globToRegExp` uses only for speed, and no way to escape a double quote.
  const plain = entry.source.replace(/\(\?=\(\?<(\w+)>\.\*\?(.*?)\)\)\\k<\1>/g, '.*$2');
  // A quote would end the pattern early. The dot still matches it, and other characters too: `a"b`
  // becomes `a.b`, which also denies `axb`.
  return [`(regex #"${plain.replaceAll('"', '.')}")`];
}

function literal(path: string): string {
  return `"${path.replace(/["\\]/g, '\\$&')}"`;
}

/** Nearest first, without the file-system root. */
function ancestors(path: string): string[] {
  const parent = dirname(path);
  // `/a/b/c` gives `/a/b` and `/a`; `/a` gives nothing, as its parent is the root.
  return dirname(parent) === parent ? [] : [parent, ...ancestors(parent)];
}
