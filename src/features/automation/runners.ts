import type { HookPayload } from '../../common/hook.ts';
import type { TaskTrigger } from '../../common/task.ts';

// Only a running web server can run tasks and hooks. It lends that ability to the tools of its process.

export interface TaskRunner {
  isBusy(): boolean;
  /** Completes when the run has ended. Fails only for an unknown id, or while another task runs. */
  runNow(id: string, options?: { trigger?: TaskTrigger }): Promise<void>;
  /** Tells the clients that the stored tasks have changed. */
  notifyChanged?(): void;
}

export interface HookRunner {
  isBusy?(): boolean;
  runningId?(): string | null;
  runNow?(id: string, options?: { payload?: HookPayload }): Promise<{ ok: boolean; summary: string; ms: number }>;
  /** Tells the clients that the stored hooks have changed. */
  notifyChanged?(): void;
}

let taskRunner: TaskRunner | null = null;
let hookRunner: HookRunner | null = null;

export const getTaskRunner = () => taskRunner;
export const getHookRunner = () => hookRunner;

export function setTaskRunner(runner: TaskRunner | null): void {
  taskRunner = runner;
}

export function setHookRunner(runner: HookRunner | null): void {
  hookRunner = runner;
}
