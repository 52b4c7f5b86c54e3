import type { OpenPayload } from '../payload.ts';

export interface ServiceOps {
  service_open: OpenPayload;
  service_send: OpenPayload;
  service_ctrl: OpenPayload;
  service_close: OpenPayload;
}

export interface ServiceEvents {
  service_opened: OpenPayload;
  service_data: OpenPayload;
  service_ctrl: OpenPayload;
  service_exit: OpenPayload;
  service_error: OpenPayload;
  service_pty_progress: OpenPayload;
}
