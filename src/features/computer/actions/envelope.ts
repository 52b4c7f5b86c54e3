import { ok, type ToolResult } from '../../../agent/tools/result.ts';
import type { Place } from '../driver/protocol.ts';
import { type Meta, NO_META } from '../driver/target.ts';
import type { DesktopSessions } from '../sessions.ts';

interface Body {
  files?: readonly string[];
  /** Lines of text; those that are empty or absent are left out. */
  extra?: readonly (string | undefined | false)[];
  snapshot?: string;
}

export function formatEnvelope({ app, window, files = [], extra = [], snapshot }: Place & Body): string {
  return [
    app && `app: ${app}`,
    window && `window: ${window}`,
    app && `platform: ${process.platform}`,
    files.length > 0 && 'files:',
    ...files.map((file) => `  - ${file}`),
    ...extra,
    snapshot && `\nsnapshot:\n${snapshot}`,
  ]
    .filter(Boolean)
    .join('\n')
    .trim();
}

/** Application and window are worth a line only when they differ from those last shown. */
function targetMeta(sessions: DesktopSessions, { app, window }: Place): Meta {
  const last = sessions.getLastMeta();
  const meta = { app: app || null, window: window ?? last.window };
  sessions.setLastMeta(meta);
  return meta.app === last.app && meta.window === last.window ? NO_META : meta;
}

/** The result of an action that took place in the target, unless another place is given. */
export function answer(
  sessions: DesktopSessions,
  body: Body,
  place: Place = { app: sessions.getTarget() },
): ToolResult {
  return ok(formatEnvelope({ ...targetMeta(sessions, place), ...body }));
}
