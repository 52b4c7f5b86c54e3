import { resolve } from 'node:path';
import { isStringList, stringsIn } from '../../../common/json.ts';
import { expandHome } from '../../foundation/paths.ts';
import { canonicalizePath } from '../canonical-path.ts';
import { matchesAllowlist } from '../commands/allowlist.ts';
import { matchesDenyRule } from '../commands/deny-rules.ts';
import type { NormalizedCommand } from '../commands/normalize.ts';
import { isReadOnlyCommand } from '../commands/read-only.ts';
import { expandedSegments } from '../commands/segments.ts';
import type { CommandDecision } from '../security-policy.ts';
import { type Boundaries, type SecuritySettings } from './boundaries.ts';

/** The decisions that no approval mode changes. Where none applies, the mode decides. */
export function createCommandRules(
  { allowlist, denylist = [], autoAllowReadOnly }: SecuritySettings,
  { readBlocker }: Pick<Boundaries, 'readBlocker'>,
): (command: string, cwd: string) => CommandDecision | undefined {
  // A deny list that cannot be read must not pass for an empty one.
  if (!isStringList(denylist)) return () => ({ decision: 'deny', rule: 'invalidDenylist' });
  const denyRules = [...denylist];
  const allowPatterns = stringsIn(allowlist);

  function namesBlockedPath(segments: NormalizedCommand[], cwd: string): boolean {
    const readBlocked = readBlocker();
    const operands = new Set<string>();
    for (const { raw } of segments) for (const arg of raw) if (!arg.startsWith('-')) operands.add(arg);
    return [...operands].some((operand) => readBlocked(canonicalizePath(resolve(cwd, expandHome(operand)))));
  }

  return (command, cwd) => {
    const segments = expandedSegments(command);
    const rule = denyRules.find((candidate) => matchesDenyRule(candidate, segments, command));
    if (rule !== undefined) return { decision: 'deny', rule };
    if (namesBlockedPath(segments, cwd)) return { decision: 'deny', rule: 'denyRead' };
    if (matchesAllowlist(allowPatterns, command)) return { decision: 'allow', rule: 'allowlist' };
    if (autoAllowReadOnly !== false && isReadOnlyCommand(command)) return { decision: 'allow', rule: 'readOnly' };
    return undefined;
  };
}
