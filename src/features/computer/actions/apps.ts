import { fail, ok } from '../../../agent/tools/result.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { type Action, type Desk, namedApp } from './desk.ts';
import { answer } from './envelope.ts';
import { maybeObserve } from './snapshot.ts';

const FRONTMOST_TTL_MS = 2000;

export const listApps: Action = async (_args, { rpc, t }) => {
  const { apps = [] } = await rpc('apps', {});
  return ok(apps.map(({ name, pid }) => (pid ? `${name} (pid ${pid})` : name)).join('\n') || t('desktopTool.noApps'));
};

export const doOpen: Action = async (args, desk) => {
  const app = asText(args.app).trim();
  if (!app) return fail(desk.t('desktopTool.needApp'));
  const { name, note } = await desk.rpc('open', { app }, { timeoutMs: 30_000 });
  desk.sessions.setTarget(name || app);
  markFrontmost(desk);
  return answer(desk.sessions, { extra: [note], snapshot: await observeTarget(args, desk) });
};

export const doActivate: Action = async (args, desk) => {
  const app = namedApp(args, desk);
  if (!app) return fail(desk.t('desktopTool.needApp'));
  const { name, activated } = await desk.rpc('activate', { app });
  desk.sessions.setTarget(name || app);
  if (activated !== false) markFrontmost(desk);
  return answer(desk.sessions, { snapshot: await observeTarget(args, desk) });
};

export const doCloseApp: Action = async (args, desk) => {
  const app = namedApp(args, desk);
  if (!app) return fail(desk.t('desktopTool.needApp'));
  await desk.rpc('close_app', { app });
  if (app === desk.sessions.getTarget()) desk.sessions.setTarget('');
  return ok(desk.t('desktopTool.closed', { app }));
};

/** Sees to it that input goes to the target. Gives a warning when it could not. */
export async function ensureFrontmost(desk: Desk): Promise<string | undefined> {
  const { rpc, front } = desk;
  const app = desk.sessions.getTarget();
  if (!app || (front.app === app && Date.now() - front.at < FRONTMOST_TTL_MS)) return undefined;

  // A driver that cannot tell, or cannot raise the window, leads to the warning; the action goes ahead.
  const isInFront = () =>
    rpc('frontmost', {}, { timeoutMs: 5000 }).then(
      (frontmost) => namesMatch(asText(frontmost.app).toLowerCase(), app.toLowerCase()),
      () => false,
    );
  const raise = () =>
    rpc('activate', { app }, { timeoutMs: 12_000 }).then(
      ({ activated }) => activated !== false,
      () => false,
    );
  if (!(await isInFront()) && !(await raise())) return desk.t('desktopTool.focusWarning', { app });
  markFrontmost(desk);
  return undefined;
}

function namesMatch(one: string, other: string): boolean {
  return one !== '' && (one.includes(other) || other.includes(one));
}

function markFrontmost({ front, sessions }: Desk): void {
  front.app = sessions.getTarget();
  front.at = Date.now();
}

/** By the name that the driver gave, which the one asked for need not resemble. */
async function observeTarget(args: JsonObject, desk: Desk): Promise<string | undefined> {
  return (await maybeObserve({ ...args, app: desk.sessions.getTarget(), observe: args.observe ?? true }, desk))?.text;
}
