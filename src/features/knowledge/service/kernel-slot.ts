// Holds the service's kernel. A reload builds the next beside it, so that no call ever finds none.
import { join } from 'node:path';
import type { KnowledgeChange } from '../../../common/knowledge/base.ts';
import { createI18n } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { Logger, NullLogger, processWriterName } from '../../../platform/foundation/log/logger.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { createSecurity } from '../../../platform/security/policy.ts';
import { createCitations } from '../citations.ts';
import { createKnowledge, type KnowledgeKernel } from '../kernel.ts';
import { bestEffort } from '../kernel/best-effort.ts';
import type { HostLink } from './host-link.ts';
import type { BootSettings, ServiceLine } from './protocol.ts';

const SNAPSHOT_DELAY_MS = 400;
const NOT_BOOTED = 'knowledge service not booted';

interface Held {
  kernel: KnowledgeKernel;
  /** It is closed only when these have ended. */
  calls: Set<Promise<unknown>>;
}

/**
 * `requestBoot` stores the settings and queues a boot, `bootSwap` builds a kernel and puts it in
 * `serving`, and `use` runs work on whichever kernel serves at that moment.
 */
export function createKernelSlot(send: (line: ServiceLine) => void, host: HostLink) {
  let serving: Held | undefined;
  let starting: KnowledgeKernel | undefined;
  const citations = createCitations();
  let current: Partial<BootSettings> = {};
  let hasLifecycle = false;
  let logger: Logger = new NullLogger();
  // Raised by each boot request and by `close`. A boot that holds an older number must not put its
  // kernel in service.
  let generation = 0;
  let boots: Promise<unknown> = Promise.resolve();
  let snapshotTimer: NodeJS.Timeout | undefined;

  function settings(): BootSettings {
    const { paths, config } = current;
    if (!paths || !config) throw new Error(NOT_BOOTED);
    return { paths, config };
  }

  // An empty root adds nothing to the spread, so the configured `workspaceRoot` stays in force.
  function securityFor(workspaceRoot = '') {
    const { paths, config } = settings();
    const security = { ...config.security, ...(workspaceRoot && { workspaceRoot }) };
    return createSecurity({ ...config, security, i18n: createI18n(config), ostrelHome: paths.root });
  }

  // A kernel that is opening is heard as well, so its changes reach the host before the swap; one
  // that was replaced falls silent.
  const isHeard = (kernel: KnowledgeKernel) => kernel === serving?.kernel || kernel === starting;

  function pushSnapshot(kernel: KnowledgeKernel): void {
    // The host keeps the last snapshot until the next change brings another.
    if (isHeard(kernel)) void bestEffort(() => send({ t: 'snapshot', snapshot: kernel.promptSnapshot() }));
  }

  function relay(kernel: KnowledgeKernel, notice: KnowledgeChange): void {
    if (!isHeard(kernel)) return;
    send({ t: 'changed', payload: notice });
    if (notice.kind === 'index') return;
    // A change to a base sends the snapshot at once and makes a waiting one needless. Others
    // restart the delay: changes at 0, 100 and 200 ms give one snapshot, at 600 ms.
    clearTimeout(snapshotTimer);
    if (notice.kind === 'kb') pushSnapshot(kernel);
    else snapshotTimer = setTimeout(() => pushSnapshot(kernel), SNAPSHOT_DELAY_MS);
  }

  function build(): KnowledgeKernel {
    const { paths, config } = settings();
    const dir = paths.logs || join(paths.root, 'logs');
    // One logger for all boots: two on one file would break each other's chain.
    if (logger.dir !== dir) logger = new Logger({ dir, name: processWriterName('knowledge') });
    logger.setLevel(config.logging.level);
    const kernel = createKnowledge(paths, config, logger, {
      ...host.deps,
      citations,
      llm: createLLM(config, logger, { paths }),
      lifecycle: hasLifecycle ? host.lifecycle : null,
      // A getter, so that each read builds the policy from the settings of that moment and not
      // from those of the boot.
      get security() {
        return securityFor();
      },
    });
    kernel.onChanged((notice) => relay(kernel, notice));
    return kernel;
  }

  async function retire({ kernel, calls }: Held): Promise<void> {
    await Promise.allSettled(calls);
    // Nobody uses it any more, so a failure to close harms nobody.
    await bestEffort(kernel.close);
  }

  /** Gives the kernel that it replaced. */
  async function bootSwap(mine: number): Promise<Held | undefined> {
    if (mine !== generation) return undefined;
    const next: Held = { kernel: build(), calls: new Set() };
    starting = next.kernel;
    try {
      await next.kernel.ready;
      // Checked again, since a newer request or a close may have come while the kernel was
      // opening.
      if (mine !== generation) return undefined;
      // Taken before the swap: if it throws, the previous kernel goes on serving.
      const snapshot = next.kernel.promptSnapshot();
      const previous = serving;
      serving = next;
      logger.info(EVENTS.knowledge.serviceStart, { pid: process.pid });
      send({ t: 'ready', snapshot });
      return previous;
    } finally {
      starting = undefined;
      // A kernel that failed or was overtaken never served, so it has no calls to wait for and is
      // closed right away.
      if (serving !== next) await retire(next);
    }
  }

  return {
    settings,
    securityFor,
    logger: () => logger,

    /** Boots run one at a time, and one that a later request has overtaken is skipped. */
    async requestBoot(request: Partial<BootSettings> & { hasLifecycle?: boolean }): Promise<void> {
      // A request may bring only paths or only a config; the other is kept from before.
      // `hasLifecycle`, once true, stays true.
      current = { paths: request.paths ?? current.paths, config: request.config ?? current.config };
      hasLifecycle ||= request.hasLifecycle === true;
      const mine = ++generation;
      // If requests 2 and 3 arrive while boot 1 is opening, kernel 1 is discarded, boot 2 builds
      // nothing and boot 3 serves. The overtaken requesters get no error for having been skipped.
      const boot = boots.then(() => bootSwap(mine));
      // Its failure goes to the requester, and must not stop the queue.
      boots = boot.catch(() => {});
      const previous = await boot;
      // Waits outside the queue, so a long call on the old kernel does not hold up the next boot.
      if (previous) await retire(previous);
    },

    async use<T>(work: (kernel: KnowledgeKernel) => T | Promise<T>): Promise<T> {
      if (!serving) throw new Error(NOT_BOOTED);
      // Both are taken from the same holder, so a call that outlasts a swap stays on its kernel
      // and is counted there, and `retire` waits for it.
      const { kernel, calls } = serving;
      const call = Promise.resolve(work(kernel));
      calls.add(call);
      return call.finally(() => calls.delete(call));
    },

    async close(): Promise<void> {
      const last = serving;
      serving = undefined;
      // Makes a boot under way discard its kernel; waiting for `boots` below lets it finish
      // closing that kernel first.
      generation++;
      clearTimeout(snapshotTimer);
      await Promise.all([last?.kernel.close(), boots]);
    },
  };
}
