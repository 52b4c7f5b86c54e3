import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { asRecord, isRecord } from '../../../common/json.ts';
import { atomicConfigWrite } from '../../../platform/foundation/atomic-file.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { readJsonSafe } from '../../../platform/foundation/json-file.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { type ReleaseLock, tryProcessLock } from '../../../platform/foundation/process/lock.ts';
import type { ConnectionState } from '../contract.ts';
import type { HostServices } from './services.ts';

/** One share in this process's right to a plugin's connection. A running plugin holds one, and so does its wizard. */
export interface PluginConnectionLease {
  state: ConnectionState;
  release(): void;
  /** For a connection that could not be closed: nobody may open another until this process has ended. */
  poison(error: string): void;
}

/** Without a lease, `poisoned` is why; when that is absent too, another process holds it. */
export type Claim = { lease: PluginConnectionLease } | { lease?: undefined; poisoned?: string };

interface Held {
  unlock: ReleaseLock;
  count: number;
  poisoned?: string;
}

export type Leases = ReturnType<typeof createLeases>;

/** Keeps each plugin's connection in one process of the machine. */
export function createLeases({ paths, logger, t }: HostServices) {
  const dir = join(dirname(paths.config), 'im-connections');
  const held = new Map<string, Held>();

  function acquire(plugin: string): Held | undefined {
    ensureDir(dir);
    const unlock = tryProcessLock(join(dir, `${sha256Hex(plugin)}.lock`));
    if (!unlock) return undefined;
    const record = { unlock, count: 0 };
    held.set(plugin, record);
    logger?.info(EVENTS.plugin.acquired, { plugin });
    return record;
  }

  function connectionState(plugin: string, record: Held): ConnectionState {
    const file = join(dir, `${sha256Hex(plugin)}.json`);
    function assertHeld(): void {
      if (held.get(plugin) !== record) throw new Error(t('plugins.connectionInUse'));
    }
    return {
      get() {
        assertHeld();
        // Where earlier releases kept it.
        const legacy = !existsSync(file) && readJsonSafe(join(paths.plugins, plugin, 'state.json'));
        if (isRecord(legacy)) atomicConfigWrite(file, JSON.stringify(legacy));
        return asRecord(readJsonSafe(file));
      },
      set(state) {
        assertHeld();
        atomicConfigWrite(file, JSON.stringify(state));
      },
    };
  }

  function share(plugin: string, record: Held): PluginConnectionLease {
    let released = false;
    record.count++;
    return {
      state: connectionState(plugin, record),
      poison: (error) => void (record.poisoned = error),
      release() {
        if (released) return;
        released = true;
        if (--record.count > 0) return;
        record.unlock();
        held.delete(plugin);
      },
    };
  }

  return {
    claim(plugin: string): Claim {
      const record = held.get(plugin) ?? acquire(plugin);
      return record && record.poisoned === undefined
        ? { lease: share(plugin, record) }
        : { poisoned: record?.poisoned };
    },
  };
}
