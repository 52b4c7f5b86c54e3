/** Durations and sizes in as few words as will do. */

export function fmtUptime(ms: number, chinese: boolean): string {
  const seconds = Math.floor(ms / 1000);
  const [d, h, m] = [
    Math.floor(seconds / 86_400),
    Math.floor((seconds % 86_400) / 3600),
    Math.floor((seconds % 3600) / 60),
  ];
  if (d) return chinese ? `${d} 天 ${h} 小时` : `${d}d ${h}h`;
  if (h) return chinese ? `${h} 小时 ${m} 分` : `${h}h ${m}m`;
  return chinese ? `${m} 分钟` : `${m}m`;
}

export const fmtMb = (bytes = 0): string => `${(bytes / 1024 / 1024).toFixed(1)} MB`;

export function fmtElapsed(start?: number, end?: number, now = Date.now()): string {
  const seconds = Math.floor(Math.max(0, (end || now) - (start || now)) / 1000);
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

/** The server's clock as the server reads it. The zone is named where the viewer lives in another one. */
export function fmtServerTime(iso: string | undefined, locale: string, timeZone: string | undefined): string {
  if (!iso) return '—';
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone;
  try {
    const time = new Date(iso).toLocaleString(locale, { hourCycle: 'h23', ...(timeZone && { timeZone }) });
    return timeZone && timeZone !== own ? `${time} (${timeZone})` : time;
  } catch {
    return iso;
  }
}

/** Enough of a session's id to tell it from others. */
export const shortSid = (sid = ''): string => (sid.length > 12 ? `${sid.slice(0, 8)}…` : sid || '—');
