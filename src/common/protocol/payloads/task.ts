import type { OpenPayload } from '../payload.ts';

export interface TaskOps {
  task_list: OpenPayload;
  task_save: OpenPayload;
  task_remove: OpenPayload;
  task_run: OpenPayload;
}

export interface TaskEvents {
  tasks: OpenPayload;
  task_saved: OpenPayload;
  task_removed: OpenPayload;
  task_started: OpenPayload;
}
