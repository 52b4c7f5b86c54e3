import { asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';

const RAW_ERROR_MAX = 200;
/** As much of a web page as is read for what it says. */
const PAGE_HEAD = 4000;

/** The market said no. Its message is ready to show; `status` tells a refused key from any other failure. */
export class ServiceError extends Error {
  readonly status: number;
  readonly data: JsonObject;
  readonly code: string;

  constructor(status: number, data: JsonObject, t: Translate) {
    const detail = extractErrText(data);
    super(
      status >= 500
        ? t('web.marketServerError', { error: detail || `HTTP ${status}` })
        : detail || t('web.marketHttpError', { status }),
    );
    this.status = status;
    this.data = data;
    this.code = asText(data.code) || asText(asRecord(data.error).code) || asText(data.errorCode);
  }
}

export function hasStatus(error: unknown, ...statuses: number[]): error is ServiceError {
  return error instanceof ServiceError && statuses.includes(error.status);
}

export function extractErrText(data: JsonObject): string {
  const error = data.error ?? data.message;
  if (typeof error !== 'object' || error === null) return asText(error);
  const fields = asRecord(error);
  return asText(fields.message || fields.error || fields.detail || fields.msg) || JSON.stringify(error);
}

/** A body that is no JSON, such as a proxy's error page, is taken for an error text. */
export function parseAnswer(text: string): JsonObject {
  const parsed = text ? parseJson(text) : {};
  return parsed === undefined ? { error: plainText(text).slice(0, RAW_ERROR_MAX) } : asRecord(parsed);
}

/** What a web page says in its title, or else at its beginning. Any other text stays as it is. */
function plainText(text: string): string {
  const page = text.slice(0, PAGE_HEAD);
  if (!/^\s*<[!a-z]/i.test(page)) return text;
  const title = /<title>([^<]+)/i.exec(page)?.[1] ?? page.replace(/<[^<>]*>/g, ' ');
  return title.replace(/\s+/g, ' ').trim() || 'HTML';
}

export function unwrapApiData(answer: JsonObject): JsonObject {
  return isRecord(answer.data) ? answer.data : answer;
}
