export const PROCESS_KINDS = ['job', 'app', 'runtime', 'mcp', 'driver', 'browser', 'live', 'subagent', 'asr'] as const;

type ProcessKind = (typeof PROCESS_KINDS)[number];

/** A long-lived process, or an activity like one, as the system app shows it. */
export interface ProcessView {
  id: string;
  kind: ProcessKind;
  title: string;
  role: string;
  pid: number | null;
  /** In its creator's own words: "running", "idle", "exited", "stopping", "error". */
  status: string;
  startAt: number;
  /** 0 until it has ended. */
  endAt: number;
  canStop: boolean;
  canRestart: boolean;
  meta: Record<string, unknown>;
}
