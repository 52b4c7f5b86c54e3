/** How a task or hook has fared so far. Times are milliseconds since the epoch. */
export interface RunState {
  createdAt: number;
  /** Start of the latest run; 0 when there has been none. */
  lastRun: number;
  lastStatus: '' | 'ok' | 'error';
  lastSummary: string;
  /** Failed runs in a row. */
  failCount: number;
}

/** A prompt that the server runs unattended at the times its schedule names. */
export interface TaskRecord extends RunState {
  id: string;
  name: string;
  schedule: string;
  prompt: string;
  enabled: boolean;
  notify: boolean;
  /** "desktop" and names of channel plugins. Older records lack the list and are announced everywhere. */
  notifyChannels?: string[];
  /** Knowledge bases bound to the task's session. */
  knowledge?: string[];
}

export type TaskTrigger = 'cron' | 'manual' | 'tool' | 'cli';

export type TaskNotify = { mode: 'off' } | { mode: 'legacy' } | { mode: 'channels'; channels: string[] };

/** Where a task's result is announced. */
export function resolveTaskNotify(
  task: Partial<Pick<TaskRecord, 'notify' | 'notifyChannels'>> | null | undefined,
): TaskNotify {
  if (!task || task.notify === false) return { mode: 'off' };
  const channels = task.notifyChannels;
  if (!Array.isArray(channels)) return { mode: 'legacy' };
  return channels.length > 0 ? { mode: 'channels', channels } : { mode: 'off' };
}
