import type { ToolContext } from '../../../agent/tools/context.ts';
import type { ToolResult } from '../../../agent/tools/result.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { DesktopPlatform } from '../driver/adapter.ts';
import type { Rpc } from '../driver/protocol.ts';
import { DesktopError, ERR } from '../errors.ts';
import type { DesktopSessions, GetDesktopConfig } from '../sessions.ts';

/** The desktop as one tool call sees it. */
export interface Desk {
  sessions: DesktopSessions;
  platform: DesktopPlatform | undefined;
  config: ReturnType<GetDesktopConfig>;
  t: Translate;
  ctx: ToolContext;
  /** The application last seen in front, and when. It outlives the call. */
  front: { app: string; at: number };
  resolveRef: DesktopSessions['resolveRef'];
  /** Bound to the call's abort signal. */
  rpc: Rpc;
}

/** The fields of a step pass no schema, so an action reads its arguments as outside data. */
export type Action = (args: JsonObject, desk: Desk) => Promise<ToolResult>;

/** The application that the arguments name, else the target; empty when there is neither. */
export function namedApp({ app }: JsonObject, { sessions }: Desk): string {
  return (asText(app) || sessions.getTarget()).trim();
}

export function requireApp(args: JsonObject, desk: Desk): string {
  const app = namedApp(args, desk);
  if (!app) throw new DesktopError(ERR.APP_NOT_FOUND, desk.t('desktopTool.noTarget'));
  return app;
}
