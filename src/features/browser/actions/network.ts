import type { Protocol } from 'devtools-protocol';
import { asText } from '../../../common/json.ts';
import { stampedName } from '../artifact-path.ts';
import type { Page } from '../input/page.ts';
import type { RequestRecord } from '../session/state.ts';
import { saveArtifact } from './artifacts.ts';
import type { Call } from './call.ts';

const LIST_LIMIT = 8000;
const INLINE_BODY_BYTES = 12_000;
const BODY_PREVIEW = 2000;
const BODY_TIMEOUT_MS = 15_000;
const COOKIE_LINES = 100;
const COOKIE_JSON_LIMIT = 20_000;
const TEXT_TYPE = /json|text|xml|html|javascript|ecmascript/i;

export async function network(call: Call): Promise<string> {
  const { args, sessions, t } = call;
  const op = args.op || 'list';
  if (op === 'body') return requestBody(call);
  if (op !== 'list') throw new Error(t('browserTool.badOp', { op }));
  const lines = sessions.listRequests(args.targetId, { all: args.full }).map(requestLine);
  return lines.join('\n').slice(0, LIST_LIMIT) || t('browserTool.noRequests');
}

function requestLine({ id, status, method, url, mimeType, size }: RequestRecord): string {
  const content = mimeType ? ` (${mimeType}${size ? `, ${size}B` : ''})` : '';
  return `[${id}] ${status ?? '…'} ${method} ${url}${content}`;
}

async function requestBody(call: Call): Promise<string> {
  const { args, sessions, page, t } = call;
  const request = sessions.findRequest(args.targetId, args.id);
  if (!request) throw new Error(t('browserTool.noSuchRequest', { id: asText(args.id) }));

  const { id, requestId, mimeType = '' } = request;
  const { bytes, base64Encoded } = await responseBody(page, requestId, BODY_TIMEOUT_MS);
  const isText = !base64Encoded || TEXT_TYPE.test(mimeType);
  if (isText && bytes.length <= INLINE_BODY_BYTES) return bytes.toString() || '(empty body)';

  const ext = /json/i.test(mimeType) ? 'json' : isText ? 'txt' : 'bin';
  const saved = `${bytes.length} bytes → ${saveArtifact(call, stampedName(`response-${id}`, ext), bytes)}`;
  return isText ? `${saved}\n${bytes.toString().slice(0, BODY_PREVIEW)}\n…(truncated)` : saved;
}

/** The body of a response, for as long as the browser holds it. */
export async function responseBody(page: Page, requestId: string, timeoutMs: number) {
  const { body, base64Encoded } = await page.send('Network.getResponseBody', { requestId }, timeoutMs);
  return { bytes: Buffer.from(body, base64Encoded ? 'base64' : 'utf8'), base64Encoded };
}

export async function cookies(call: Call): Promise<string> {
  const { args, page, t } = call;
  switch (args.op || 'get') {
    case 'get':
      return listCookies(call);
    case 'clear':
      await page.send('Network.clearBrowserCookies');
      return t('browserTool.cookiesCleared');
    case 'set':
      for (const cookie of args.cookies) {
        // The browser checks the record, and says what it lacks.
        await page.send('Network.setCookie', cookie as unknown as Protocol.Network.SetCookieRequest);
      }
      return t('browserTool.cookiesSet', { count: args.cookies.length });
    default:
      throw new Error(t('browserTool.badOp', { op: args.op }));
  }
}

/** The values are credentials, and are shown only on request. */
async function listCookies({ args, sessions, page, t }: Call): Promise<string> {
  const tab = await page.tab();
  const url = (await sessions.readLocation(tab, page)).url || tab.url;
  const { cookies: records } = await page.send('Network.getCookies', { urls: [url] });
  if (args.full) return JSON.stringify(records, null, 2).slice(0, COOKIE_JSON_LIMIT);

  const lines = records.slice(0, COOKIE_LINES).map((cookie) => {
    const flags = (['secure', 'httpOnly', 'session'] as const).filter((flag) => cookie[flag]);
    return [cookie.name, `domain=${cookie.domain}`, `path=${cookie.path}`, ...flags].join(' ');
  });
  return [t('browserTool.cookieSummary', { count: records.length }), ...lines].join('\n');
}
