/*
 * Supplies the action that runs a hook's shell command in the sandbox and reduces the outcome to
 * `ok` and a short summary. Policy and folder are settled first, then the command runs until it
 * ends, times out or is aborted by the shutdown.
 */
import { asText } from '../../../common/json.ts';
import type { HookActions } from '../../../features/automation/hook-engine.ts';
import { type HookExecResult, runHookExec } from '../../../features/automation/hook-exec.ts';
import { hookExecNetwork } from '../../../features/automation/hook-inputs.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { createInstructionConsent } from '../../../platform/security/instruction-consent.ts';
import type { Core } from '../core.ts';

/** Runs a hook's command in the default workspace, under the security policy of that moment. */
export function createExecAction({ paths, settings, lifetime }: Core): NonNullable<HookActions['exec']> {
  // One signal for all commands of this server, so closing aborts them together.
  const shutdown = new AbortController();
  lifetime.onClose(() => shutdown.abort());

  return async (hook, payload, spec) => {
    if (lifetime.closing) return { ok: false, summary: 'server closing' };
    const security = settings.createSecurity();
    const { workspaceRoot: workspace, explainCommand } = security;
    const place = spec.cwd ? security.checkPath(spec.cwd, { mustExist: true, dir: true }) : undefined;
    if (place && !place.ok) return { ok: false, summary: place.reason };

    const { write: writeRoots, denyRead: denyReads, denyWrite: denyWrites } = security.sandboxRoots();
    const audit = { getPaths: () => paths, sessionId: asText(payload.sid), security };
    // Reports the start of a command over the writable folders; the returned function runs however
    // the command ends, even if it throws.
    const ended = createInstructionConsent(paths.root).commandStarts([workspace, ...writeRoots]);
    const result = await runHookExec({
      ...spec,
      cwd: place?.abs ?? workspace,
      network: hookExecNetwork(hook.action),
      // A command that was started for the shutdown may outlast it.
      signal: hook.event === 'os.stop' ? undefined : shutdown.signal,
      sandbox: { workspace, writeRoots, denyReads, denyWrites, explainCommand, audit },
    }).finally(ended);
    return { ok: result.ok, summary: summaryOf(result, spec.timeoutMs, settings.t) };
  };
}

function summaryOf(
  { ok, code, output, timedOut, denied, rule = '', unavailable }: HookExecResult,
  timeoutMs: number,
  t: Translate,
): string {
  // A command that was refused or had no sandbox has no output worth showing, so these cases come
  // first.
  if (denied) return t('hooks.err.commandDenied', { rule });
  if (unavailable) return t('hooks.err.sandboxUnavailable');
  if (timedOut) return t('hooks.execTimeout', { seconds: Math.round(timeoutMs / 1000) });
  // Silent success gives an empty summary, a silent exit with code 3 gives 'exit 3'.
  return output.trim() || (ok ? '' : `exit ${code}`);
}
