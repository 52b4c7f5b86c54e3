interface OnChannel {
  channelId: string;
}

/** A control message is the app's and its service's own affair, and travels as further fields of the frame. */
type Control = OnChannel & Record<string, unknown>;

interface Chunk extends OnChannel {
  data: string;
  encoding: 'b64' | 'utf8';
}

export interface ServiceOps {
  /** `name` is the id of the app that carries the service. */
  service_open: { name: string; args?: Record<string, unknown> };
  service_send: Chunk;
  service_ctrl: Control;
  service_close: OnChannel;
}

export interface ServiceEvents {
  service_opened: OnChannel & { name: string };
  service_data: Chunk;
  service_ctrl: Control;
  /** `code` is -1 when the service was stopped. */
  service_exit: OnChannel & { code: number; signal?: string; reason?: string };
  /** Without `channelId` it concerns every channel of the service. */
  /** `denied`: the user was asked and did not allow it. */
  service_error: Partial<OnChannel> & { name?: string; error: string; denied?: boolean };
  service_pty_progress: { name?: string; phase: string; message: string };
}
