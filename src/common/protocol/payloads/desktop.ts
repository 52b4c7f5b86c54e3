import type { NoPayload } from '../payload.ts';

export interface DesktopOps {
  /** The other fields depend on the action, and are the desktop host's to read. */
  desktop_support: { action: string } & Record<string, unknown>;
}

export interface DesktopEvents {
  desktop_changed: NoPayload;
  desktop_support: { ok: true; data: unknown } | { ok: false; error: string };
}
