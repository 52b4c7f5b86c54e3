import { watch } from 'node:fs';
import { join } from 'node:path';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { watchTree } from '../../../platform/foundation/watch-tree.ts';
import type { Core } from '../core.ts';
import type { Lifetime } from '../lifetime.ts';

const FOLDER_DELAY_MS = 300;
const KNOWLEDGE_DELAY_MS = 500;
/** For this long after the knowledge service has announced a change, the file events of that base are its echo. */
const ECHO_MS = 1500;

const DERIVED_FOLDERS = ['index', '.trash', 'blobs', 'tmp'];

/** Tells the clients of data that changes behind their backs. */
export interface ChangeWatchers {
  start(): void;
  /** The knowledge service has told the clients of a change in this base itself. */
  noteKnowledgeReport(kb: string): void;
}

export function createChangeWatchers({ paths, bus, lifetime }: Core): ChangeWatchers {
  const reportedAt = new Map<string, number>();

  function watchFolder(dir: string, event: EventFrame): void {
    const changed = lifetime.debounce(FOLDER_DELAY_MS, () => bus.broadcastAll(event));
    // A watcher that fails has closed itself, and the apps can still be refreshed by hand.
    keepWatching(lifetime, dir, () => watch(dir, { persistent: false }, changed).on('error', () => {}));
  }

  function watchKnowledge(): void {
    /** What has changed since the last announcement: a base, or under the empty id the list of bases. */
    const pending = new Set<string>();
    const announce = lifetime.debounce(KNOWLEDGE_DELAY_MS, () => {
      for (const kb of pending) bus.broadcastAll({ e: 'knowledge_changed', kind: kb ? 'entry' : 'kb', kb });
      pending.clear();
    });

    function changed(_kind: string, path: string): void {
      if (knowledgeWatchIgnored(path)) return;
      const ofRegistry = path.startsWith('registry.sqlite');
      const kb = ofRegistry ? '' : (path.split(/[\\/]/).find((name) => name !== '' && !name.startsWith('.')) ?? '');
      if (!ofRegistry && Date.now() - (reportedAt.get(kb) ?? 0) < ECHO_MS) return;
      pending.add(kb);
      announce();
    }
    keepWatching(lifetime, paths.knowledge, () =>
      watchTree(paths.knowledge, changed, { ignore: knowledgeWatchIgnored }),
    );
  }

  return {
    start() {
      watchFolder(paths.memory, { e: 'memory_changed' });
      watchKnowledge();
      watchFolder(join(paths.web, 'appdata', 'os'), { e: 'desktop_changed' });
    },
    noteKnowledgeReport: (kb) => void reportedAt.set(kb, Date.now()),
  };
}

/** Creates the folder and watches it until the server closes. */
export function keepWatching(lifetime: Lifetime, dir: string, start: () => { close(): void }): void {
  try {
    ensureDir(dir);
    const watcher = start();
    lifetime.onClose(() => watcher.close());
  } catch {
    // Watching is a convenience: without it, changes show at the next refresh.
  }
}

function knowledgeWatchIgnored(path: string): boolean {
  return /(?:\.log|-shm)$/.test(path) || path.split(/[\\/]/).some((name) => DERIVED_FOLDERS.includes(name));
}
