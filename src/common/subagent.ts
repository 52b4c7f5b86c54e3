type SubagentStatus = 'running' | 'done' | 'error' | 'killed' | 'aborted';

/** A sub-agent at one moment. */
export interface SubagentSnapshot {
  /** The id of the child's session. */
  id: string;
  name: string;
  dir: string;
  model: string;
  status: SubagentStatus;
  sessionId: string;
  startedAt: number;
  /** 0 while it runs. */
  endedAt: number;
  ms: number;
  /** The child's report, whole. */
  result: string;
  error: string;
}
