import { errorMessage } from '../../../common/errors.ts';
import { isRecord, type JsonObject } from '../../../common/json.ts';
import { extractErrText, hasStatus } from './answers.ts';
import type { MarketService } from './api.ts';

export interface SearchQuery {
  q?: string;
  category?: string;
  page?: number | string;
  publishProvider?: string;
}

export interface KeyVerdict {
  ok: boolean;
  /** The market refused the key. A network or server failure never says so. */
  invalid: boolean;
  error?: string;
}

export type Catalogue = ReturnType<typeof createCatalogue>;

/** The calls that only read. Their answers are handed on as the market sent them. */
export function createCatalogue({ api, requireKey }: MarketService) {
  function search({ q, category, page, publishProvider }: SearchQuery = {}): Promise<JsonObject> {
    const given = Object.entries({ q, category, page }).filter(([, value]) => value);
    const query = new URLSearchParams(given.map(([name, value]): [string, string] => [name, String(value)])).toString();
    return api(query ? `/apps?${query}` : '/apps', { authMode: 'optional', publishProvider });
  }

  /** Null when the market has no such app. */
  async function get(id: string, publishProvider?: string, signal?: AbortSignal): Promise<JsonObject | null> {
    try {
      const answer = await api(`/apps/${encodeURIComponent(id)}`, { authMode: 'optional', publishProvider, signal });
      return isRecord(answer.app) ? answer.app : answer;
    } catch (error) {
      if (hasStatus(error, 404)) return null;
      throw error;
    }
  }

  const mine = (publishProvider?: string) => api('/me/apps', { authMode: 'required', publishProvider });

  async function verifyKey(publishProvider?: string): Promise<KeyVerdict> {
    requireKey(publishProvider);
    try {
      const answer = await mine(publishProvider);
      // A server that is no market may answer every request with its own page, and status 200.
      return answer.error ? { ok: false, invalid: false, error: extractErrText(answer) } : { ok: true, invalid: false };
    } catch (error) {
      return { ok: false, invalid: hasStatus(error, 401, 403), error: errorMessage(error) };
    }
  }

  return { search, get, mine, verifyKey };
}
