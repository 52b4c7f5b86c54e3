// The gateway fails in English and in its own terms. This turns that into one line the user can act on.

import { KESSAM_PRESET, matchedKessamRequestBase } from '../../foundation/gateway-preset.ts';
import type { MessageKey, Translate } from '../../foundation/i18n/i18n.ts';
import { consoleOriginForApiBase } from '../gateway/addresses.ts';
import { extractApiError } from './api-error-body.ts';

interface MessageRule {
  /** One status has to match as well as a needle; a list of them is enough by itself. */
  status?: number | readonly number[];
  needles: readonly string[];
  summary: MessageKey;
  action?: keyof typeof CONSOLE_LINKS;
  scene: string;
}

/** What the gateway says to a key that lacks its prefix. */
const KEY_PREFIX_REFUSAL = 'must start with sk-ks-';

const CONSOLE_LINKS = { credits: '/console/credits?topup=1', keys: '/console/keys' };

/** The first rule that matches wins. */
export const KESSAM_MESSAGE_MAP = [
  {
    status: 402,
    needles: ['Insufficient credits'],
    summary: 'llm.insufficientCredits',
    action: 'credits',
    scene: 'credits',
  },
  { needles: ['limit_remaining exhausted'], summary: 'llm.keyLimitExhausted', action: 'keys', scene: 'keyLimit' },
  { status: 401, needles: [KEY_PREFIX_REFUSAL], summary: 'llm.invalidKeyPrefix', action: 'keys', scene: 'keyPrefix' },
  {
    status: 401,
    needles: ['Invalid credentials', 'missing or invalid API key'],
    summary: 'llm.invalidCredentials',
    action: 'keys',
    scene: 'invalidKey',
  },
  {
    status: 403,
    needles: ['Management keys cannot access inference'],
    summary: 'llm.managementKey',
    action: 'keys',
    scene: 'managementKey',
  },
  { needles: ['workspace guardrail'], summary: 'llm.workspace', scene: 'workspace' },
  {
    status: 400,
    needles: ['no provider endpoint available', 'no provider endpoints configured'],
    summary: 'llm.noChannel',
    scene: 'noChannel',
  },
  { needles: ['maximum context length', 'context length'], summary: 'llm.contextLength', scene: 'contextLength' },
  { needles: ['safety checks'], summary: 'llm.safety', scene: 'safety' },
  { status: 429, needles: ['Rate limit exceeded'], summary: 'llm.rateLimit', scene: 'rateLimit' },
  {
    status: [408, 504, 524],
    needles: [
      'Infrastructure timeout while contacting upstream',
      'Upstream provider timed out',
      'timed out before responding',
      'Upstream infrastructure timed out',
    ],
    summary: 'llm.modelTimeout',
    scene: 'timeout',
  },
  { status: 413, needles: ['Request body too large', 'too large'], summary: 'llm.tooLarge', scene: 'tooLarge' },
  { status: 503, needles: ['temporarily unavailable'], summary: 'llm.busy', scene: 'busy' },
  { status: 529, needles: ['overloaded'], summary: 'llm.busy', scene: 'busy' },
  { status: 503, needles: ['No provider is configured on this gateway'], summary: 'llm.busy', scene: 'busy' },
] as const satisfies readonly MessageRule[];

export type GatewayScene = (typeof KESSAM_MESSAGE_MAP)[number]['scene'];

export interface GatewayExplanation {
  summary: string;
  /** The console page where the user can put it right; "" when there is none. */
  actionUrl: string;
  scene: GatewayScene;
}

function matches(rule: MessageRule, status: number, message: string): boolean {
  const worded = rule.needles.some((needle) => message.includes(needle));
  if (typeof rule.status === 'object') return worded || rule.status.includes(status);
  return worded && (rule.status ?? status) === status;
}

/** Links lead to the console of the gateway that `url` went to. Null for a message we have no words for. */
export function localizeKessamMessage(
  { status = 0, message, url = '' }: { status?: number; message: string; url?: string },
  t: Translate,
  env = process.env,
): GatewayExplanation | null {
  const rule = KESSAM_MESSAGE_MAP.find((each) => matches(each, status, message));
  if (!rule) return null;
  const origin = consoleOriginForApiBase(matchedKessamRequestBase(url, env) || KESSAM_PRESET.baseURL);
  const actionUrl = 'action' in rule ? origin + CONSOLE_LINKS[rule.action] : '';
  return { summary: t(rule.summary, { url: actionUrl }), actionUrl, scene: rule.scene };
}

/** A notice for the user when a tool failed because the account or its key has run out of credit; otherwise null. */
export function noticeFromToolHttpError(text: string, t: Translate, env = process.env): string | null {
  function paywall(status: number, message: string): string | null {
    const found = localizeKessamMessage({ status, message }, t, env);
    if (found?.scene !== 'credits' && found?.scene !== 'keyLimit') return null;
    return `${found.summary}\n- ${t('llm.httpFailedTitle', { status })}`;
  }

  const http = /HTTP (\d+):\s*/.exec(text);
  return (
    (http && paywall(Number(http[1]), extractApiError(text.slice(http.index + http[0].length)).message)) ??
    paywall(402, extractApiError(text).message) ??
    paywall(402, text.includes('/console/credits') ? 'Insufficient credits' : '') ??
    paywall(402, text.includes('limit_remaining exhausted') ? 'limit_remaining exhausted' : '')
  );
}
