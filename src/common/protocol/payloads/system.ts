/*
 * Types notices, skill lists, system reports and the actions that can be taken on running work. A
 * client reads jobs, services, sub-agents and processes from a runtime block, then names one of
 * them in a `system_action`.
 */
import type { NoPayload } from '../payload.ts';
import type { RuntimeBlock, SystemOverview } from './system-info.ts';

export interface ServerNotice {
  title: string;
  body: string;
  type: string;
  time: string;
  taskId?: string;
  category?: string;
  priority?: string;
  channel?: string;
  source?: string;
}

export type SystemActionName =
  | 'kill_job'
  | 'stop_service'
  | 'kill_subagent'
  | 'stop_process'
  | 'restart_process'
  | 'restart';

export interface SystemActionResult {
  ok: boolean;
  action: string;
  id?: string;
  name?: string;
  parentSid?: string;
  /** Of a restart, as are the `warnings` about the proxy environment. */
  status?: 'restarting' | 'queued' | 'pending' | 'locked' | 'error';
  warnings?: readonly object[];
  error?: string;
}

export interface SystemOps {
  system_info: { scope?: 'runtime' | 'full' };
  /**
   * One shape serves all actions, so the compiler does not check that `id`, `name` or `parentSid`
   * is given where an action needs it.
   */
  system_action: { action: SystemActionName; id?: string; name?: string; parentSid?: string; force?: boolean };
  skills_list: NoPayload;
}

export interface SkillListItem {
  name: string;
  description: string;
  sourceDir: string;
  category: string;
  enabled: boolean;
}

export interface SystemEvents {
  notify: ServerNotice;
  /**
   * `scope` tells the two apart: check for "full" before reading fields such as `skills`.
   */
  system_info: ({ scope: 'runtime' } & RuntimeBlock) | ({ scope: 'full' } & SystemOverview);
  system_action: SystemActionResult;
  system_runtime: RuntimeBlock;
  skills_list: { items: SkillListItem[]; maxInPrompt: number };
}
