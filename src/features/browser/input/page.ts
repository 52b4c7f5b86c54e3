import { type Command, ignore, type Params, type Result } from '../cdp/protocol.ts';
import type { TabOptions } from '../session/commands.ts';
import type { Tab } from '../session/state.ts';
import type { BrowserSessions } from '../sessions.ts';

const TIDY_TIMEOUT_MS = 5000;

/** One tab or frame as one call sees it: whatever is sent goes there, and ends with the call's signal. */
export interface Page {
  readonly signal: AbortSignal | undefined;
  tab(): Promise<Tab>;
  send<C extends Command>(method: C, params?: Params<C>, timeoutMs?: number): Promise<Result<C>>;
  evaluate(expression: string, timeoutMs?: number): Promise<unknown>;
  /** Undoes something in the page, also after an abort. Its failure is of no account. */
  tidy<C extends Command>(method: C, params?: Params<C>): Promise<void>;
}

export function pageOf(sessions: BrowserSessions, place: Omit<TabOptions, 'timeoutMs'>): Page {
  const { targetId, signal, guard } = place;
  return {
    signal,
    tab: () => sessions.getTab(targetId, { signal, guard }),
    send: (method, params, timeoutMs) => sessions.sendToTab(method, params, { ...place, timeoutMs }),
    evaluate: (expression, timeoutMs) => sessions.evaluate(expression, { ...place, timeoutMs }),
    async tidy(method, params) {
      // A browser that has gone needs no tidying, and sending would start another.
      if (!sessions.getBrowser()) return;
      await sessions.sendToTab(method, params, { targetId, timeoutMs: TIDY_TIMEOUT_MS }).catch(ignore);
    },
  };
}
