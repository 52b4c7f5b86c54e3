import { codedError } from '../../../common/errors.ts';
import { asText } from '../../../common/json.ts';
import type { MarketProgress } from '../../../common/market.ts';
import type { Connection, RequestId } from '../bus/bus.ts';
import type { Core } from '../core.ts';

const PROGRESS_INTERVAL_MS = 500;

interface Request {
  operationId?: unknown;
  reqId?: RequestId;
}

interface Controls {
  signal: AbortSignal;
  onProgress: (progress: MarketProgress) => void;
}

/** The running ops of one kind. They belong to the server, and outlive the connection that began them. */
export interface MarketOperations {
  /** Fails with the `busy` text while another op has the same operation id. */
  run<T>(conn: Connection, request: Request, work: (controls: Controls) => Promise<T>): Promise<T>;
  cancel(request: Request): { ok: boolean; operationId: string };
}

interface Kind {
  busy: (operationId: string) => string;
  cancelled: () => string;
  cancelCode: string;
}

export function createMarketOperations({ bus, lifetime }: Core, kind: Kind): MarketOperations {
  const running = new Map<string, AbortController>();
  // Without the cancel code, so that an upload can be resumed after a restart.
  lifetime.onClose(() => {
    for (const controller of running.values()) controller.abort();
  });

  /** The first record of each phase always passes. */
  function throttledProgress(conn: Connection, operationId: string, reqId?: RequestId): Controls['onProgress'] {
    let last = { phase: '', at: 0 };
    return (progress) => {
      const at = performance.now();
      if (progress.phase === last.phase && at - last.at < PROGRESS_INTERVAL_MS) return;
      last = { phase: progress.phase, at };
      bus.reply(conn, { reqId }, { e: 'market_progress', operationId, ...progress });
    };
  }

  return {
    async run(conn, request, work) {
      const operationId = asText(request.operationId) || asText(request.reqId);
      if (running.has(operationId)) throw new Error(kind.busy(operationId));
      const controller = new AbortController();
      running.set(operationId, controller);
      try {
        return await work({
          signal: controller.signal,
          onProgress: throttledProgress(conn, operationId, request.reqId),
        });
      } finally {
        running.delete(operationId);
      }
    },
    cancel(request) {
      const operationId = asText(request.operationId);
      const controller = running.get(operationId);
      controller?.abort(codedError(kind.cancelCode, kind.cancelled()));
      return { ok: controller !== undefined, operationId };
    },
  };
}
