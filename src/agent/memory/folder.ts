import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { tolerating } from '../../common/errors.ts';
import type { MemoryTarget } from '../../common/memory.ts';
import { decodeUnlabelled } from '../../common/text-encoding.ts';
import { writeFileAtomic } from '../../platform/foundation/atomic-file.ts';
import { fileStamp, probe } from '../../platform/foundation/file-probe.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { ensureDir } from '../../platform/foundation/paths.ts';
import { withChangeLock } from '../../platform/foundation/process/lock.ts';
import { canonicalizePath, isInside } from '../../platform/security/canonical-path.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import type { EntryFormat } from '../../common/memory-entries.ts';

export const MAIN_FILES = { memory: 'MEMORY.md', user: 'USER.md' } satisfies Record<MemoryTarget, string>;
export const PRINCIPLES_FILE = 'MEMORY-principles.md';
export const OSTREL_APP_FILE = 'MEMORY-ostrel-app.md';

const SECONDARY_NAME = /^(?:memory|user|project|app)-.+\.md$/i;

/** A request that cannot be met, worded for whoever made it. */
export class MemoryRefusal extends Error {}

export type MemoryFolder = ReturnType<typeof openMemoryFolder>;

/** The files of the memory directory, read afresh every time. No name or link leads out of it. */
export function openMemoryFolder(dir: string, security: Pick<SecurityPolicy, 'isReadDenied'>, t: Translate) {
  /** The real path of a file that may be used, else undefined. */
  function allowMemory(name: string): string | undefined {
    const path = join(dir, name);
    const real = canonicalizePath(path);
    return !security.isReadDenied(path) && isInside(real, canonicalizePath(dir)) ? real : undefined;
  }

  function demand(name: string): string {
    const real = allowMemory(name);
    if (!real) throw new MemoryRefusal(t('security.readDenied', { path: join(dir, name) }));
    return real;
  }

  /** An editor may have saved the file in another encoding, and what is misread would be lost with the next change. */
  const readReal = (real: string) => tolerating(['ENOENT'], () => decodeUnlabelled(readFileSync(real)));

  /** A missing or refused file reads as empty. */
  function read(name: string): string {
    const real = allowMemory(name);
    return (real && readReal(real)) ?? '';
  }

  function write(name: string, text: string): void {
    const real = demand(name);
    ensureDir(dirname(real));
    writeFileAtomic(real, text, { mode: (probe(real)?.mode ?? 0o600) & 0o777 });
  }

  function writeLines(name: string, text: string): void {
    write(name, text === '' || text.endsWith('\n') ? text : `${text}\n`);
  }

  return {
    allows: (name: string) => allowMemory(name) !== undefined,
    stamp: (name: string) => fileStamp(join(dir, name)),
    read,
    write,
    writeLines,
    entries: (name: string, format: EntryFormat) => format.parse(read(name)),

    /** Gives the new entries. */
    changeEntries: (name: string, format: EntryFormat, change: (entries: string[]) => string[]): string[] =>
      withChangeLock(`${dir}.lock`, () => {
        const entries = change(format.parse(read(name)));
        writeLines(name, format.join(entries));
        return entries;
      }),

    /** Like `read`, but says why when there is nothing to read. */
    readExisting(name: string): string {
      const text = readReal(demand(name));
      if (text === undefined) throw new MemoryRefusal(t('memory.readNotFound', { file: name }));
      return text;
    },

    /** The secondary file that a caller means, without any directory it was given with. */
    secondaryName(file = ''): string {
      const name = basename(file.trim());
      if (!SECONDARY_NAME.test(name)) throw new MemoryRefusal(t('memory.readInvalidFile'));
      return name;
    },

    secondaryFiles(domain: MemoryTarget): string[] {
      return (tolerating(['ENOENT'], () => readdirSync(dir)) ?? [])
        .filter((name) => SECONDARY_NAME.test(name) && /^user-/i.test(name) === (domain === 'user'))
        .sort((a, b) => a.localeCompare(b));
    },
  };
}

/** What the files with a fixed role are called in search results; these count as tagged even while empty. */
export function roleOf(name: string): string | undefined {
  if (name.toLowerCase() === PRINCIPLES_FILE.toLowerCase()) return 'principles';
  if (name.toLowerCase() === OSTREL_APP_FILE.toLowerCase()) return 'ostrel-app';
  return /^app-/i.test(name) ? `app:${name.slice('app-'.length, -'.md'.length)}` : undefined;
}
