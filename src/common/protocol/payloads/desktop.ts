import type { OpenPayload } from '../payload.ts';

export interface DesktopOps {
  desktop_support: OpenPayload;
}

export interface DesktopEvents {
  desktop_changed: OpenPayload;
  desktop_support: OpenPayload;
}
