/** `retryAfter` is in whole seconds. */
export type RateVerdict = { ok: true } | { ok: false; retryAfter: number };

export interface RateLimiterOptions {
  windowMs?: number;
  /** Requests for one key within the window. */
  max?: number;
  /** Keys remembered; beyond that, the least recently used starts afresh. */
  maxKeys?: number;
  now?: () => number;
}

/** A sliding-window limiter. A refused request is not counted, so retrying early does not lengthen the wait. */
export function createRateLimiter(options: RateLimiterOptions = {}): (key?: string) => RateVerdict {
  const windowMs = Math.max(1, options.windowMs || 60_000);
  const max = Math.max(1, options.max || 30);
  const maxKeys = Math.max(1, options.maxKeys || 4096);
  const now = options.now ?? Date.now;
  /** In the order of last use. */
  const requests = new Map<string, number[]>();

  function makeRoom(isRecent: (time: number) => boolean): void {
    for (const [key, times] of requests) if (!times.some(isRecent)) requests.delete(key);
    for (const key of requests.keys()) {
      if (requests.size < maxKeys) break;
      requests.delete(key);
    }
  }

  return function rateLimit(key = '') {
    const time = now();
    const isRecent = (earlier: number) => time - earlier < windowMs;
    const times = requests.get(key)?.filter(isRecent) ?? [];
    if (!requests.delete(key) && requests.size >= maxKeys) makeRoom(isRecent);
    requests.set(key, times);
    if (times.length >= max) {
      const [oldest = time] = times;
      return { ok: false, retryAfter: Math.max(1, Math.ceil((oldest + windowMs - time) / 1000)) };
    }
    times.push(time);
    return { ok: true };
  };
}
