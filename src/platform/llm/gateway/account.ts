/*
 * Asks the gateway who and what stands behind an API key. One entry point gathers profile, balance
 * and plan into a flat record for display, the other settles the account's user id. Both send
 * their requests one after another through `withGateway`, which supplies headers and a shared
 * deadline, and both turn a failed request into a result value.
 */
import type { AccountCredits, AccountPlan, AccountProfile, KessamAccount } from '../../../common/gateway-account.ts';
import { withDeadline } from '../deadline.ts';
import { LLM_APP_HEADERS } from '../http.ts';
import { asRecord, asTrimmed, isRecord, parseJson, type JsonObject } from '../../../common/json.ts';
import { accountURLForApiBase, beansURLForApiBase, creditsURLForApiBase, keyURLForApiBase } from './addresses.ts';

export interface AccountRequest {
  baseURL: string;
  apiKey: string;
  fetchImpl?: typeof fetch;
  /** For all requests of the call together. */
  timeoutMs?: number;
}

export type KessamIdentity =
  | { ok: true; userId: string; reason: '' }
  | { ok: false; userId: ''; reason: 'unauthorized' | 'missing_id' | 'network' };

type Get = (url: string) => Promise<{ ok: boolean; status: number; json?: unknown }>;

/** The gateway wraps some answers in `data` and not others. */
function payload(json: unknown): JsonObject {
  // When `data` is missing or no record, the fields are read from the top level instead.
  const { data } = asRecord(json);
  return isRecord(data) ? data : asRecord(json);
}

/**
 * Only text counts as an id: a numeric `user_id` gives "" and the next source is tried.
 */
const idText = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function amount(value: unknown): number | null {
  // `Number('')` is 0, so blank text has to become NaN first, or a missing balance would show as
  // zero. "12.5" gives 12.5, "n/a" gives null.
  const number = asTrimmed(value) ? Number(asTrimmed(value)) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

export function parseAccountPayload(json: unknown): AccountProfile {
  const body = payload(json);
  return {
    nickname: asTrimmed(body.nickname ?? body.name),
    avatarUrl: asTrimmed(body.avatar_url ?? body.avatarUrl),
    phone: asTrimmed(body.phone ?? body.phone_masked ?? body.phoneMasked),
    email: asTrimmed(body.email),
  };
}

export function parseCreditsPayload(json: unknown): AccountCredits {
  const body = payload(json);
  // `??` skips only null and undefined: an `available_balance` of "0" is the answer, even if
  // `total_credits` says "50".
  return {
    balance: amount(body.available_balance ?? body.total_credits ?? body.balance ?? body.available),
    balanceUpdatedAt: asTrimmed(body.updated_at ?? body.updatedAt ?? body.balance_updated_at),
  };
}

export function parseBeansPayload(json: unknown): AccountPlan {
  const body = payload(json);
  return {
    planName: asTrimmed(body.plan_name ?? body.planName ?? body.plan ?? body.package_name ?? body.package),
    planExpiresAt: asTrimmed(
      body.plan_expires_at ?? body.planExpiresAt ?? body.expires_at ?? body.expire_at ?? body.expired_at,
    ),
    remainingBeans: amount(body.remaining_beans ?? body.remainingBeans ?? body.beans ?? body.bean),
    showBeansInfo: body.show_beans_info === true || body.showBeansInfo === true,
  };
}

/**
 * Parts left out go through the same parsers as undefined, so a failed call has the same shape as
 * a full one.
 */
function toAccount(ok: boolean, status: number, account?: unknown, credits?: unknown, beans?: unknown): KessamAccount {
  return { ok, status, ...parseAccountPayload(account), ...parseCreditsPayload(credits), ...parseBeansPayload(beans) };
}

/** Runs requests with the key under one deadline. `get` throws only when the gateway does not answer. */
function withGateway<T>(
  { apiKey, fetchImpl = fetch, timeoutMs = 8000 }: AccountRequest,
  work: (get: Get) => Promise<T>,
) {
  const headers = { ...LLM_APP_HEADERS, Authorization: `Bearer ${apiKey.trim()}`, Accept: 'application/json' };
  return withDeadline(timeoutMs, undefined, (signal) =>
    work(async (url) => {
      const response = await fetchImpl(url, { headers, signal });
      const text = await response.text();
      // A refused request's body is not parsed. Without a parsed value `ok` is false whatever the
      // status, so a caller can see `ok: false` beside status 200.
      const json = response.ok ? parseJson(text) : undefined;
      return { ok: json !== undefined, status: response.status, json };
    }),
  );
}

/** Never fails: `ok` and `status` tell how it went, and a balance or plan that cannot be had stays empty. */
export async function fetchKessamAccount(request: AccountRequest): Promise<KessamAccount> {
  const { baseURL, apiKey } = request;
  // Status 0 means that no request was sent or that no answer came.
  if (!accountURLForApiBase(baseURL) || !apiKey.trim()) return toAccount(false, 0);
  return withGateway(request, async (get) => {
    const account = await get(accountURLForApiBase(baseURL));
    if (!account.ok) return toAccount(false, account.status);
    // Caught here, because the outer catch would throw away the profile already fetched. A refusal
    // needs no catch: its `json` is undefined.
    const credits = await get(creditsURLForApiBase(baseURL)).catch(() => null);
    const beans = await get(beansURLForApiBase(baseURL)).catch(() => null);
    return toAccount(true, account.status, account.json, credits?.json, beans?.json);
  }).catch(() => toAccount(false, 0));
}

/** The stable id of the account behind a key. A nickname or a masked phone number never serves as one. */
export function verifyKessamIdentity(request: AccountRequest & { exchangeUserId?: string }): Promise<KessamIdentity> {
  const { baseURL, exchangeUserId } = request;
  return withGateway(request, async (get): Promise<KessamIdentity> => {
    const account = await get(accountURLForApiBase(baseURL));
    if (!account.ok) return { ok: false, userId: '', reason: 'unauthorized' };
    // The key's address is asked only if the account names no id. If that request is refused,
    // `exchangeUserId` still gets its turn; if it gets no answer, the result is "network".
    const userId =
      idText(payload(account.json).user_id) ||
      idText(payload((await get(keyURLForApiBase(baseURL))).json).creator_user_id) ||
      idText(exchangeUserId);
    return userId ? { ok: true, userId, reason: '' } : { ok: false, userId: '', reason: 'missing_id' };
  }).catch(() => ({ ok: false, userId: '', reason: 'network' }));
}
