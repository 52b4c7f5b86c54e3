/** After this many blocked runs in a row, sandboxed runs are refused for a while, so that an agent stops probing. */
export const SANDBOX_DENY_LIMIT = 3;
const SANDBOX_DENY_COOLDOWN_MS = 60_000;
const MAX_KEYS = 1024;

const sandboxDenyStreak = new Map<string, { count: number; at: number }>();

/** How many of the latest runs under `key` were blocked; 0 once the streak has cooled down. */
export function sandboxDenyStreakOf(key: string, now = Date.now()): number {
  const streak = sandboxDenyStreak.get(key);
  if (streak && now - streak.at < SANDBOX_DENY_COOLDOWN_MS) return streak.count;
  sandboxDenyStreak.delete(key);
  return 0;
}

/** Records a finished sandboxed run and returns the new count. */
export function noteSandboxDeny(key: string, blocked: boolean, now = Date.now()): number {
  if (!blocked) {
    sandboxDenyStreak.delete(key);
    return 0;
  }
  const count = sandboxDenyStreakOf(key, now) + 1;
  const [oldest] = sandboxDenyStreak.keys();
  if (oldest !== undefined && sandboxDenyStreak.size >= MAX_KEYS && !sandboxDenyStreak.has(key)) {
    sandboxDenyStreak.delete(oldest);
  }
  sandboxDenyStreak.set(key, { count, at: now });
  return count;
}
