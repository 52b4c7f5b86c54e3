import type { MemoryConfig } from '../../common/config.ts';
import { MEMORY_TARGETS, type MemoryHit, type MemoryListing, type MemoryTarget } from '../../common/memory.ts';
import { SEPARATED, TAGGED } from '../../common/memory-entries.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { percentOf, rankEntries } from './entries.ts';
import { MAIN_FILES, type MemoryFolder, roleOf } from './folder.ts';

/** A memory directory with the limits and the language that it is presented in. */
export interface Memory {
  folder: MemoryFolder;
  settings: MemoryConfig;
  t: Translate;
}

/** The limits are soft: they are shown to the agent, and no write is refused for its size. */
export function limitsOf(settings: MemoryConfig): Record<MemoryTarget, number> {
  return { memory: settings.memoryMaxChars, user: settings.userMaxChars };
}

export function listingOf({ folder, settings, t }: Memory, target: MemoryTarget): MemoryListing {
  const entries = folder.entries(MAIN_FILES[target], SEPARATED);
  const used = SEPARATED.join(entries).length;
  const limit = limitsOf(settings)[target];
  return {
    label: t(target === 'user' ? 'memory.labelUser' : 'memory.labelMemory'),
    entries,
    secondary: folder.secondaryFiles(target),
    used,
    limit,
    pct: percentOf(used, limit),
  };
}

/** The listing of one main file, or of both. */
export function dumpOf(memory: Memory, target?: MemoryTarget): Partial<Record<MemoryTarget, MemoryListing>> {
  return Object.fromEntries((target ? [target] : MEMORY_TARGETS).map((name) => [name, listingOf(memory, name)]));
}

/** The best `perFile` hits of every memory file, file by file: the main files first. */
export function hitsByFile(folder: MemoryFolder, query: string, perFile: number): MemoryHit[] {
  const best = (entries: string[]) => rankEntries(entries, query).slice(0, perFile);
  const secondary = MEMORY_TARGETS.flatMap((domain) => folder.secondaryFiles(domain));
  return [
    ...MEMORY_TARGETS.flatMap((target) =>
      best(folder.entries(MAIN_FILES[target], SEPARATED)).map((hit) => ({ target, ...hit })),
    ),
    ...secondary
      .filter((file, index) => secondary.findIndex((other) => other.toLowerCase() === file.toLowerCase()) === index)
      .flatMap((file) =>
        best(folder.entries(file, TAGGED)).map((hit) => ({
          target: `${roleOf(file) ?? file} #${hit.index}`,
          file,
          ...hit,
        })),
      ),
  ];
}
