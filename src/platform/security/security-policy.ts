import type { ApprovalMode } from '../../common/config.ts';
import type { DenyReadEntry, DenySpec } from './deny-read.ts';

export type AccessMode = 'default' | 'full';
export type Decision = 'allow' | 'deny' | 'ask';
export type SandboxKind = 'seatbelt' | 'bubblewrap' | 'mxc' | 'container' | 'none';

export interface CommandDecision {
  decision: Decision;
  /** The text of the deny rule that matched, or `invalidDenylist`, `denyRead`, `allowlist`, `readOnly`, `instructions`, `approval`. */
  rule: string;
}

export type PathRule =
  | 'auditLog'
  | 'hostOstrel'
  | 'denyRead'
  | 'knowledgeBlob'
  | 'startup'
  | 'git'
  | 'ostrelHome'
  | 'instructions'
  | 'app';

export interface PathCheckOptions {
  mustExist?: boolean;
  /** With `mustExist`: the path has to be a directory. */
  dir?: boolean;
  write?: boolean;
}

interface PathAllowed {
  ok: true;
  abs: string;
  /** Given for a write: the canonical path, which is the one to write to. */
  real?: string;
  needsConfirm?: undefined;
  reason?: undefined;
  rule?: undefined;
}

export interface PathRefused {
  ok: false;
  /** Empty when the argument was no path at all. */
  abs: string;
  real?: string;
  /** The write may go ahead once the user approves it: it lies outside the writable roots, or `rule` says why. */
  needsConfirm?: true;
  /** Translated and ready to show. */
  reason: string;
  rule?: PathRule;
}

export type PathCheck = PathAllowed | PathRefused;

/** What a command sandbox needs beside the workspace, which the wrapper adds itself. */
export interface SandboxRoots {
  write: string[];
  denyRead: DenyReadEntry[];
  denyWrite: string[];
}

/** Decides, for one session and workspace, which commands may run and which paths may be read or written. */
export interface SecurityPolicy {
  readonly workspaceRoot: string;
  /** The data root; empty when none is known. */
  readonly ostrelHome: string;
  /** The approval setting as configured, even when it names no mode. */
  readonly initialApproval: string;
  readonly approval: ApprovalMode;
  readonly access: AccessMode;
  /** Anything but a mode is ignored. Answers the mode in force. */
  setApproval(mode: unknown): ApprovalMode;
  /** Full access lifts the write boundary, approvals and the sandbox; never the deny rules, key files or logs. */
  setAccess(mode: unknown): AccessMode;
  shouldSandboxCommand(): boolean;
  sandboxKind(): SandboxKind;
  /** Reads the file system: take it once for a command. */
  sandboxRoots(): SandboxRoots;
  /** The canonical directory if it may be made writable for the session, else empty. */
  sessionWriteDirFor(dir: unknown): string;
  grantSessionWrite(dir: unknown): string;
  readonly sessionWrites: string[];
  /** Reads the file system: take it once for a search, and test each file with `pathDenied`. */
  readDenySpec(): DenySpec;
  isReadDenied(path: unknown): boolean;
  checkCommand(command: unknown): Decision;
  /** `cwd`, the workspace root by default, is where the command's relative arguments are looked up. */
  explainCommand(command: unknown, options?: { cwd?: string }): CommandDecision;
  /** The decision for an action that is not a command, such as a write. */
  approvalMode(): Decision;
  checkPath(path: unknown, options?: PathCheckOptions): PathCheck;
  /** Whether the path belongs to the desktop host or to another account. */
  hostDenied(abs: string, options?: { write?: boolean }): boolean;
  /** Whether the path lies in the workspace, as written: links are not resolved. */
  within(abs: string): boolean;
  /** Hosts that may be fetched although they are local or private. */
  readonly fetchAllowHosts: readonly string[];
}
