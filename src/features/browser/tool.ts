/*
 * Offers the browser to the model as one tool whose "action" argument picks the operation. Before
 * a call, its arguments are graded as "safe" or "confirm"; the handler then hands them to the
 * dispatcher along with the sessions, the navigation guard and the call's context. The guard is
 * made once for each tool and the sessions are shared by default, so both carry over from call to
 * call.
 */
import type { DangerLevel } from '../../agent/tools/audit.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import { asList, asText, type JsonObject } from '../../common/json.ts';
import { createI18n, type I18n } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { createNavigationGuard, webAddress } from './actions/guard.ts';
import { browserParameters } from './parameters.ts';
import type { BrowserSettings } from './session/state.ts';
import { type BrowserSessions, sharedBrowserSessions } from './sessions.ts';

/**
 * Actions that need no confirmation whatever their other arguments are. An action missing both
 * here and in the special cases below asks first.
 */
const SAFE_ACTIONS = new Set(['status', 'snapshot', 'screenshot', 'extract', 'close', 'find', 'network']);

defineTraits('browser', {
  describe({ action, url, selector, ref }, t) {
    const verb = asText(action) || 'browser';
    return t('tools.describeBrowser', { detail: `${verb} ${asText(url || selector || ref) || verb}`.trim() });
  },
});

interface BrowserToolOptions {
  getI18n?: () => I18n;
  sessions?: BrowserSessions;
  getConfig?: () => BrowserSettings;
}

/** Lets the model drive a browser. The browser is the session set's, and outlives the tool. */
export function createBrowserTool(options: BrowserToolOptions = {}): Tool {
  const { getI18n = () => createI18n('en'), sessions = sharedBrowserSessions, getConfig = () => ({}) } = options;
  // The description and parameters keep the language of this moment, while later calls fetch the
  // translations again.
  const { t } = getI18n();
  const guard = createNavigationGuard();

  return {
    name: 'browser',
    description: t('browserTool.toolDescription'),
    parameters: browserParameters(t),
    exclusive: true,
    danger,
    describe({ action, url }) {
      const name = lower(action) || 'browser';
      const detail = name === 'open' || name === 'run' ? asText(url) || 'run' : name;
      return getI18n().t('tools.describeBrowser', { detail });
    },
    async handler(args, ctx) {
      // The guard outlives a single call, so it is given this call's context before the dispatcher
      // can use it.
      guard.judgeUnder(ctx);
      // Loaded at the first call, so that creating the tool does not pull in the code of the
      // actions.
      const { runBrowserCall } = await import('./actions/dispatch.ts');
      return runBrowserCall(args, { sessions, guard, ctx, t: getI18n().t, getSettings: getConfig });
    },
  };
}

function danger(args: JsonObject): DangerLevel {
  // A call without an action is graded as "status".
  return isSafe(lower(args.action) || 'status', args) ? 'safe' : 'confirm';
}

function isSafe(action: string, { op, tabs_op, full, url, steps }: JsonObject): boolean {
  // These are refused without their arguments, so there is nothing to ask about.
  if (action === 'open') return !webAddress(asText(url).trim());
  // With an address or at least one step, "run" ends up as "confirm": it is not in the set at the
  // end.
  if (action === 'run' && !url) return asList(steps).length === 0;
  // `op` wins over `tabs_op` when both are given. With neither, the tabs are only listed.
  if (action === 'tabs') return ['', 'list'].includes(lower(op) || lower(tabs_op));
  // Whole records hold the values, with which anybody can go on as the user.
  if (action === 'cookies') return ['', 'get'].includes(lower(op)) && full !== true;
  // Unlike the two cases above, a missing operation is not accepted here.
  if (action === 'download') return ['list', 'wait'].includes(lower(op));
  return SAFE_ACTIONS.has(action);
}

function lower(value: unknown): string {
  return asText(value).toLowerCase();
}
