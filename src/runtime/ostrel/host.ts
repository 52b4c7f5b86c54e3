/*
 * Restarts the host and manages the setup of plugins through optional hooks. Each command parses
 * its argument, checks that the host supplies the hook it needs, and turns the hook's answer into
 * translated text. A missing hook is reported as an ordinary answer and not as a failure, since
 * the command itself was valid.
 */
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import type { PluginSetupAction, PluginSetupView, PluginSummary } from '../../common/plugin.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import {
  describeProxyEnv,
  describeRuntimeWarning,
  previewRuntimeEnv,
} from '../../platform/foundation/process/runtime-env.ts';
import type { RestartAnswer, RestartStatus } from '../../platform/foundation/restart/restarter.ts';
import type { Command } from './runtime.ts';

// The commands that need a host with a web server.

export const restart: Command = ({ harness, hooks }, argument) => {
  const { t } = harness.i18n;
  const mode = argument.toLowerCase();
  // Answered before any restart is requested, so asking for the status has no such effect.
  if (mode === 'status')
    return ok(hooks.restartStatus ? describeStatus(hooks.restartStatus(), t) : t('ostrel.restartUnsupported'));
  // Only the empty argument and `force` get past this point, so a mistyped word cannot trigger a
  // restart.
  if (mode && mode !== 'force') return fail(t('ostrel.restartUsage'));
  if (!hooks.requestRestart) return ok(t('ostrel.restartUnsupported'));
  return describeAnswer(hooks.requestRestart({ force: mode === 'force', reason: 'agent' }), harness.config, t);
};

/**
 * A running restart takes precedence over a waiting one. The waiting time comes in milliseconds:
 * 12,400 is shown as 12 seconds.
 */
function describeStatus({ executing, pending, queuedMs, idle }: RestartStatus, t: Translate): string {
  if (executing) return t('ostrel.restartStatusExecuting');
  if (pending) return t('ostrel.restartStatusQueued', { seconds: Math.round(queuedMs / 1000) });
  return t('ostrel.restartStatusIdle', { idle: t(idle ? 'ostrel.restartIdleYes' : 'ostrel.restartIdleNo') });
}

/**
 * The first three cases return early, because no new restart is on its way and a preview of its
 * environment would mislead. What follows is for a restart that was queued or accepted.
 */
function describeAnswer(answer: RestartAnswer, config: Config, t: Translate): ToolResult {
  if (answer.status === 'pending') return ok(t('ostrel.restartAlreadyPending'));
  if (answer.status === 'locked') return fail(t('ostrel.restartLocked'));
  if (answer.status === 'error') return fail(t('ostrel.restartFailed', { message: answer.error || answer.status }));

  // A process takes up `runtime.env` only when it starts, so this is what the restart will change.
  const { env, warnings } = previewRuntimeEnv(config);
  const proxy = describeProxyEnv(env);
  // The outcome comes first, then the proxy if there is one, then one line for each warning.
  const lines = [
    t(answer.status === 'queued' ? 'ostrel.restartQueuedResult' : 'ostrel.restartAcceptedResult'),
    ...(proxy ? [t('ostrel.restartProxyInfo', { proxy })] : []),
    ...warnings.map((warning) => describeRuntimeWarning(warning, t)),
  ];
  return ok(lines.join('\n'));
}

/**
 * Translates the typed verb into the action of the hook: `setup` is called `start` there.
 */
const SETUP_ACTIONS: Record<string, PluginSetupAction> = { setup: 'start', status: 'status', cancel: 'cancel' };

export const plugin: Command = async ({ harness, hooks }, argument) => {
  const { t } = harness.i18n;
  // The group is optional, so a bare `plugin` matches as well and lists.
  if (/^(?:list|ls)?$/i.test(argument)) {
    return ok(hooks.pluginList ? describePlugins(await hooks.pluginList(), t) : t('ostrel.pluginUnsupported'));
  }

  // Both the verb and a name without spaces are required. `setup` alone does not match, leaves
  // `verb` empty, finds no action and gets the usage.
  const [, verb = '', name] = /^(setup|status|cancel) (\S+)$/i.exec(argument) ?? [];
  const action = SETUP_ACTIONS[verb.toLowerCase()];
  if (!action || !name) return fail(t('ostrel.pluginUsage'));
  if (!hooks.pluginSetup) return ok(t('ostrel.pluginUnsupported'));
  try {
    const view = await hooks.pluginSetup(name, action);
    if (view) return ok(describeSetup(name, view, t));
    // No view means that there is no setup to describe. After `cancel` this says that there was
    // nothing to cancel.
    return ok(t(action === 'cancel' ? 'ostrel.pluginSetupNone' : 'ostrel.pluginSetupIdle', { name }));
  } catch (error) {
    return fail(t('ostrel.pluginSetupFailed', { name, message: errorMessage(error) }));
  }
};

function describePlugins(plugins: readonly PluginSummary[], t: Translate): string {
  if (plugins.length === 0) return t('ostrel.pluginListEmpty');
  const items = plugins.map(({ name, title, running, enabled, configured, setupKind }) => {
    // `running` hides whether the plugin is enabled, so exactly one of the three states is shown.
    // A running, configured plugin with QR setup gets three flags, joined by slashes.
    const flags = [
      running ? t('ostrel.pluginFlagRunning') : t(enabled ? 'ostrel.pluginFlagEnabled' : 'ostrel.pluginFlagOff'),
      t(configured ? 'ostrel.pluginFlagConfigured' : 'ostrel.pluginFlagUnconfigured'),
      ...(setupKind === 'qr' ? [t('ostrel.pluginFlagQr')] : []),
    ];
    return t('ostrel.pluginListItem', { name, title: title || name, flags: flags.join(' / ') });
  });
  return t('ostrel.pluginList', { count: plugins.length, items: items.join('\n') });
}

function describeSetup(name: string, { phase, url, expiresAt, error }: PluginSetupView, t: Translate): string {
  // There is no default case: a phase added to `PluginSetupView` needs its own case here, or the
  // function would return undefined.
  switch (phase) {
    case 'waiting':
      // The time left is rounded to minutes but never below 1: 100 seconds give 2, while 20
      // seconds, or a code already expired, give 1.
      return t('ostrel.pluginSetupQr', {
        name,
        url,
        minutes: Math.max(1, Math.round((expiresAt - Date.now()) / 60_000)),
      });
    case 'done':
      return t('ostrel.pluginSetupDone', { name });
    case 'error':
      return t('ostrel.pluginSetupError', { name, message: error || 'unknown' });
    case 'cancelled':
      return t('ostrel.pluginSetupCancelled', { name });
    case 'starting':
      return t('ostrel.pluginSetupStarting', { name });
  }
}
