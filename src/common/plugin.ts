/** How far a channel plugin's credential wizard has come. */
export interface PluginSetupView {
  phase: 'starting' | 'waiting' | 'done' | 'error' | 'cancelled';
  /** The link to open or scan; empty unless waiting. */
  url: string;
  /** When the link expires, in milliseconds since the epoch; 0 before there is one. */
  expiresAt: number;
  error: string;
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
}
