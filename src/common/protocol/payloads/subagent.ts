export interface SubagentEvents {
  /** `sid` is the sub-agent's own session, for those who are looking at it. */
  subagent_progress: { sid: string; phase: string; name: string };
}
