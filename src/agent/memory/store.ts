import { join, relative } from 'node:path';
import type { Config } from '../../common/config.ts';
import type { MemoryTarget } from '../../common/memory.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { createSecurity } from '../../platform/security/policy.ts';
import type { ToolResult } from '../tools/result.ts';
import type { Tool } from '../tools/tool.ts';
import { applyMemoryAction, type MemoryArgs, type MemoryLogger } from './actions.ts';
import { dumpOf, hitsByFile, limitsOf } from './contents.ts';
import { byScore } from './entries.ts';
import { openMemoryFolder } from './folder.ts';
import { createSnapshot } from './snapshot.ts';
import { createMemoryTool } from './tool.ts';

/** What the harness needs of a memory; a host may supply its own. */
export interface MemoryProvider {
  tool: Tool;
  /** The memory text for the prompt; '' when there is nothing to show. */
  snapshot(): string;
  isEmpty(): boolean;
  limits: Record<MemoryTarget, number>;
}

export interface MemoryStore extends MemoryProvider {
  apply(args: MemoryArgs): ToolResult;
  /** The texts of the best entries of all memory files. */
  search(query: string, topN?: number): string[];
  dump(target?: MemoryTarget): ReturnType<typeof dumpOf>;
  /** Working memory: free files by name. A name that leads out of the memory directory is ignored. */
  writeWorking(name: string, content: string): void;
  readWorking(name: string): string;
}

/** Long-term memory in Markdown files. Limits and language are fixed here: a new configuration needs a new store. */
export function createMemory(paths: Paths, config: Config, logger?: MemoryLogger): MemoryStore {
  const { t } = createI18n(config);
  const folder = openMemoryFolder(paths.memory, createSecurity({ ...config, ostrelHome: paths.root }), t);
  const memory = { folder, settings: config.memory, t };
  const snapshot = createSnapshot(memory);
  const apply = (args: MemoryArgs) => applyMemoryAction(memory, args, logger);
  const working = (name: string) => relative(paths.memory, join(paths.working, name));

  return {
    snapshot,
    isEmpty: () => snapshot() === '',
    apply,
    search(query, topN = 5) {
      const hits = hitsByFile(folder, query, topN).sort(byScore).slice(0, topN);
      logger?.info(EVENTS.memory.retrieve, { query, hits: hits.length });
      return hits.map(({ entry }) => entry);
    },
    dump: (target) => dumpOf(memory, target),
    writeWorking(name, content) {
      if (folder.allows(working(name))) folder.write(working(name), content);
    },
    readWorking: (name) => folder.read(working(name)),
    tool: createMemoryTool(apply, t),
    limits: limitsOf(config.memory),
  };
}
