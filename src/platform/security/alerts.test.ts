/*
 * Emits alerts at a loopback webhook and checks what arrives there, what the security log holds
 * and what the logger is told. Emitting returns nothing to wait for, so each test waits on a
 * promise that the server or the logger resolves.
 */
import { json } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { serve } from '../../../test/support/loopback.ts';
import { readSecurityEvents } from '../foundation/log/security-reader.ts';
import { emitSecurityAlert } from './alerts.ts';

const withWebhook = (alertWebhook: string) => ({
  logsDir: tempDir(),
  sessionId: 's1',
  config: { security: { alertWebhook } },
});

test('an alert reaches the log and the webhook masked', async () => {
  const posted = Promise.withResolvers();
  const { url } = await serve(async (req, res) => {
    posted.resolve(await json(req));
    res.end();
  });
  const ctx = withWebhook(url);
  emitSecurityAlert(ctx, { code: 'probe', detail: { phone: '13812345678', nested: ['sk-abcdefgh1'], count: 2 } });

  // A nested value arrives as JSON text, because it is serialised before masking; the number
  // passes unchanged.
  const detail = { phone: '138****5678', nested: '["sk-*********"]', count: 2 };
  expect(await posted.promise).toEqual({ ts: expect.any(String), code: 'probe', sessionId: 's1', detail });
  // The log holds the same masked detail, as one string.
  expect(readSecurityEvents(ctx)).toMatchObject([{ kind: 'alert', rule: 'probe', resource: JSON.stringify(detail) }]);
});

test('a webhook that stays silent is given up and logged', async () => {
  // Accepts the request and never answers, which leaves the idle timeout to end it.
  const { url } = await serve(() => {});
  const warning = await new Promise((resolve) => {
    emitSecurityAlert({ ...withWebhook(url), logger: { warn: (...entry) => resolve(entry) } }, { code: 'probe' });
  });
  expect(warning).toEqual(['security.alert', { code: 'probe', error: 'timeout' }]);
});
