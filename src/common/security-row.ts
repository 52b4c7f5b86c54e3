/** One decision in the security log. Its texts are redacted. */
export interface SecurityRow {
  ts: string;
  sessionId: string;
  /** What kind of thing was decided: "command", "read", "write", "tool", "access", "alert" or "log". */
  kind: string;
  action: string;
  /** The command, path or address that was acted on. */
  resource: string;
  /** "allow", "ask", "deny", "approved", "rejected", "sandbox_denied", "alert" or "degraded". */
  result: string;
  rule: string;
  /** The sandbox's kind, "none", or "full" under full access. */
  sandbox: string;
  reason?: string;
  uid?: string;
  durationMs?: number;
  /** Marks a row that could not be signed. */
  chain?: 'untrusted';
}
