/*
 * Turns a configuration into the object that decides whether a command may run and a path may be
 * touched. The approval mode, the access mode and the session's grants are the state behind it;
 * the boundaries look up access and grants at each decision, so a change counts at once. A command
 * goes through the command rules first, and the approval mode decides only where they give no
 * answer. Paths are judged against the same boundaries that supply the sandbox's roots.
 */
import { homedir } from 'node:os';
import { resolve } from 'node:path';
import { APPROVAL_MODES, type ApprovalMode } from '../../common/config.ts';
import { isOneOf, stringsIn } from '../../common/json.ts';
import type { LanguageConfig } from '../foundation/i18n/detect.ts';
import { createI18n, type I18n } from '../foundation/i18n/i18n.ts';
import { expandHome } from '../foundation/paths.ts';
import { setSandboxMode } from '../foundation/sandbox-mode.ts';
import { canonicalizePath, isInside } from './canonical-path.ts';
import { activeSandboxKind, commandSandboxAvailable } from './command-sandbox.ts';
import { namesInstructions } from './instruction-files.ts';
import { createBoundaries, type SecuritySettings } from './policy/boundaries.ts';
import { createCommandRules } from './policy/command-rules.ts';
import { checkPath, judgeReach } from './policy/path-check.ts';
import type { AccessMode, CommandDecision, Decision, SecurityPolicy } from './security-policy.ts';

/** The configuration, and what a policy needs beside it. */
export interface SecurityOptions extends LanguageConfig {
  /**
   * The values are unchecked, so each one is tested for its type before use.
   */
  security?: SecuritySettings;
  i18n?: Pick<I18n, 't'>;
  /** The data root. Without one, the rules that name it are off. */
  ostrelHome?: string;
  home?: string;
  /** The directories granted for the session. Grants are appended in place, so that they outlive this policy. */
  sessionWrites?: string[];
}

/** Builds the policy for one configuration and workspace. It also sets this process's Linux sandbox mode. */
export function createSecurity(options: SecurityOptions = {}): SecurityPolicy {
  // Without an array from the caller, grants go into a fresh one and end with this policy.
  const { security = {}, ostrelHome = '', sessionWrites = [] } = options;
  const { t } = options.i18n ?? createI18n(options);
  const workspaceRoot = textOr(security.workspaceRoot, process.cwd());
  const initialApproval = textOr(security.approval, 'ask');
  // An unknown mode falls back to asking, while `initialApproval` keeps the configured text.
  let approval: ApprovalMode = isOneOf(APPROVAL_MODES, initialApproval) ? initialApproval : 'ask';
  let access: AccessMode = 'default';

  const home = resolve(expandHome(options.home || homedir()));
  // Handed on as a function, since a plain value would fix the boundaries to the access at the
  // start.
  const hasFullAccess = () => access === 'full';
  const bounds = createBoundaries({ security, workspaceRoot, ostrelHome, home, sessionWrites, hasFullAccess });
  const applyCommandRules = createCommandRules(security, bounds);
  setSandboxMode(security.sandbox);

  // Full access outweighs even the mode "deny", but denials by the command rules come before this
  // is asked.
  function approvalMode(): Decision {
    return approval === 'auto' || hasFullAccess() ? 'allow' : approval;
  }

  function explainCommand(command: unknown, { cwd = workspaceRoot } = {}): CommandDecision {
    const line = textOr(command, '').trim();
    // This only labels the outcome when no command rule applies; the decision is the mode's in
    // both cases.
    const rule = namesInstructions(line) ? 'instructions' : 'approval';
    return applyCommandRules(line, cwd) ?? { decision: approvalMode(), rule };
  }

  return {
    workspaceRoot,
    ostrelHome,
    initialApproval,
    // A getter, because a plain property would go on showing the mode from when the policy was
    // built.
    get approval() {
      return approval;
    },
    get access() {
      return access;
    },
    // An unknown mode is ignored. The result is the mode in force, which tells the caller whether
    // the change was taken.
    setApproval(mode) {
      if (isOneOf(APPROVAL_MODES, mode)) approval = mode;
      return approval;
    },
    setAccess(mode) {
      if (mode === 'full' || mode === 'default') access = mode;
      return access;
    },
    // On Windows the container is always due: if it fails, the command is refused and not run bare.
    shouldSandboxCommand: () => !hasFullAccess() && (process.platform === 'win32' || commandSandboxAvailable()),
    sandboxKind: () => activeSandboxKind(),
    sandboxRoots: bounds.sandboxRoots,
    sessionWriteDirFor: bounds.sessionWriteDirFor,
    // Returns the canonical directory, or an empty string if it may not be granted. The push must
    // hit the shared array, as the boundaries read their writable roots from it.
    grantSessionWrite(dir) {
      const granted = bounds.sessionWriteDirFor(dir);
      if (granted && !sessionWrites.includes(granted)) sessionWrites.push(granted);
      return granted;
    },
    // A copy, so that changing the result grants nothing.
    get sessionWrites() {
      return [...sessionWrites];
    },
    readDenySpec: bounds.readDenySpec,
    // The path is made absolute and its links are resolved before it is judged. Anything but a
    // non-empty string names no file and counts as not denied.
    isReadDenied(path) {
      if (typeof path !== 'string' || !path) return false;
      return judgeReach(bounds, canonicalizePath(bounds.locate(path)), false) !== undefined;
    },
    checkCommand: (command) => explainCommand(command).decision,
    explainCommand,
    approvalMode,
    checkPath: (path, checks) => checkPath(bounds, t, path, checks),
    hostDenied: bounds.hostDenied,
    within: (abs) => isInside(abs, workspaceRoot),
    fetchAllowHosts: stringsIn(security.fetchAllowHosts),
  };
}

/**
 * An empty string counts as absent, so an empty `workspaceRoot` gives the current directory.
 */
function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' && value ? value : fallback;
}
