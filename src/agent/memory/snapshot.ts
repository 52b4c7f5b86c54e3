/*
 * Builds the memory section of the prompt from both main files and the principles file, and keeps
 * it until the stamp of one of them changes. Each file becomes a tagged block that shows how full
 * it is, and empty ones are left out. Principles that grow too long are replaced by a numbered
 * index of their first lines.
 */
import { MEMORY_TARGETS, type MemoryTarget } from '../../common/memory.ts';
import { SEPARATED, TAGGED } from '../../common/memory-entries.ts';
import { listingOf, type Memory } from './contents.ts';
import { percentOf, shorten } from './entries.ts';
import { MAIN_FILES, PRINCIPLES_FILE } from './folder.ts';

const INDEX_SUMMARY_CHARS = 120;

/** The memory text of the prompt. It is asked for before every model call, so files are read only when they change. */
export function createSnapshot(memory: Memory): () => string {
  let cached: { stamp: string; text: string } | undefined;
  return () => {
    // Taken before the files are read, so a change made during the reading shows up as a new stamp
    // on the next call. A file added to the blocks must be added here too, or its changes would go
    // unnoticed.
    const stamp = [...Object.values(MAIN_FILES), PRINCIPLES_FILE].map(memory.folder.stamp).join('|');
    if (cached?.stamp !== stamp) {
      const blocks = [...MEMORY_TARGETS.map((target) => mainBlock(memory, target)), principlesBlock(memory)];
      cached = { stamp, text: blocks.filter(Boolean).join('\n') };
    }
    return cached.text;
  };
}

function mainBlock(memory: Memory, target: MemoryTarget): string {
  const { label, entries, used, limit, pct } = listingOf(memory, target);
  const compact = used / limit >= memory.settings.compactThreshold;
  return block({ name: MAIN_FILES[target], desc: label, usage: `${pct}%`, compact }, SEPARATED.join(entries));
}

function principlesBlock({ folder, settings, t }: Memory): string {
  const name = PRINCIPLES_FILE;
  const text = folder.read(name).trim();
  const usage = `${percentOf(text.length, settings.memoryMaxChars)}%`;
  // Up to the threshold the text goes in whole; one character more and only the index does.
  if (text.length <= settings.principlesIndexThreshold) {
    const compact = text.length / settings.memoryMaxChars >= settings.compactThreshold;
    return block({ name, desc: t('memory.labelPrinciples'), usage, compact }, text);
  }

  const items = TAGGED.parse(text).map((entry, position) =>
    t('memory.principleIndexItem', {
      index: position + 1,
      summary: shorten(entry.split('\n', 1).join('').trimEnd(), INDEX_SUMMARY_CHARS),
      size: entry.length,
    }),
  );
  return block(
    { name, desc: t('memory.labelPrinciplesIndex'), usage, mode: 'index', count: items.length },
    [t('memory.principleIndexHint'), ...items].join('\n'),
  );
}

function block(attributes: Record<string, string | number | boolean>, body: string): string {
  const list = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`);
  // An empty body gives an empty string, which the caller filters out.
  return body && `<file${list.join('')}>\n${body}\n</file>`;
}
