// Turns and tool calls on behalf of a window.

import { asRecord } from '../../../src/common/json.ts';
import { setAppError } from '../../core/apps/app-error.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { appIdentity } from '../../services/agent/app-identity.ts';
import { type Ask, askAgent } from '../../services/agent/ask.ts';
import { type InvokeEnvelope, type InvokeOptions, invokeTool } from '../../services/agent/invoke.ts';
import { guardAskArgs, guardInvokeArgs } from './guards.ts';

const RANGE_ARGUMENTS = ['line', 'start_line', 'end_line', 'offset', 'limit'];
const TRUNCATION_MARKER = /超长截断|truncated|\[\s*(?:显示第|showing lines)\s*\d/i;

interface AppInvokeOptions extends InvokeOptions {
  /** False is for failures that the app handles itself: they do not mark the window. */
  reportError?: boolean;
}

/** `Data` is what the tool is known to return. */
export type Invoke = <Data = unknown>(
  name: string,
  args?: Record<string, unknown> | null,
  options?: AppInvokeOptions | null,
) => Promise<InvokeEnvelope<Data>>;

/** Asks in the app's name, without the guard and without marking the window. */
export function directAsk(win: WindowRecord): Ask {
  return (prompt, options) => askAgent(prompt, { ...options, app: options?.app ?? appIdentity(win) });
}

function directInvoke(win: WindowRecord): Invoke {
  return (name, args, options) =>
    invokeTool(name, args ?? {}, { ...options, app: options?.app ?? (win.title || win.appId) });
}

/** `os.ask`. */
export function guardedAsk(win: WindowRecord): Ask {
  return async (prompt, options) => {
    try {
      guardAskArgs(prompt, options);
      return await directAsk(win)(prompt, options);
    } catch (error) {
      if (options?.reportError !== false) setAppError(win, error);
      throw error;
    }
  };
}

/** `os.invoke`. */
export function guardedInvoke(win: WindowRecord): Invoke {
  return async <Data>(...[name, args, options]: Parameters<Invoke>) => {
    try {
      guardInvokeArgs(name, args);
      const result = await directInvoke(win)<Data>(name, args, options);
      if (name === 'read_file' && RANGE_ARGUMENTS.every((key) => args?.[key] == null) && isCutShort(result)) {
        setAppError(win, new Error(t('appReadFileTruncated', { path: args?.path || '?' })));
      }
      return result;
    } catch (error) {
      if (options?.reportError !== false) setAppError(win, error);
      throw error;
    }
  };
}

function isCutShort({ data, text }: InvokeEnvelope): boolean {
  return data ? asRecord(data).truncated === true : TRUNCATION_MARKER.test(text);
}

/** Goes through the app's `os.ask` as it stands at each call, so that a self-test's substitute applies. */
export function currentAsk(win: WindowRecord): Ask {
  return (prompt, options) => (osOf(win)?.ask ?? directAsk(win))(prompt, options);
}

/** The same for `os.invoke`. */
export function currentInvoke(win: WindowRecord): Invoke {
  return (name, args, options) => (osOf(win)?.invoke ?? directInvoke(win))(name, args, options);
}

const osOf = (win: WindowRecord) => win.runawayOs ?? win.appOs;
