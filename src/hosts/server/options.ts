import type { Config } from '../../common/config.ts';
import type { PermRequest } from '../../common/protocol/payloads/invoke.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { PerformRestart } from '../../platform/foundation/restart/restarter.ts';
import type { DesktopProfile } from '../../platform/llm/gateway/desktop-profile.ts';

/** The desktop host's update and support service. */
export interface DesktopSupport {
  status(): { update: { phase: string }; buildChannel: string; kernelVersion: string };
  /** Carries out a `desktop_support` op; feedback drafts are kept for each `client`. Its failures carry a `code`. */
  handle(client: object, request: Record<string, unknown>): unknown;
}

export interface WebServerOptions {
  config: Config;
  paths: Paths;
  logger: Logger;
  /** Each of these three wins over the configuration's `web` section, and is then shown as locked. */
  host?: string;
  port?: number;
  token?: string;
  /** The token that the server before a restart had generated. It is used in place of generating another. */
  inheritedToken?: string;
  /** Its presence is what "desktop mode" means. */
  desktopProfile?: DesktopProfile;
  desktopSupport?: DesktopSupport;
  /** The desktop host's permission dialog. `signal` fires when the server stops waiting for the answer. */
  desktopConfirm?: (request: PermRequest & { signal: AbortSignal }) => Promise<unknown>;
  /** Without it the server cannot restart itself. */
  performRestart?: PerformRestart;
}
