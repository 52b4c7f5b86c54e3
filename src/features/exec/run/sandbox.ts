/*
 * Decides whether a command needs a sandbox, prepares the launch, and judges afterwards whether
 * the sandbox stopped it. The verdicts feed a streak of blocked runs, which the preparation of the
 * next command consults first. Refusals and blocked runs are logged as denials, except where a
 * plain `unavailable` is returned.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { logToolDenied } from '../../../platform/foundation/log/tool-log.ts';
import { linuxRequiresBwrap } from '../../../platform/foundation/sandbox-mode.ts';
import {
  looksSandboxBlocked,
  wrapSandboxedCommand,
  type SandboxLaunch,
} from '../../../platform/security/command-sandbox.ts';
import { mxcErrorKey } from '../../../platform/security/sandbox/windows/errors.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import { noteSandboxDeny, SANDBOX_DENY_LIMIT, sandboxDenyStreakOf } from './deny-streak.ts';

export interface Command {
  command: string;
  cwd: string;
  env: Record<string, string>;
}

/** Where a sandbox is mandatory, a missing one refuses the run rather than letting it start bare. */
export function mustSandbox(security: SecurityPolicy): boolean {
  if (security.shouldSandboxCommand()) return true;
  // Reached when the policy itself asks for no sandbox: full access then runs bare, while any
  // other access still needs one on macOS, on Windows and where Linux requires bwrap.
  return security.access !== 'full' && (['darwin', 'win32'].includes(process.platform) || linuxRequiresBwrap());
}

/**
 * Runs with the same key share one streak; an empty `sandboxKey` falls back to the session.
 */
const streakKey = ({ sandboxKey, sessionId }: ToolContext) => sandboxKey || sessionId;

function logDenial(ctx: ToolContext, command: string, denial: { reason: string; rule: string; durationMs?: number }) {
  const call = { id: ctx.toolCallId ?? '', name: 'exec', arguments: { command } };
  logToolDenied(ctx, call, { ...denial, summary: command, danger: 'confirm' });
}

/** The sandboxed form of a command, which the caller must dispose of, or the reason why it may not run. */
export function prepareSandbox({ command, cwd, env }: Command, ctx: ToolContext): SandboxLaunch | { refusal: string } {
  const { security, t } = ctx;
  // A refused run is never recorded, so it does not renew the streak's time: the cool-down counts
  // from the last run that was really blocked, however often the agent retries meanwhile.
  if (sandboxDenyStreakOf(streakKey(ctx)) >= SANDBOX_DENY_LIMIT) {
    logDenial(ctx, command, { reason: 'sandbox:tripped', rule: 'sandboxTripped' });
    return { refusal: t('builtin.sandboxTripped', { count: SANDBOX_DENY_LIMIT }) };
  }

  const unavailable = { refusal: t('builtin.sandboxUnavailable') };
  try {
    const { write: writeRoots, denyRead: denyReads, denyWrite: denyWrites } = security.sandboxRoots();
    const workspace = security.workspaceRoot;
    return (
      wrapSandboxedCommand({ command, workspace, cwd, extraEnv: env, writeRoots, denyReads, denyWrites }) ?? unavailable
    );
  } catch (error) {
    if (process.platform !== 'win32') return unavailable;
    const code = mxcErrorKey(error);
    logDenial(ctx, command, { reason: `sandbox:${code}`, rule: 'sandboxUnavailable' });
    return { refusal: t('builtin.windowsMxcUnavailable', { reason: t(`builtin.windowsMxcReasons.${code}`) }) };
  }
}

/** Whether a finished run's output shows that the sandbox stopped it. Either way the streak takes note. */
export function noteSandboxOutcome(command: string, output: string, durationMs: number, ctx: ToolContext): boolean {
  const blocked = looksSandboxBlocked(output);
  // Must be called for unblocked runs too, because they clear the streak: blocked, blocked,
  // passed, blocked counts 1, 2, 0, 1.
  noteSandboxDeny(streakKey(ctx), blocked);
  if (blocked) logDenial(ctx, command, { reason: 'sandbox:blocked', rule: 'sandboxBlocked', durationMs });
  return blocked;
}
