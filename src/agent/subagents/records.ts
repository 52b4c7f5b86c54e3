import type { SubagentSnapshot } from '../../common/subagent.ts';

/** What a parent asks of a child. */
export interface SubagentSpec {
  task: string;
  name?: string;
  /** The directory it may write to, absolute or relative to the parent's workspace. */
  dir?: string;
  model?: string;
}

/** What a child is told about itself. */
export interface SubagentBrief {
  name: string;
  task: string;
  dir: string;
  depth: number;
  maxDepth: number;
}

export interface SubagentLimits {
  maxParallel: number;
  maxDepth: number;
}

export interface AwaitedChildren {
  children: SubagentSnapshot[];
  timedOut: boolean;
  notFound: boolean;
}

export interface KillResult {
  ok: boolean;
  notFound?: true;
  /** How the child had already ended. */
  status?: SubagentSnapshot['status'];
}

/** A fork that would exceed a limit. */
export class SubagentLimitError extends Error {
  readonly code: 'max_depth' | 'max_parallel';

  constructor(code: SubagentLimitError['code']) {
    super(code);
    this.code = code;
  }
}
