import { errorMessage } from '../../../common/errors.ts';
import { isKessamRequestUrl } from '../../foundation/gateway-preset.ts';
import { tEnglish, type Translate } from '../../foundation/i18n/i18n.ts';
import { maskProviderKeys } from '../../foundation/log/redaction.ts';
import type { ApiType } from '../../../common/config.ts';
import { extractApiError, type ApiErrorBody } from './api-error-body.ts';
import { sizeComplaint } from './complaints.ts';
import { localizeKessamMessage, type GatewayScene } from './gateway-messages.ts';

/** "generic" is a gateway failure that we have no words for, "other" one of any other provider. */
export type ErrorScene = GatewayScene | 'generic' | 'other' | 'network';

interface FailedCall {
  provider: string;
  api: ApiType;
  model: string;
  url?: string;
  t?: Translate;
}

type LLMErrorFields = Omit<LLMError, keyof Error>;

/** A failed model call. Its message is fit to be shown: summary lines, then detail lines that begin with "- ". */
export class LLMError extends Error {
  override name = 'LLMError';
  declare readonly provider: string;
  declare readonly api: ApiType;
  declare readonly model: string;
  declare readonly scene: ErrorScene;
  /** Another attempt may well succeed. */
  declare readonly retriable: boolean;
  declare readonly status?: number;
  declare readonly code?: string;
  declare readonly requestId?: string;
  /** The provider's own words, as far as they matter. */
  declare readonly said?: string;
  /** How long the provider asks us to wait before another attempt. */
  declare readonly retryAfterMs?: number;
  /** The conversation is too long for the model. */
  declare readonly tooLong?: boolean;

  constructor(lines: readonly (string | false | undefined)[], fields: LLMErrorFields, options?: ErrorOptions) {
    // Some servers repeat the key that they refuse, and the message is stored with the conversation.
    super(maskProviderKeys(lines.filter(Boolean).join('\n')), options);
    Object.assign(this, fields);
  }
}

const SAID_CHARS = 4000;

/** The statuses behind the error types that providers name inside a stream. */
const STATUS_OF_CODE = new Map([
  ['rate_limit_error', 429],
  ['api_error', 500],
  ['server_error', 500],
  ['overloaded_error', 529],
]);

export function llmHttpError({
  status,
  body,
  retryAfterMs,
  t = tEnglish,
  ...call
}: FailedCall & { status: number; body?: string; retryAfterMs?: number }): LLMError {
  const title = t('llm.httpFailedTitle', { status });
  return providerError({ ...call, t }, title, extractApiError(body), { status, retryAfterMs });
}

/** For an error event in a stream that began with status 200. The event itself may say what the status should have been. */
export function llmStreamError({ body, t = tEnglish, ...call }: FailedCall & { body: string }): LLMError {
  const parsed = extractApiError(body);
  const status = /^[45]\d\d$/.test(parsed.code) ? Number(parsed.code) : STATUS_OF_CODE.get(parsed.code);
  const overloaded = /overloaded/i.test(parsed.raw) ? 529 : undefined;
  return providerError({ ...call, t }, t('llm.streamFailedTitle'), parsed, { status: status ?? overloaded });
}

/** For an answer that holds nothing a model said. `body` is what came in its place; without any, a retry may help. */
export function llmEmptyAnswer({ body, t = tEnglish, ...call }: FailedCall & { body: string }): LLMError {
  const words = extractApiError(body);
  return providerError({ ...call, t }, t('llm.emptyAnswer'), words, { retriable: !words.raw });
}

export function llmNetworkError(call: FailedCall & { cause: unknown }): LLMError {
  return connectionError(call, 'llm.networkFailed', true);
}

/** For a connection that breaks after the headers. It is not tried again: the provider has taken the request on. */
export function llmConnectionLost(call: FailedCall & { cause: unknown }): LLMError {
  return connectionError(call, 'llm.connectionLost', false);
}

function connectionError(
  { provider, api, model, url, cause, t = tEnglish }: FailedCall & { cause: unknown },
  summary: 'llm.networkFailed' | 'llm.connectionLost',
  retriable: boolean,
): LLMError {
  const reason = cause ? errorMessage(cause) : '';
  const lines = [
    t(summary),
    t('llm.detailProvider', { provider, api }),
    t('llm.detailModel', { model }),
    url && t('llm.detailUrl', { url }),
    reason && `- ${reason}`,
  ];
  return new LLMError(lines, { provider, api, model, scene: 'network', retriable }, { cause });
}

function providerError(
  { provider, api, model, url = '', t }: FailedCall & { t: Translate },
  title: string,
  { message, code, requestId, raw }: ApiErrorBody,
  { status, retriable = isPassing(status), ...more }: Partial<Pick<LLMError, 'status' | 'retriable' | 'retryAfterMs'>>,
): LLMError {
  const fromGateway = isKessamRequestUrl(url);
  const { summary, scene } = fromGateway
    ? (localizeKessamMessage({ status, message, url }, t) ?? {
        summary: t('llm.genericRetry'),
        scene: 'generic' as const,
      })
    : { summary: `⚠️ ${title}`, scene: 'other' as const };
  const lines = [
    summary,
    fromGateway ? `- ${title}` : message || t('llm.emptyBody'),
    t('llm.detailProvider', { provider, api }),
    t('llm.detailModel', { model }),
    code && t('llm.detailCode', { code }),
    requestId && t('llm.detailRequestId', { id: requestId }),
    url && t('llm.detailUrl', { url }),
    raw !== message && t('llm.detailRaw', { raw: oneLine(raw.slice(0, 1500)) }),
  ];
  const said = raw.slice(0, SAID_CHARS);
  const fields = { provider, api, model, scene, retriable, status, code, requestId, said, ...more };
  const tooLong = status === 413 || (status !== 429 && sizeComplaint(said) !== null);
  return new LLMError(lines, tooLong ? { ...fields, tooLong } : fields);
}

function isPassing(status = 0): boolean {
  return status === 429 || status === 408 || status >= 500;
}

/** The further lines of an indented body would pass for summary lines. */
function oneLine(text: string): string {
  return text
    .split('\n')
    .map((line) => line.trim())
    .join(' ');
}
