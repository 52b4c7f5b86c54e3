import { errorMessage } from '../../../common/errors.ts';
import { isKessamRequestUrl } from '../../foundation/gateway-preset.ts';
import { tEnglish, type Translate } from '../../foundation/i18n/i18n.ts';
import type { ApiType } from '../../../common/config.ts';
import { extractApiError, type ApiErrorBody } from './api-error-body.ts';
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

  constructor(lines: readonly (string | false | undefined)[], fields: LLMErrorFields, options?: ErrorOptions) {
    super(lines.filter(Boolean).join('\n'), options);
    Object.assign(this, fields);
  }
}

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
  t = tEnglish,
  ...call
}: FailedCall & { status: number; body?: string }): LLMError {
  return providerError({ ...call, t }, t('llm.httpFailedTitle', { status }), extractApiError(body), status);
}

/** For an error event in a stream that began with status 200. The event itself may say what the status should have been. */
export function llmStreamError({ body, t = tEnglish, ...call }: FailedCall & { body: string }): LLMError {
  const parsed = extractApiError(body);
  const status = /^[45]\d\d$/.test(parsed.code) ? Number(parsed.code) : STATUS_OF_CODE.get(parsed.code);
  return providerError({ ...call, t }, t('llm.streamFailedTitle'), parsed, status);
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
  status: number | undefined,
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
  const retriable = status !== undefined && (status === 429 || status === 408 || status >= 500);
  return new LLMError(lines, { provider, api, model, scene, retriable, status, code, requestId });
}

/** The further lines of an indented body would pass for summary lines. */
function oneLine(text: string): string {
  return text
    .split('\n')
    .map((line) => line.trim())
    .join(' ');
}
