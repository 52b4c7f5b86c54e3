// Login through the system browser (RFC 8252) with a proof key (RFC 7636). The verifier stays in this process's
// memory, so a code that is intercepted on its way back is worthless.

import { createHash, randomBytes } from 'node:crypto';
import { errorMessage, isAbortError } from '../../../common/errors.ts';
import { EVENTS } from '../../foundation/log/events.ts';
import { withDeadline } from '../deadline.ts';
import { LLM_APP_HEADERS } from '../http.ts';
import { asRecord, asText, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import type { LLMLogger } from '../types.ts';
import { authURLsForApiBase } from './addresses.ts';

export interface PkcePair {
  verifier: string;
  challenge: string;
  method: typeof METHOD;
}

export interface BrowserAuthRequest {
  baseURL: string;
  callbackURL: string;
  challenge: string;
  /** What the new key is called in the gateway's console. */
  keyLabel?: string;
}

export interface CodeExchange {
  baseURL: string;
  code: string;
  verifier: string;
  fetchImpl?: typeof fetch;
  timeoutMs?: number;
  logger?: LLMLogger;
}

type FailureReason = 'bad_base' | 'code_required' | 'code_invalid' | 'http' | 'no_key' | 'network';

export type CodeExchangeResult =
  | { ok: true; apiKey: string; userId: string }
  | { ok: false; reason: FailureReason; status: number; message: string };

const METHOD = 'S256';

/** Mismatched, refused, unknown, used or expired: to the user they all mean starting over. */
const VOID_CODE_STATUSES = new Set([400, 401, 403, 404, 409, 410]);

const failure = (reason: FailureReason, status = 0, message = '') => ({ ok: false as const, reason, status, message });

export function createPkcePair(): PkcePair {
  const verifier = randomBytes(32).toString('base64url');
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url'), method: METHOD };
}

/** The page on which the user authorises this program; "" when no such address can be built. */
export function browserAuthURL({ baseURL, callbackURL, challenge, keyLabel }: BrowserAuthRequest): string {
  const url = URL.parse(authURLsForApiBase(baseURL)?.authorize ?? '');
  if (!url || !callbackURL || !challenge) return '';
  url.searchParams.set('callback_url', callbackURL);
  url.searchParams.set('code_challenge', challenge);
  url.searchParams.set('code_challenge_method', METHOD);
  if (keyLabel) url.searchParams.set('key_label', keyLabel.slice(0, 255));
  return url.href;
}

/** Trades the one-time code for an API key of the user's account. Never fails. */
export async function exchangeAuthCodeForApiKey(exchange: CodeExchange): Promise<CodeExchangeResult> {
  const urls = authURLsForApiBase(exchange.baseURL);
  if (!urls) return failure('bad_base');
  const code = exchange.code.trim();
  if (!code || !exchange.verifier) return failure('code_required');

  try {
    const request = { code, code_verifier: exchange.verifier, code_challenge_method: METHOD };
    const { ok, status, body } = await postJSON(urls.exchangeCode, request, exchange);
    if (!ok) return failure(VOID_CODE_STATUSES.has(status) ? 'code_invalid' : 'http', status, errorText(body));
    const data = asRecord(body.data);
    const apiKey = asText(body.key || data.key).trim();
    if (!apiKey) return failure('no_key', status, 'key missing in response');
    return { ok: true, apiKey, userId: asText(body.user_id || data.user_id) };
  } catch (error) {
    return failure('network', 0, isAbortError(error) ? 'timeout' : errorMessage(error));
  }
}

function errorText({ error, message }: JsonObject): string {
  const text = isRecord(error) ? asText(error.message) || asText(error.code) : asText(error) || asText(message);
  return text || 'exchange failed';
}

/** Both bodies are secrets, so only the address and the outcome are logged. */
function postJSON(url: string, request: object, { fetchImpl = fetch, timeoutMs = 10_000, logger }: CodeExchange) {
  const detail = { url, method: 'POST', kind: 'kessam_auth' };
  const headers = { ...LLM_APP_HEADERS, 'Content-Type': 'application/json', Accept: 'application/json' };
  const started = Date.now();
  logger?.info(EVENTS.fetch.request, detail);
  return withDeadline(timeoutMs, undefined, async (signal) => {
    try {
      const response = await fetchImpl(url, { method: 'POST', headers, body: JSON.stringify(request), signal });
      const body = asRecord(parseJson(await response.text()));
      logger?.info(EVENTS.fetch.response, { ...detail, status: response.status, ms: Date.now() - started });
      return { ok: response.ok, status: response.status, body };
    } catch (error) {
      logger?.warn(EVENTS.fetch.error, { ...detail, error: errorMessage(error) });
      throw error;
    }
  });
}
