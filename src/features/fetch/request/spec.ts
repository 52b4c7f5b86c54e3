/*
 * Turns a call's loose arguments into complete request specs and builds the headers to send.
 * Settings are layered: built-in defaults, then the call's own arguments, then each item of
 * `requests`, with readSettings applied at both steps. A setting that is not allowed comes back as
 * a message instead of an exception, and normalizeRequests passes it on as `err`. The request
 * limit is read from configuration.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { asNumber, asRecord, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import { BROWSER_HEADERS, BROWSER_UA, secFetchHeaders } from '../../../platform/net/browser-identity.ts';
import { FETCH_FORMATS, type FetchArgs, type FetchFormat, REDIRECT_MODES } from '../fetch-parameters.ts';

const FETCH_METHODS = ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE', 'OPTIONS'] as const;
const FETCH_DEFAULT_TIMEOUT = 30_000;
const FETCH_MAX_REQUESTS = 20;

export interface FetchRequestSpec {
  /** As the caller wrote it. */
  url: string;
  method: (typeof FETCH_METHODS)[number];
  /** The caller's own, without the browser's. */
  headers: Record<string, string>;
  user_agent?: string;
  body?: string;
  timeout: number;
  redirect: (typeof REDIRECT_MODES)[number];
  format: FetchFormat;
  include_headers: boolean;
  save_to?: string;
  refresh: boolean;
}

export type RequestSettings = Omit<FetchRequestSpec, 'url'>;

type Texts = Pick<ToolContext, 't'>;

export const DEFAULT_SETTINGS: RequestSettings = {
  method: 'GET',
  headers: {},
  timeout: FETCH_DEFAULT_TIMEOUT,
  redirect: 'follow',
  format: 'text',
  include_headers: true,
  refresh: false,
};

/** Names compare without regard to case, and the later spelling is the one sent. */
function overlay(...layers: JsonObject[]): Record<string, string> {
  // Null and undefined values are dropped before merging, so a later layer cannot remove an
  // earlier header by setting it to null.
  const headers = layers.flatMap((layer) => Object.entries(layer)).filter(([, value]) => value != null);
  // Keyed by lower-case name: `Accept` in one layer and `accept` in a later one leave a single
  // header, spelled `accept`, with the later value.
  const byName = new Map(headers.map(([name, value]) => [name.toLowerCase(), [name, asText(value)] as const]));
  return Object.fromEntries(byName.values());
}

/**
 * Text is sent as given and anything else as JSON, so an object with a = 1 becomes {"a":1}. Null
 * counts as no body, which lets the base's body apply.
 */
function bodyText(body: unknown): string | undefined {
  if (body == null) return undefined;
  return typeof body === 'string' ? body : JSON.stringify(body);
}

/** `base` with what `given` says about it, or the message for a setting that is not allowed. */
export function readSettings(given: JsonObject, base: RequestSettings, { t }: Texts): RequestSettings | string {
  const method = asText(given.method).toUpperCase() || base.method;
  const format = asText(given.format) || base.format;
  const redirect = asText(given.redirect) || base.redirect;
  if (!isOneOf(FETCH_METHODS, method)) return t('builtin.fetchBadMethod', { method });
  if (!isOneOf(FETCH_FORMATS, format)) return t('builtin.fetchBadFormat', { format });
  if (!isOneOf(REDIRECT_MODES, redirect)) return t('builtin.fetchBadRedirect', { redirect });
  // Zero, a negative number or NaN fails the comparison below and keeps the base's timeout.
  const timeout = asNumber(given.timeout);
  return {
    method,
    format,
    redirect,
    headers: overlay(base.headers, asRecord(given.headers)),
    user_agent: asText(given.user_agent ?? base.user_agent),
    body: bodyText(given.body) ?? base.body,
    timeout: timeout > 0 ? timeout : base.timeout,
    include_headers: (given.include_headers ?? base.include_headers) !== false,
    save_to: asText(given.save_to ?? base.save_to),
    refresh: (given.refresh ?? base.refresh) === true,
  };
}

/** The requests of one call, in the order of its arguments. */
export function normalizeRequests(args: FetchArgs, ctx: Texts): { list: FetchRequestSpec[] } | { err: string } {
  const defaults = readSettings(args, DEFAULT_SETTINGS, ctx);
  if (typeof defaults === 'string') return { err: defaults };
  const { url, urls, requests } = args;
  // Counts the modes that are present, and an empty array is present too: `url` together with an
  // empty `urls` is refused as mixed.
  if ([url, urls, requests].filter(Boolean).length > 1) return { err: ctx.t('builtin.fetchMixModes') };

  const list: FetchRequestSpec[] = [];
  if (url) list.push({ ...defaults, url });
  // One name cannot serve several downloads.
  for (const each of urls ?? []) list.push({ ...defaults, url: each, save_to: undefined });
  for (const item of requests ?? []) {
    if (!item.url) return { err: ctx.t('builtin.fetchNeedUrl') };
    // The call's own settings serve as the base here, so an item overrides only what it names, and
    // its headers are merged with the call's instead of replacing them.
    const settings = readSettings(item, defaults, ctx);
    if (typeof settings === 'string') return { err: settings };
    list.push({ ...settings, url: item.url });
  }
  return list.length > 0 ? { list } : { err: ctx.t('builtin.fetchNeedUrl') };
}

/** How many requests one call may make. */
export function fetchMaxRequests({ getConfig }: Pick<ToolContext, 'getConfig'>): number {
  // Only a positive whole number is accepted; 0, -1 or 2.5 falls back to 20.
  const limit = asNumber(getConfig?.().fetch.maxRequests);
  return Number.isInteger(limit) && limit > 0 ? limit : FETCH_MAX_REQUESTS;
}

/** A browser's headers with the caller's laid over them. */
export function buildFetchHeaders({ method, headers, user_agent, url }: FetchRequestSpec): Record<string, string> {
  // An address that does not parse gives no origin, and overlay then drops the undefined Referer.
  const origin = URL.parse(url)?.origin;
  const identity = { 'User-Agent': BROWSER_UA, Referer: origin && `${origin}/` };
  // Later layers win: the caller's headers override the browser's, and a non-empty `user_agent`
  // overrides even a User-Agent among those headers. An empty one becomes null, so it is dropped
  // and replaces nothing.
  return overlay(BROWSER_HEADERS, secFetchHeaders(method), identity, headers, { 'User-Agent': user_agent || null });
}
