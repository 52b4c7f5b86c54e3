import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import type { Store } from '../contracts.ts';
import { PLUGINS_DIR } from '../providers/plugins.ts';
import { type KbRegistry, openKbRegistry } from '../store/registry.ts';
import { createSqliteStore } from '../store/sqlite-store.ts';
import { loadKbMeta } from './meta.ts';
import type { KernelSetup } from './setup.ts';

/** Within this time a kernel sees what another has written. */
const KB_META_TTL_MS = 5000;

export type Directory = ReturnType<typeof createDirectory>;

/** Which bases there are, and their settings. Each base's own file is the truth; the registry is only their list. */
export function createDirectory({ root, enabled, t }: KernelSetup) {
  const cache = new Map<string, { meta: KbMeta; readAt: number }>();
  let opened: KbRegistry | undefined;
  let closed = false;

  const kbDir = (id: string) => join(root, id);

  function registry(): KbRegistry {
    if (closed) throw new Error(t('knowledge.closed'));
    return (opened ??= openKbRegistry(root));
  }

  function readKbMeta(id: string, { fresh = false } = {}): KbMeta | null {
    const cached = cache.get(id);
    if (!fresh && cached && Date.now() - cached.readAt < KB_META_TTL_MS) return cached.meta;
    const meta = enabled ? loadKbMeta(root, id) : null;
    if (meta) cache.set(id, { meta, readAt: Date.now() });
    else cache.delete(id);
    return meta;
  }

  /** `store` is the base's open store, if it has one. Gives the record as it was written. */
  function writeKbMeta({ idMismatch, ...meta }: KbMeta, store?: Store | null): KbMeta {
    if (store?.setConfig) {
      store.setConfig(meta);
    } else {
      const own = createSqliteStore({ dir: kbDir(meta.id), t });
      try {
        own.setConfig(meta);
      } finally {
        own.close();
      }
    }
    registry().put(meta);
    cache.set(meta.id, { meta, readAt: Date.now() });
    return meta;
  }

  /** Registers the bases that were copied in by hand, and drops those whose folder is gone. */
  function reconcileRegistry(): void {
    const unseen = new Map(
      registry()
        .all()
        .map((row) => [row.id, row]),
    );
    for (const name of existsSync(root) ? readdirSync(root) : []) {
      const meta = !name.startsWith('.') && name !== PLUGINS_DIR && readKbMeta(name, { fresh: true });
      if (!meta) continue;
      const row = unseen.get(name);
      unseen.delete(name);
      if (!row || row.trashed_at || row.title !== meta.title) registry().put(meta);
    }
    for (const { id, trashed_at: trashedAt } of unseen.values()) if (!trashedAt) registry().trash(id);
  }

  return {
    kbDir,
    registry,
    readKbMeta,
    writeKbMeta,
    reconcileRegistry,

    /** Oldest first. */
    ids: () => (enabled && !closed ? registry().ids() : []),

    unregister(id: string): void {
      cache.delete(id);
      registry().trash(id);
    },

    close(): void {
      closed = true;
      opened?.close();
      opened = undefined;
    },
  };
}
