/*
 * Answers a text search by checking the pattern and the path, putting all limits and deny rules
 * into one `GrepSpec` and handing that to ripgrep. If ripgrep is not to be used or gives no
 * findings object, a worker thread gets the same spec. Both deliver the same kind of findings,
 * which are formatted in one place into lines for the model and structured data.
 */
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, withData, type ToolResult } from '../../agent/tools/result.ts';
import { clamp } from '../../common/clamp.ts';
import { errorMessage } from '../../common/errors.ts';
import { entryFile } from '../../platform/foundation/install-tree.ts';
import { canonicalizePath } from '../../platform/security/canonical-path.ts';
import type { SandboxRequest } from '../../platform/security/command-sandbox.ts';
import { type DenySpec, tableDenies } from '../../platform/security/deny-read.ts';
import { isReplaceable } from '../../platform/security/replaceable.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import { interruptedResult, runWorker } from './file-worker.ts';
import { detectRg, grepViaRg } from './grep/ripgrep.ts';
import { compilePattern, GREP_MAX_RESULTS, GREP_MAX_SCAN_MS, type GrepFindings, type GrepSpec } from './grep/search.ts';

const DEFAULT_MAX_RESULTS = 100;
/**
 * Bounds only the names in the notice; its count still covers all skipped files.
 */
const SKIPPED_SHOWN = 5;
const DEFAULT_MAX_FILES_SCANNED = 10_000;

interface GrepArgs {
  pattern: string;
  path?: string;
  glob?: string;
  max_results?: number;
  ignore_case?: boolean;
}

/** Searches with ripgrep where it is installed and up to the pattern, and otherwise in a worker. */
export async function runGrep(args: GrepArgs, ctx: ToolContext): Promise<ToolResult> {
  const { security, signal, t } = ctx;
  try {
    // Also when ripgrep will run it, so that the same patterns are valid on every machine.
    compilePattern(args);
  } catch (error) {
    return fail(t('builtin.grepInvalidPattern', { message: errorMessage(error) }));
  }
  const check = security.checkPath(args.path || '.', { mustExist: true });
  if (!check.ok) return fail(check.reason);

  // A `max_results` of 0 falls back to 100 through `||`, whereas -5 is truthy and is clamped up to
  // 1.
  const spec: GrepSpec = {
    pattern: args.pattern,
    absPath: check.abs,
    workspaceRoot: security.workspaceRoot,
    glob: args.glob || null,
    ignore_case: args.ignore_case ?? false,
    max: clamp(args.max_results || DEFAULT_MAX_RESULTS, 1, GREP_MAX_RESULTS),
    maxFilesScanned: scannedFileLimit(),
    denyRoots: withoutPseudoFiles(security.readDenySpec()),
  };
  // A search that starts inside such a folder is refused with a reason, instead of coming back
  // without matches.
  if (tableDenies(spec.denyRoots, check.abs)) return fail(t('builtin.grepPseudoFiles', { path: check.abs }));
  // Folders that sandboxed commands may write to count as well, since a program found there could
  // have been put there by a command. Canonical paths make links compare by where they lead.
  const roots = [security.workspaceRoot, ...security.sandboxRoots().write].map(canonicalizePath);
  // The order matters: `detectRg` already runs `rg` to probe it, so whether it could have been
  // replaced must be known before.
  const usesRg = !isReplaceable('rg', security.workspaceRoot, roots) && (await detectRg());
  // False or undefined here means that the worker has to search. Findings without a single match
  // are still an object, so an empty result is not searched for twice.
  const findings = usesRg && (await grepViaRg(spec, { signal, confinement: confinementOf(security) }));
  // An abort kills ripgrep and may leave partial matches or none, so it is checked before they are
  // shown or a worker is started.
  if (signal?.aborted) return fail(t('tools.aborted'));
  return findings ? formatGrepResult(findings, spec, ctx) : grepViaWorker(spec, ctx);
}

/** None where commands run without one too. */
function confinementOf(security: SecurityPolicy): SandboxRequest | undefined {
  if (!security.shouldSandboxCommand()) return undefined;
  const { denyRead: denyReads, denyWrite: denyWrites } = security.sandboxRoots();
  return { workspace: security.workspaceRoot, writeWorkspace: false, denyReads, denyWrites, home: 'tmp' };
}

/** The kernel makes up what is read there, and of some files there is no end. */
function withoutPseudoFiles({ prefixes, globs }: DenySpec): DenySpec {
  // Builds a new list, so that the policy's own prefixes are not changed.
  return { prefixes: process.platform === 'win32' ? prefixes : [...prefixes, '/proc', '/sys', '/dev'], globs };
}

/**
 * An unset variable becomes NaN and, like `0`, `-1` or `2.5`, yields the default.
 */
function scannedFileLimit(): number {
  const limit = Number(process.env.OSTREL_GREP_MAX_FILES_SCANNED);
  return Number.isInteger(limit) && limit > 0 ? limit : DEFAULT_MAX_FILES_SCANNED;
}

async function grepViaWorker(spec: GrepSpec, ctx: ToolContext): Promise<ToolResult> {
  // The spec is cloned into the worker thread, so it may hold only plain data and no functions.
  const outcome = await runWorker<GrepFindings>(entryFile('grep-worker'), spec, { signal: ctx.signal });
  if ('msg' in outcome) return formatGrepResult(outcome.msg, spec, ctx);
  // Matches found by a worker that had to be stopped are lost. The answer then says that nothing
  // matched and adds the time notice, rather than failing.
  if ('timedOut' in outcome) return formatGrepResult({ matches: [], stopReason: 'time' }, spec, ctx);
  return interruptedResult(outcome, ctx.t);
}

function formatGrepResult(
  { matches, stopReason, skipped = [] }: GrepFindings,
  spec: GrepSpec,
  ctx: ToolContext,
): ToolResult {
  const { t } = ctx;
  // Exactly `max` matches also count as truncated, because the search stops there and cannot tell
  // whether more would follow.
  const truncated = matches.length >= spec.max;
  const lines = matches.map(({ file, line, text }) => `${file}:${line}: ${text}`);
  if (lines.length === 0) lines.push(t('builtin.grepNoMatch'));
  if (truncated) lines.push(t('builtin.grepTruncated', { max: spec.max }));
  if (stopReason === 'files') lines.push(t('builtin.grepScanFileLimit', { max: spec.maxFilesScanned }));
  if (stopReason === 'time') lines.push(t('builtin.grepScanTimeout', { seconds: GREP_MAX_SCAN_MS / 1000 }));
  if (skipped.length > 0) {
    // With seven skipped files, five are named, followed by an ellipsis, and the count says 7.
    const files = skipped.slice(0, SKIPPED_SHOWN).join(', ') + (skipped.length > SKIPPED_SHOWN ? ', …' : '');
    lines.push(t('builtin.grepSkipped', { count: skipped.length, files }));
  }
  // `count` is the number of matches returned, not of those in the files; notices appear only in
  // the text.
  return withData(ok(lines.join('\n')), ctx, { matches, count: matches.length, truncated });
}
