import type { Size } from './window.ts';

export interface IconCell {
  col: number;
  row: number;
}

/** Item key (an app id, "folder:<id>" or "file:<id>") to its place in the grid. */
export type IconPositionMap = Record<string, IconCell>;

export interface DesktopFolder {
  id: string;
  name: string;
  items: string[];
  createdAt: number;
  mtime: number;
}

export interface FileShortcut {
  id: string;
  path: string;
  dir: boolean;
  /** This and the times are read from the target after loading, and never stored. */
  size?: number;
  mtime?: number;
  installedAt?: number;
}

/** What the properties panel shows of an app or a file shortcut. */
export interface AppProperties {
  kind: 'user' | 'builtin' | 'file';
  id: string;
  title: string;
  icon: string;
  logoUrl: string;
  dir: string;
  svgIcon?: string;
  svgTint?: string;
  description?: string;
  installedAt?: number;
  updatedAt?: number;
  window?: Size | null;
  enabled?: boolean;
  version?: string;
  marketId?: string;
  source?: 'app' | 'mivo';
  submittable?: boolean;
  isDir?: boolean;
  missing?: boolean;
  size?: number;
  mtime?: number;
}

/** An upload in the transfers panel. */
export interface Transfer {
  id: number;
  name: string;
  loaded: number;
  total: number;
  status: 'active' | 'done' | 'cancelled' | 'failed';
  abort: () => void;
}

export interface FeedbackDraft {
  open: boolean;
  busy: boolean;
  error: string;
  description: string;
  /** JPEG bytes in base64. */
  images: { mime: 'image/jpeg'; data: string }[];
  diagnostics: boolean;
  /** The report as it would be sent, kept for copying when the host has nowhere to send it. */
  preview: { id: string; payload: unknown; destination: string } | null;
}

/** The dictation that the voice overlay shows. */
export interface VoiceState {
  status: 'connecting' | 'listening' | 'error';
  partial: string;
  text: string;
  error: string;
  /** The key that started the dictation, if one did. */
  hotkey: string;
}
