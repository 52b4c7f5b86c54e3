import type { TaskRecord } from '../../task.ts';
import type { NoPayload } from '../payload.ts';

export interface TaskOps {
  task_list: NoPayload;
  /** With the `id` of a stored task, that task is changed. */
  task_save: { task: Partial<TaskRecord> };
  task_remove: { id: string };
  task_run: { id: string };
}

export interface TaskEvents {
  tasks: { items: TaskRecord[]; runningId: string | null };
  task_saved: { task: TaskRecord };
  task_removed: { id: string };
  task_started: { id: string };
}
