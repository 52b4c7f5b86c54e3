/*
 * Turns a tool call into a decision with a reason, in steps: the action allowlist, the tool's
 * danger level, then the route that the traits of its name select. The routes for commands, writes
 * and other actions consult `ctx.security` and its approval mode, and put what remains open to the
 * user through `ctx.confirm`. They return verdicts without the danger level, which `approve` adds.
 * The write route also changes state: it records the grant on `ctx` and may open directories for
 * the session.
 */
import { dirname } from 'node:path';
import type { ApprovalAnswer } from '../../common/interaction.ts';
import { asRecord, asText, type JsonObject } from '../../common/json.ts';
import type { ToolCall } from '../../common/message/record.ts';
import { recordSecurityEvent } from '../../platform/foundation/log/security-log.ts';
import { traitsOf } from '../../platform/foundation/tool-traits.ts';
import type { CommandDecision, SandboxKind } from '../../platform/security/security-policy.ts';
import { captureWriteTarget } from '../../platform/security/write-target.ts';
import { actionAllowed } from './allowlist.ts';
import type { DangerLevel } from './audit.ts';
import type { ToolContext } from './context.ts';
import { describe } from './describe.ts';
import { legible, questionOf } from './question.ts';
import type { ToolRegistry } from './registry.ts';
import { dangerOf, type Tool } from './tool.ts';

export interface ApprovalDecision {
  allowed: boolean;
  danger: DangerLevel;
  /** Absent for a safe call. */
  reason?:
    | `${'security' | 'approval'}:${'allow' | 'deny'}`
    | `confirm:${'accepted' | 'rejected' | 'unanswered'}`
    | `sandbox:${SandboxKind}`
    | 'security:targetChanged';
  /**
   * The rule behind the decision, such as `action` for the allowlist; an empty string after a
   * plain yes to an action or a write.
   */
  rule?: string;
  /** The security log already has this decision. */
  securityLogged?: boolean;
}

type Verdict = Omit<ApprovalDecision, 'danger'>;

/** For writes that need a yes although they stay within the writable places. */
const WRITE_QUESTIONS: Record<string, 'tools.confirmInstructionsWrite' | 'tools.confirmAppWrite' | undefined> = {
  instructions: 'tools.confirmInstructionsWrite',
  app: 'tools.confirmAppWrite',
};
const DENIED_BY_MODE: Verdict = { allowed: false, reason: 'approval:deny', rule: 'approval' };
const ALLOWED_BY_MODE: Verdict = { allowed: true, reason: 'approval:allow' };

/**
 * Decides whether a call may run, asking the user where the policy says so. `ctx` must be the call's own copy of the
 * context: an approved write outside the writable places is granted on it.
 */
export async function approve(
  tool: Tool,
  call: ToolCall,
  ctx: ToolContext,
  registry: ToolRegistry,
): Promise<ApprovalDecision> {
  const args = asRecord(call.arguments);
  const danger = dangerOf(tool, args, ctx);
  // Comes before the shortcut for safe calls, so a call that the allowlist does not admit is
  // refused even when it is harmless.
  if (!actionAllowed(call, ctx, tool)) return { allowed: false, danger, reason: 'security:deny', rule: 'action' };
  if (danger === 'safe') return { allowed: true, danger };

  const { name } = call;
  const summary = describe(call, ctx.t, registry);
  // The route follows the name in the call, not the tool object; a name without an approval trait
  // ends in the general question.
  const { approval, described } = traitsOf(name);
  switch (approval) {
    case 'command':
      return { danger, ...(await approveCommand(args, summary, ctx)) };
    case 'write':
    case 'edit':
      return { danger, ...(await approveOutsideWrite(call, { mustExist: approval === 'edit' }, summary, ctx)) };
    case 'person':
    case undefined:
      return {
        danger,
        ...(await approveAction(questionOf(summary, args, described), ctx, {
          requireUserConfirmation: approval === 'person',
        })),
      };
  }
}

async function approveAction(
  question: string,
  ctx: ToolContext,
  { requireUserConfirmation }: { requireUserConfirmation: boolean },
): Promise<Verdict> {
  const mode = ctx.security.approvalMode();
  if (mode === 'deny') return DENIED_BY_MODE;
  // The mode `allow` does not answer for a person: under full access `desktop` still raises a
  // question while `tasks` passes.
  if (requireUserConfirmation) return answered(await ctx.confirm(question, { requireUserConfirmation }));
  return mode === 'allow' ? ALLOWED_BY_MODE : answered(await ctx.confirm(question));
}

async function approveCommand(args: JsonObject, summary: string, ctx: ToolContext): Promise<Verdict> {
  const { security, t } = ctx;
  const command = asText(args.command);
  // The tool itself says what is missing; there is nothing to ask about.
  if (!command.trim()) return { allowed: true };
  const cwd = args.cwd ? security.checkPath(args.cwd).abs : undefined;
  const env = asRecord(args.env);
  const hasEnv = Object.keys(env).length > 0;
  const sandboxed = security.shouldSandboxCommand();

  let judged: CommandDecision = security.explainCommand(command, { cwd });
  // PATH or a preloaded library turns any harmless command line into any program, so its text vouches for nothing.
  if (hasEnv && !sandboxed && judged.decision === 'allow') {
    // Only an `allow` is replaced by the mode; `ask` and `deny` stand. So `ls` with PATH set
    // raises a question under ask, is refused under deny and runs under allow.
    judged = { decision: security.approvalMode(), rule: 'approval' };
  }
  const { decision, rule } = judged;
  const event = { kind: 'command', action: 'exec', resource: command, rule } as const;
  // Written before the branches below return, so the log has the verdict also for commands that
  // run unasked.
  recordSecurityEvent(ctx, { ...event, result: decision });

  if (decision === 'deny') return { allowed: false, reason: 'security:deny', rule, securityLogged: true };
  // The sandbox confines what a command does now, not what it has the agent told later.
  if (sandboxed && !(decision === 'ask' && rule === 'instructions'))
    return { allowed: true, reason: `sandbox:${security.sandboxKind()}` };
  if (decision === 'allow') return { allowed: true, reason: 'security:allow' };

  const question = [summary];
  if (cwd) question.push(t('tools.confirmExecCwd', { cwd }));
  if (hasEnv) question.push(t('tools.confirmExecEnv', { env: JSON.stringify(env) }));
  const answer = await ctx.confirm(question.join('\n'));
  // A second entry for the same event, now with the outcome. An unanswered question is logged as
  // rejected too, though `answered` gives it a reason of its own.
  recordSecurityEvent(ctx, { ...event, result: answer ? 'approved' : 'rejected' });
  return { ...answered(answer, rule), securityLogged: true };
}

async function approveOutsideWrite(
  { name, arguments: args }: ToolCall,
  { mustExist }: { mustExist: boolean },
  summary: string,
  ctx: ToolContext,
): Promise<Verdict> {
  const { security, t } = ctx;
  const { path } = asRecord(args);
  const mode = security.approvalMode();
  if (mode === 'deny') return DENIED_BY_MODE;
  // Automatic approval skips ordinary questions; only full access opens the rest of the disk.
  if (mode === 'allow' && security.access === 'full') return ALLOWED_BY_MODE;

  // Called before the question and again after the answer, so that both readings can be compared.
  // The snapshot is null when the check neither passes nor leaves room for a confirmation.
  const inspect = () => {
    const check = security.checkPath(path, { write: true, mustExist });
    const target = check.real ?? check.abs;
    return { target, rule: check.rule, snapshot: check.ok || check.needsConfirm ? captureWriteTarget(target) : null };
  };
  const { target, snapshot, rule } = inspect();
  const question = WRITE_QUESTIONS[rule ?? ''] ?? 'tools.confirmOutsideWrite';
  // Without a snapshot there is nothing to compare the target with later, so the write is refused
  // and no question is put.
  if (snapshot === null) {
    return { allowed: false, reason: 'security:deny', rule: 'writeTarget', securityLogged: Boolean(rule) };
  }

  const text = t(question, { path: target, operation: questionOf(summary, asRecord(args), ['path']) });
  const sessionDir = rule ? '' : security.sessionWriteDirFor(dirname(target));
  const ask = () => ctx.confirm(text, ...(sessionDir ? [{ sessionDir: legible(sessionDir, t) }] : []));
  // In mode `allow` a write with a rule, such as `app`, counts as approved unasked, while one
  // without a rule still needs an answer: `~/notes.txt` raises a question under auto.
  const answer = (rule !== undefined && mode === 'allow') || (await ask());
  const event = {
    kind: 'write',
    action: name,
    resource: target,
    rule: rule ?? 'outsideWorkspace',
  } as const;
  if (!answer) {
    recordSecurityEvent(ctx, { ...event, result: 'rejected' });
    return { ...answered(answer, 'writeOutsideWorkspace'), securityLogged: true };
  }

  const now = inspect();
  // The answer may take long, and the target can change meanwhile. The yes holds just for the path
  // and state read before the question, so a difference in either voids it.
  if (now.target !== target || now.snapshot !== snapshot) {
    recordSecurityEvent(ctx, { ...event, result: 'rejected' });
    return { allowed: false, reason: 'security:targetChanged', rule: 'writeTarget', securityLogged: true };
  }
  ctx.outsideWriteGranted = true;
  ctx.grantedWrite = target;
  ctx.grantedWriteSnapshot = snapshot;
  if (rule === 'app') grantApp(target, security);
  // A plain yes ends with this one write; only the answer `session` opens the directory, and that
  // grant gets its own log entry if the policy accepts it.
  if (answer === 'session' && sessionDir && security.grantSessionWrite(sessionDir)) {
    const grant = { kind: 'access', action: 'session_write_dir', resource: sessionDir, rule: 'approval' } as const;
    recordSecurityEvent(ctx, { ...grant, result: 'allow' });
  }
  recordSecurityEvent(ctx, { ...event, result: 'approved' });
  return { ...answered(true), securityLogged: true };
}

/** One yes covers an app for as long as the session builds it. */
function grantApp(target: string, security: ToolContext['security']): void {
  // Climbs from the file's directory and stops at the first one the policy grants. For `/a/b/c.ts`
  // it offers `/a/b`, then `/a`; the root is never offered.
  for (let dir = dirname(target); dirname(dir) !== dir; dir = dirname(dir)) if (security.grantSessionWrite(dir)) return;
}

/**
 * Any truthy answer, `session` included, is a yes. `null` means that nobody answered and differs
 * from `false` only in the reason; a refusal without a rule gets `confirm`.
 */
function answered(answer: ApprovalAnswer, rule = ''): Verdict {
  if (answer) return { allowed: true, reason: 'confirm:accepted', rule };
  const reason = answer === null ? 'confirm:unanswered' : 'confirm:rejected';
  return { allowed: false, reason, rule: rule || 'confirm' };
}
