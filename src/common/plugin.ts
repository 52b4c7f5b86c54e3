import type { JsonObject } from './json.ts';

/** How far a channel plugin's credential wizard has come. */
export interface PluginSetupView {
  phase: 'starting' | 'waiting' | 'done' | 'error' | 'cancelled';
  /** The link to open or scan; empty unless waiting. */
  url: string;
  /** When the link expires, in milliseconds since the epoch; 0 before there is one. */
  expiresAt: number;
  error: string;
  /** What the plugin had to say on success, such as the account's name. */
  detail?: JsonObject | null;
  /** When the wizard began. */
  at?: string;
}

export type PluginSetupAction = 'start' | 'status' | 'cancel';

/** A channel plugin, as much of it as the agent is told. */
export interface PluginSummary {
  name: string;
  title: string;
  enabled: boolean;
  running: boolean;
  configured: boolean;
  /** "qr" when the plugin can be set up by scanning a code. */
  setupKind?: string;
  titleEn?: string;
  setup?: PluginSetupView | null;
}

/** A channel plugin, as the settings page lists it. */
export interface PluginListItem extends Required<PluginSummary> {
  /** It ships with the program. */
  official: boolean;
  error: string;
  /** The keys of its section that must be filled in. */
  required: string[];
  /** The number of paired chats. */
  paired: number;
  info: JsonObject | null;
}
