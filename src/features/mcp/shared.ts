import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { pkgVersion } from '../../platform/foundation/version.ts';
import { createMcpManager, type McpManager } from './manager.ts';

/** A manager that somebody else owns, and may replace at any time. */
export interface McpSource {
  getManager(this: void): McpManager | null;
  /** Settles when the servers of the current manager have connected or failed. */
  ready(this: void): Promise<void>;
  /** Follows a configuration; the connections stay while nothing that concerns them has changed. */
  reload(this: void, config: Config): Promise<void>;
}

export interface SharedMcp extends McpSource {
  /** Ends the connections. A later `reload` makes new ones. */
  close(this: void): Promise<void>;
}

interface SharedMcpOptions {
  logger: Logger;
  ostrelHome: string;
  /** Called whenever a new manager's servers have connected or failed. */
  onReload?: () => void;
}

export function createSharedMcp({ logger, ostrelHome, onReload }: SharedMcpOptions): SharedMcp {
  let manager: McpManager | null = null;
  let readiness = Promise.resolve();
  let signature = '';

  async function start(fresh: McpManager): Promise<void> {
    try {
      await fresh.start();
      onReload?.();
    } catch (error) {
      logger.warn(EVENTS.tool.error, { name: 'mcp', error: errorMessage(error) });
    }
  }

  async function close(): Promise<void> {
    signature = '';
    await manager?.closeAll();
  }

  return {
    getManager: () => manager,
    async ready() {
      // A manager that is replaced while it connects settles early, and its successor is the one to wait for.
      for (let awaited; awaited !== readiness;) await (awaited = readiness);
    },
    reload(config) {
      const wanted = JSON.stringify([config.mcp, config.security, ostrelHome]);
      if (wanted === signature) return readiness;
      void close();
      signature = wanted;
      manager = createMcpManager({ config: { ...config, ostrelHome }, logger, version: pkgVersion() });
      return (readiness = start(manager));
    },
    close,
  };
}
