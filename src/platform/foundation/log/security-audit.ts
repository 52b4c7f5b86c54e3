import { AsyncLocalStorage } from 'node:async_hooks';
import { recordSecurityEvent, type SecurityContext } from './security-log.ts';

const PATH_RULES = new Set(['denyRead', 'outsideWorkspace', 'git', 'ostrelHome', 'auditLog']);

/** The context of one tool call. */
export interface AuditContext extends SecurityContext {
  /** Set once the call has passed its audit hooks. */
  _secTool?: string;
  /** The path denials that this call has recorded. */
  _secSeen?: Set<string>;
}

interface PathVerdict {
  ok: boolean;
  needsConfirm?: boolean;
  rule?: string;
  real?: string;
  abs?: string;
}

/** The tool runtime runs each call inside this store, so that checks deep down know whose decision they make. */
export const securityAudit = new AsyncLocalStorage<AuditContext>();

/** Records a denied path, once for each tool call. Outside a tool call nothing is recorded. */
export function notePathCheck({ ok, needsConfirm, rule = '', real, abs }: PathVerdict, { write = false } = {}): void {
  const ctx = securityAudit.getStore();
  if (!ctx || ok || needsConfirm || !PATH_RULES.has(rule)) return;

  const kind = write ? 'write' : 'read';
  const resource = real || abs || '';
  const denial = `${kind} ${rule} ${resource}`;
  ctx._secSeen ??= new Set();
  if (ctx._secSeen.has(denial)) return;
  ctx._secSeen.add(denial);
  recordSecurityEvent(ctx, { kind, action: ctx._secTool || kind, resource, result: 'deny', rule });
}
