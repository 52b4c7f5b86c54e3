import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { asList, asNumber, asRecord, asTexts, isRecord, type JsonObject } from '../../../common/json.ts';
import { shotPath } from '../../../common/shot-names.ts';
import { callHook, NAV_TIMEOUT_MS, type ShellTab } from './shell-tab.ts';

const MAX_EXTERNAL_URLS = 10;
const SHOT_SCALE = 2;

/** The number of the tab's latest request. Later ones have higher numbers. */
export function requestBaseline({ sessions, targetId }: ShellTab): number {
  return sessions.listRequests(targetId, { all: true }).at(-1)?.id ?? 0;
}

/** The page knows only of the outside requests that completed. The browser also saw those that hang or failed. */
export async function withExternalRequests(tab: ShellTab, result: JsonObject, baseline: number): Promise<JsonObject> {
  const seen = tab.sessions
    .listRequests(tab.targetId, { all: true })
    .filter(({ id, url }) => id > baseline && /^https?:/i.test(url) && URL.parse(url)?.origin !== tab.origin)
    .map(({ url }) => url.slice(0, 300));
  if (seen.length === 0) return result;

  const external = [...new Set([...asTexts(asRecord(result.network).external), ...seen])].slice(0, MAX_EXTERNAL_URLS);
  const merged = { ...result, network: { external } };
  // The page words the warning, in its language. The list speaks for itself if it cannot.
  const warning = await callHook(tab, '__ostrelVerifyExternalWarning', [external]).catch(() => null);
  if (!isRecord(warning)) return merged;
  const warnings = asList(result.warnings);
  const at = warnings.findIndex((known) => asRecord(known).code === 'RUNTIME_EXTERNAL_REQUEST');
  return { ...merged, warnings: at < 0 ? [...warnings, warning] : warnings.with(at, warning) };
}

/** Has the browser render the rectangle that the page reported, and stores the picture in the workspace. */
export async function captureShot({ sessions, targetId }: ShellTab, rect: JsonObject, workspace: string, app: string) {
  const [x, y] = [Math.max(0, asNumber(rect.x)), Math.max(0, asNumber(rect.y))];
  const side = (length: unknown) => Math.max(1, Math.round(asNumber(length)));
  const [width, height] = [side(rect.width), side(rect.height)];
  const { data } = await sessions.sendToTab(
    'Page.captureScreenshot',
    { format: 'png', clip: { x, y, width, height, scale: SHOT_SCALE }, captureBeyondViewport: false },
    { targetId, timeoutMs: NAV_TIMEOUT_MS },
  );
  if (!data) throw new Error('empty screenshot');

  const bytes = Buffer.from(data, 'base64');
  const unique = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
  const path = shotPath(app, `${unique}.png`);
  mkdirSync(dirname(join(workspace, path)), { recursive: true });
  writeFileSync(join(workspace, path), bytes);
  return {
    via: 'cdp',
    path,
    width: width * SHOT_SCALE,
    height: height * SHOT_SCALE,
    bytes: bytes.length,
    mime: 'image/png',
  };
}
