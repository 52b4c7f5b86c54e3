import { recordSecurityEvent, type SecurityContext } from '../foundation/log/security-log.ts';
import { bubblewrapBin, linuxRequiresBwrap } from '../foundation/sandbox-mode.ts';
import type { SandboxLaunch } from './sandbox/launch.ts';
import { seatbeltAvailable } from './sandbox/seatbelt.ts';
import { windowsMxcAvailable } from './sandbox/windows/probe.ts';
import { wrapWindowsMxcCommand } from './sandbox/windows/wrap.ts';
import { type SandboxRequest, wrapInBubblewrap, wrapInSeatbelt } from './sandbox/wrap.ts';
import type { SandboxKind } from './security-policy.ts';

export type { SandboxLaunch, SandboxRequest };

const BLOCKED_OUTPUT = /sandbox-exec:|bwrap:|Operation not permitted|Read-only file system/i;

export function bubblewrapAvailable(platform = process.platform, env = process.env): boolean {
  return linuxRequiresBwrap(platform, env) && bubblewrapBin(platform, env) !== '';
}

/** "container" is Linux relying on the container that the whole program runs in: commands are not wrapped. */
export function activeSandboxKind(platform = process.platform, env = process.env): SandboxKind {
  if (seatbeltAvailable(platform)) return 'seatbelt';
  if (bubblewrapAvailable(platform, env)) return 'bubblewrap';
  if (windowsMxcAvailable(platform, env)) return 'mxc';
  return platform === 'linux' && !linuxRequiresBwrap(platform, env) ? 'container' : 'none';
}

export function commandSandboxAvailable(platform = process.platform, env = process.env): boolean {
  const kind = activeSandboxKind(platform, env);
  return kind !== 'container' && kind !== 'none';
}

/** Wraps a command in the platform's sandbox. Null when none can take it; on Windows, an error with a `code`. */
export function wrapSandboxedCommand(request: SandboxRequest): SandboxLaunch | null {
  const { platform = process.platform, env = process.env } = request;
  if (platform === 'win32') return wrapWindowsMxcCommand(request);
  if (seatbeltAvailable(platform)) return wrapInSeatbelt(request);
  if (platform !== 'linux') return null;
  const bwrap = request.bwrap || (linuxRequiresBwrap(platform, env) ? bubblewrapBin(platform, env) : '');
  return bwrap ? wrapInBubblewrap(request, bwrap) : null;
}

/**
 * For the hosts of servers, services, hooks and extractors. Null means that no sandbox is due and the command runs
 * as it is; `unavailable` means that one is due and cannot be had, so the command must not run.
 */
export function prepareSandboxedSpawn(request: SandboxRequest): SandboxLaunch | { unavailable: true } | null {
  const { platform = process.platform, env = process.env } = request;
  if (platform === 'win32' || (platform === 'linux' && !linuxRequiresBwrap(platform, env))) return null;
  try {
    return wrapSandboxedCommand(request) ?? { unavailable: true };
  } catch {
    // Whatever went wrong, the caller's answer is the same: it refuses.
    return { unavailable: true };
  }
}

/** Whether the output of a wrapped command looks as if the sandbox stopped it. */
export function looksSandboxBlocked(output: string): boolean {
  return BLOCKED_OUTPUT.test(output);
}

export function recordSandboxBlocked(
  ctx: SecurityContext | undefined,
  { action = 'exec', resource = '', durationMs }: { action?: string; resource?: string; durationMs?: number } = {},
) {
  return recordSecurityEvent(ctx, {
    kind: 'command',
    action,
    resource,
    result: 'sandbox_denied',
    rule: 'sandboxBlocked',
    sandbox: activeSandboxKind(),
    durationMs,
  });
}
