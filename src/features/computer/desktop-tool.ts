/*
 * Carries one call from the model to a desktop action. The action name is normalised, graded for
 * danger, then passed with the sessions, platform and abort signal to a dispatcher that is
 * imported only when a call runs. What must outlast a call lives in the closure or in the sessions
 * object, so successive calls work on the same target and driver.
 */
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { asList, asText, type JsonObject } from '../../common/json.ts';
import { createI18n, type I18n } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { desktopParameters } from './desktop-parameters.ts';
import type { DesktopPlatform } from './driver/adapter.ts';
import { hostPlatform, prewarmDriver, sharedDesktopSessions } from './platform.ts';
import type { DesktopSessions, GetDesktopConfig } from './sessions.ts';

/**
 * Whatever is not listed here, a misspelt action included, asks for confirmation.
 */
const SAFE_ACTIONS = new Set(['status', 'snapshot', 'find', 'apps', 'screenshot', 'read']);

// No automatic mode stands in for the person whose desktop is about to be operated.
defineTraits('desktop', { approval: 'person', described: ['action'] });

export interface DesktopToolOptions {
  getI18n?: () => I18n;
  sessions?: DesktopSessions;
  getConfig?: GetDesktopConfig;
  platformImpl?: DesktopPlatform;
}

/**
 * Grading and running both read the action through this, so they cannot disagree: 'Click' becomes
 * 'click', and empty text becomes 'status'.
 */
const actionOf = ({ action }: JsonObject) => asText(action).toLowerCase() || 'status';

/** Operates the user's native applications through the system's accessibility interface. */
export function createDesktopTool({
  getI18n = () => createI18n('en'),
  sessions = sharedDesktopSessions,
  getConfig = () => ({}),
  platformImpl = hostPlatform,
}: DesktopToolOptions = {}): Tool {
  const { t } = getI18n();
  // One object for the life of the tool: what an action writes into it, the next call finds.
  const front = { app: '', at: 0 };
  prewarmDriver(platformImpl);

  return defineTool({
    name: 'desktop',
    description: t('desktopTool.toolDescription'),
    parameters: desktopParameters(t),
    exclusive: true,
    danger: (args) => (SAFE_ACTIONS.has(actionOf(args)) ? 'safe' : 'confirm'),
    describe({ action, app, steps }, t) {
      const subject = action === 'run' ? `(${asList(steps).length} steps)` : app || sessions.getTarget();
      return t('tools.describeDesktop', { detail: [action, subject].filter(Boolean).join(' ') || 'desktop' });
    },
    async handler(args, ctx) {
      const { runAction } = await import('./actions/dispatch.ts');
      return runAction(actionOf(args), args, {
        sessions,
        platform: platformImpl,
        config: getConfig(),
        t: getI18n().t,
        ctx,
        front,
        resolveRef: sessions.pinRefs(),
        // Later keys win in the spread, so a signal in the options replaces the one of the call.
        rpc: (method, params, options) => sessions.rpc(method, params, { signal: ctx.signal, ...options }),
      });
    },
  });
}
