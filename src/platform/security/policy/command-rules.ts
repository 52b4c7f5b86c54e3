import { isStringList, stringsIn } from '../../../common/json.ts';
import { expandHome } from '../../foundation/paths.ts';
import { canonicalFrom } from '../canonical-path.ts';
import { matchesAllowlist } from '../commands/allowlist.ts';
import { matchesDenyRule, matchesWholeRule } from '../commands/deny-rules.ts';
import { expandedSegments } from '../commands/segments.ts';
import type { CommandDecision } from '../security-policy.ts';
import { type Boundaries, type SecuritySettings } from './boundaries.ts';
import { createReadingRules } from './reading.ts';

/** The decisions that no approval mode changes. Where none applies, the mode decides. */
export function createCommandRules(
  { allowlist, denylist = [], autoAllowReadOnly }: SecuritySettings,
  bounds: Boundaries,
): (command: string, cwd: string) => CommandDecision | undefined {
  // A deny list that cannot be read must not pass for an empty one.
  if (!isStringList(denylist)) return () => ({ decision: 'deny', rule: 'invalidDenylist' });
  const denyRules = [...denylist];
  const allowPatterns = stringsIn(allowlist);
  const judgeReading = createReadingRules(bounds);

  function namesBlockedPath(operands: Set<string>, cwd: string): boolean {
    const readBlocked = bounds.readBlocker();
    return [...operands].some((operand) => readBlocked(canonicalFrom(cwd, expandHome(operand))));
  }

  return (command, cwd) => {
    // One pass that keeps no segment: a hostile line has tens of thousands, and holding them costs more than reading.
    const matched = new Set<string>();
    const operands = new Set<string>();
    for (const segment of expandedSegments(command)) {
      for (const rule of denyRules) if (matchesDenyRule(rule, segment)) matched.add(rule);
      for (const arg of segment.raw()) if (!arg.startsWith('-')) operands.add(arg);
    }
    const rule = denyRules.find((candidate) => matched.has(candidate) || matchesWholeRule(candidate, command));
    if (rule !== undefined) return { decision: 'deny', rule };
    if (namesBlockedPath(operands, cwd)) return { decision: 'deny', rule: 'denyRead' };
    const reading = judgeReading(command, cwd);
    if (reading === 'blocked') return { decision: 'deny', rule: 'denyRead' };
    if (matchesAllowlist(allowPatterns, command)) return { decision: 'allow', rule: 'allowlist' };
    if (autoAllowReadOnly !== false && reading === 'harmless') return { decision: 'allow', rule: 'readOnly' };
    return undefined;
  };
}
