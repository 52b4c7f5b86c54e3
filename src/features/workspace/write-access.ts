import { basename } from 'node:path';
import type { DangerLevel } from '../../agent/tools/audit.ts';
import type { ToolContext } from '../../agent/tools/context.ts';
import { createInstructionConsent } from '../../platform/security/instruction-consent.ts';
import { INSTRUCTION_FILE } from '../../platform/security/instruction-files.ts';
import type { PathCheck, PathCheckOptions, PathRefused } from '../../platform/security/security-policy.ts';
import { captureWriteTarget } from '../../platform/security/write-target.ts';

/** A write needs approval only outside the writable places. One that is refused outright is left to the handler. */
export function writeDanger(mustExist: boolean) {
  return ({ path = '' }: { path?: string }, { security }: ToolContext): DangerLevel =>
    security.checkPath(path, { write: true, mustExist }).needsConfirm ? 'confirm' : 'safe';
}

/** Both paths of an accepted write are the canonical target: write there, never to the path as it was given. */
export type WriteAcceptance = { ok: true; abs: string; real: string } | PathRefused;

/** The user has seen what this call writes, so an instruction file needs no second yes while a command is running. */
export function noteApprovedText({ outsideWriteGranted, security }: ToolContext, real: string, text: string): void {
  if (!outsideWriteGranted || !INSTRUCTION_FILE.test(basename(real))) return;
  createInstructionConsent(security.ostrelHome).give(real, text);
}

const targetOf = (check: PathCheck) => check.real ?? check.abs;

/** Accepts a write that the policy allows, or that the user approved for this call and whose target is unchanged. */
export function acceptWrite(ctx: ToolContext, path: string, options: PathCheckOptions = {}): WriteAcceptance {
  const { security, t, outsideWriteGranted = false } = ctx;
  const check = () => security.checkPath(path, { ...options, write: true });
  const first = check();
  const target = targetOf(first);

  const granted =
    outsideWriteGranted && ctx.grantedWrite === target && captureWriteTarget(target) === ctx.grantedWriteSnapshot;
  if (outsideWriteGranted && !granted) return { ok: false, abs: target, reason: t('security.approvedTargetChanged') };
  if (!first.ok && !(first.needsConfirm && granted)) return first;

  // Once more, in case a component was swapped for a link while the grant was being compared.
  const second = check();
  if (targetOf(second) !== target)
    return { ok: false, abs: target, reason: second.reason ?? t('security.invalidPath') };
  if (!second.ok && !(second.needsConfirm && granted)) return second;
  return { ok: true, abs: target, real: target };
}
