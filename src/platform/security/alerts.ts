/*
 * Turns an alert into a masked entry in the security log and, if a webhook is configured, a JSON
 * POST. Masking comes first, and the log entry and the request body are both built from its
 * result. The log is written synchronously before the webhook is looked up, so a missing or
 * failing webhook does not cost the entry. Failures on the way go to the optional logger as
 * warnings.
 */
import type { SecurityConfig } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { nowIso } from '../../common/time.ts';
import { EVENTS } from '../foundation/log/events.ts';
import type { Logger } from '../foundation/log/logger.ts';
import { redactResource } from '../foundation/log/redaction.ts';
import { recordSecurityEvent, type SecurityContext } from '../foundation/log/security-log.ts';
import { maskPii } from './pii.ts';

const CODE_MAX = 80;
/**
 * Limits inactivity on the socket, not the length of the whole exchange.
 */
const WEBHOOK_IDLE_MS = 800;

interface WithSecurity {
  security?: Partial<SecurityConfig>;
}

/** A tool context is one. */
export interface AlertContext extends SecurityContext {
  /**
   * Takes precedence over `config`, which is used when this is absent or gives nothing.
   */
  getConfig?: () => WithSecurity | undefined;
  config?: WithSecurity;
  logger?: Pick<Logger, 'warn'>;
}

export type AlertDetail = string | Readonly<Record<string, unknown>>;

/** Records an alert in the security log and posts it to the configured webhook, without waiting. Never throws. */
export function emitSecurityAlert(ctx: AlertContext, alert: { code?: string; detail?: AlertDetail }): void {
  const warn = (code: string | undefined, error: unknown) =>
    ctx.logger?.warn(EVENTS.security.alert, { code, error: errorMessage(error) });
  try {
    const code = (alert.code || 'alert').slice(0, CODE_MAX);
    const detail = maskDetail(alert.detail ?? {});
    const named = typeof detail === 'string' ? undefined : detail.sessionId;
    // A non-empty `sessionId` string in the detail wins over the context's, and has been masked
    // like any other member.
    const sessionId = (typeof named === 'string' && named) || ctx.sessionId || '';
    const resource = typeof detail === 'string' ? detail : JSON.stringify(detail);
    recordSecurityEvent(ctx, { kind: 'alert', action: code, rule: code, resource, result: 'alert', sessionId });

    const webhook = webhookOf(ctx);
    if (!webhook) return;
    // The post is not awaited, so the surrounding `try` cannot see it fail; its rejection has to
    // be caught here.
    post(webhook, JSON.stringify({ ts: nowIso(), code, sessionId, detail })).catch((error) => warn(code, error));
  } catch (error) {
    warn(alert.code, error);
  }
}

function maskDetail(detail: AlertDetail): AlertDetail {
  if (typeof detail === 'string') return maskText(detail);
  return Object.fromEntries(Object.entries(detail).map(([name, value]) => [name, maskMember(value)]));
}

function maskMember(value: unknown): unknown {
  if (typeof value === 'string') return maskText(value);
  // These hold no text to mask and keep their type. An undefined member later drops out of the
  // JSON.
  if (value === null || ['undefined', 'number', 'boolean'].includes(typeof value)) return value;
  try {
    // Serialising first lets the masks reach strings at any depth: `['sk-abcdefgh1']` becomes one
    // masked text. A function has no JSON form and gives an empty text.
    return maskText(JSON.stringify(value) ?? '');
  } catch {
    // One member that cannot be serialised must not cost the whole alert.
    return '';
  }
}

function maskText(text: string): string {
  return redactResource(maskPii(text));
}

function webhookOf(ctx: AlertContext): URL | undefined {
  try {
    const url = new URL((ctx.getConfig?.() ?? ctx.config)?.security?.alertWebhook?.trim() ?? '');
    return url.protocol === 'http:' || url.protocol === 'https:' ? url : undefined;
  } catch {
    // No address, or no configuration to read it from: the alert is in the security log all the same.
    return undefined;
  }
}

async function post(url: URL, body: string): Promise<void> {
  const { request } = url.protocol === 'https:' ? await import('node:https') : await import('node:http');
  // Counted in bytes, since text outside ASCII is longer in UTF-8 than its `length`.
  const headers = { 'content-type': 'application/json', 'content-length': Buffer.byteLength(body) };
  await new Promise((resolve, reject) => {
    const call = request(url, { method: 'POST', headers, timeout: WEBHOOK_IDLE_MS }, (response) => {
      // The body is discarded, but it must be read, or 'end' would never come and the promise
      // would stay open.
      response.on('error', reject).on('end', resolve).resume();
    });
    // Node only reports the timeout. Destroying the request with an error is what ends it and
    // rejects the promise.
    call.on('error', reject).on('timeout', () => call.destroy(new Error('timeout')));
    call.end(body);
  });
}
