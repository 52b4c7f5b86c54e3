import { errorMessage } from '../../common/errors.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';

type Work = () => unknown;
type Cancel = () => void;

/**
 * Owns a server's timers, watchers and subscriptions. No timer keeps the process alive, none fires once the server is
 * closing, and a failure of its work is logged rather than thrown.
 */
export interface Lifetime {
  /** Set when `close` begins; the `os.stop` hooks still run. */
  readonly closeRequested: boolean;
  /** Set after those hooks. Nothing new starts from here on. */
  readonly closing: boolean;
  after(ms: number, work: Work): Cancel;
  every(ms: number, work: Work): Cancel;
  /** Gives a trigger; `work` runs once `ms` have passed since the last call of it. */
  debounce(ms: number, work: Work): () => void;
  /** Runs work that nobody waits for. */
  background(work: Work): void;
  /** `release` runs when `closing` is set, or at once when it is already. */
  onClose(release: () => void): void;
  requestClose(): void;
  end(): void;
}

export function createLifetime(logger: Logger): Lifetime {
  const releases = new Set<() => void>();
  let closeRequested = false;
  let closing = false;

  function background(work: Work): void {
    void (async () => work())().catch((error: unknown) => {
      logger.error(EVENTS.error.generic, { name: 'web', error: errorMessage(error) });
    });
  }

  function onClose(release: () => void): void {
    if (closing) release();
    else releases.add(release);
  }

  function own(timer: NodeJS.Timeout): Cancel {
    function cancel(): void {
      clearTimeout(timer);
      releases.delete(cancel);
    }
    timer.unref();
    onClose(cancel);
    return cancel;
  }

  function after(ms: number, work: Work): Cancel {
    const cancel = own(
      setTimeout(() => {
        cancel();
        background(work);
      }, ms),
    );
    return cancel;
  }

  return {
    get closeRequested() {
      return closeRequested;
    },
    get closing() {
      return closing;
    },
    after,
    every: (ms, work) => own(setInterval(() => background(work), ms)),
    debounce(ms, work) {
      let cancel: Cancel | undefined;
      return () => {
        cancel?.();
        cancel = after(ms, work);
      };
    },
    background,
    onClose,
    requestClose() {
      closeRequested = true;
    },
    end() {
      closeRequested = closing = true;
      for (const release of releases) background(release);
      releases.clear();
    },
  };
}
