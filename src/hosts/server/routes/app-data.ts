/*
 * Stores, reads and deletes small JSON values over HTTP, each in its own file under the web
 * folder. App and key are checked once, before the method is looked at, and the resulting path
 * serves all methods.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { tolerating } from '../../../common/errors.ts';
import { parseJson } from '../../../common/json.ts';
import { writeJson } from '../../../platform/foundation/json-file.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { Core } from '../core.ts';
import { HttpError, notFound, readJsonBody, sendJson, type Exchange } from '../http/answers.ts';

/**
 * One letter or digit, then up to 63 more characters. No slash can pass, and `..` fails at its
 * first character, so the path stays below `appdata`.
 */
const SAFE_KEY = /^[A-Za-z0-9][\w.-]{0,63}$/;

function appdataFile(paths: Paths, app: string, key: string): string | undefined {
  return SAFE_KEY.test(app) && SAFE_KEY.test(key) ? join(paths.web, 'appdata', app, `${key}.json`) : undefined;
}

/** `/api/appdata/<app>/<key>`: one JSON value for each app and key. The shell keeps its own under the app "os". */
export async function handleAppData(
  { paths, settings }: Core,
  { req, res }: Exchange,
  app: string,
  key: string,
): Promise<void> {
  const file = appdataFile(paths, app, key);
  if (!file) throw new HttpError(400, 'invalid app/key');

  if (req.method === 'GET') {
    // A missing file reads as null with status 200. Other read errors are passed on, and content
    // that does not parse gives 500.
    const value = parseJson(tolerating(['ENOENT'], () => readFileSync(file, 'utf8')) ?? 'null');
    if (value === undefined) throw new HttpError(500, 'invalid json');
    return sendJson(res, 200, value);
  }
  if (req.method === 'PUT') {
    if (!writeJson(file, await readJsonBody(req)))
      throw new HttpError(507, settings.t('web.diskFullBody', { path: file }));
  } else if (req.method === 'DELETE') {
    // With `force`, deleting a value that is not there succeeds too.
    rmSync(file, { force: true });
  } else {
    throw notFound();
  }
  sendJson(res, 200, { ok: true });
}
