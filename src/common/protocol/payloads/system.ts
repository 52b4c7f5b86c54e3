import type { OpenPayload } from '../payload.ts';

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

export interface SystemOps {
  system_info: OpenPayload;
  system_action: OpenPayload;
  skills_list: OpenPayload;
}

export interface SystemEvents {
  notify: ServerNotice;
  system_info: OpenPayload;
  system_action: OpenPayload;
  system_runtime: OpenPayload;
  skills_list: OpenPayload;
}
