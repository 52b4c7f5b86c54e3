/*
 * Checks how a failed model request becomes text for the user, from HTTP status and body to a
 * scene, a full error message, a paywall notice or a short chat message. The cases share one
 * gateway call and one error body, and override the URL or status where another provider or
 * failure is wanted.
 */
import { describe, expect, test } from 'vitest';
import { KESSAM_PRESET } from '../../foundation/gateway-preset.ts';
import { createI18n, tEnglish as t } from '../../foundation/i18n/i18n.ts';
import { localizeKessamMessage, noticeFromToolHttpError } from './gateway-messages.ts';
import { formatImTurnError } from './im-error.ts';
import { llmHttpError, llmNetworkError } from './llm-error.ts';

const call = { provider: 'p', api: 'openai', model: 'm', url: `${KESSAM_PRESET.baseURL}/chat/completions` } as const;
/**
 * Indented over several lines on purpose, since the message has to quote it on one. It has no
 * `code`, so `type` is what shows up as the code.
 */
const body = (message: string) => JSON.stringify({ error: { message, type: 'oops' }, id: 'r1' }, null, 2);

const FIXABLE = [
  [402, 'Insufficient credits', 'credits'],
  [403, 'Key limit_remaining exhausted', 'keyLimit'],
  [401, 'API key must start with sk-ks-', 'keyPrefix'],
  [401, 'Invalid credentials', 'invalidKey'],
  [403, 'Management keys cannot access inference', 'managementKey'],
] as const;

// A needle normally needs its status as well, so "Insufficient credits" with 400 stays generic.
// The timeout rule takes either: 504 matches with any text, and 502 by its wording alone.
test.each<readonly [number, string, string]>([
  ...FIXABLE,
  [504, 'whatever', 'timeout'],
  [502, 'Upstream provider timed out', 'timeout'],
  [500, 'over the context length', 'contextLength'],
  [400, 'Insufficient credits', 'generic'],
])('the gateway’s %d "%s" is the scene %s', (status, message, scene) => {
  expect(llmHttpError({ ...call, status, body: body(message) })).toMatchObject({ scene, retriable: status >= 500 });
});

test('a link leads to the console of the gateway that was asked', () => {
  const env = { KESSAM_API_BASE_URL: 'http://localhost:9/API/v2/' };
  const failure = { status: 402, message: 'Insufficient credits', url: 'http://localhost:9/API/v2/videos' };
  expect(localizeKessamMessage(failure, t, env)?.actionUrl).toBe('http://localhost:9/console/credits?topup=1');
});

test('another provider speaks for itself, with every detail on a line of its own', () => {
  const failure = { ...call, url: 'http://other/v1', status: 429 };
  expect(llmHttpError({ ...failure, body: body('Slow down') }).message.split('\n')).toEqual([
    '⚠️ The model request failed (HTTP 429)',
    'Slow down',
    '- Provider: p (openai)',
    '- Model: m',
    '- Code: oops',
    '- Request ID: r1',
    '- URL: http://other/v1',
    '- Response: { "error": { "message": "Slow down", "type": "oops" }, "id": "r1" }',
  ]);
  // A plain body already serves as the message, so quoting it again would only repeat it.
  expect(llmHttpError({ ...failure, body: 'Plain words' }).message).not.toContain('- Response');
  expect(llmHttpError(failure).message).toContain('gave no reason');
  expect(llmHttpError({ ...failure, body: body('Wrong key: sk-live-0123456789') }).message).not.toContain('0123456789');
});

// The third text has no HTTP status; its console link alone makes it a 402. The last matches a
// gateway rule, but not one about credit, so there is no notice.
test.each([
  [`Video failed: HTTP 402: ${body('Insufficient credits')}`, /topup=1\n- .*402/],
  ['HTTP 403: {"error":"limit_remaining exhausted"}', /console\/keys\n- .*403/],
  ['Top up at https://x/console/credits', /topup=1\n- .*402/],
  [`HTTP 429: ${body('Rate limit exceeded')}`, /^none$/],
])('the tool failure %j gives the paywall notice %s', (text, notice) => {
  expect(noticeFromToolHttpError(text, t) ?? 'none').toMatch(notice);
});

describe('in a chat channel', () => {
  test.each(['en', 'zh-CN'])('the %s wording alone tells the scene', (language) => {
    const spoken = { ...call, t: createI18n(language).t };
    const errors = FIXABLE.map(([status, message]) => llmHttpError({ ...spoken, status, body: body(message) }));
    for (const { message, scene } of [...errors, llmNetworkError({ ...spoken, cause: new Error('reset') })]) {
      // Both sides are formatted with the English `t`, so they differ only if the scene inferred
      // from the wording is wrong. Rewording a translation can therefore break the phrase patterns
      // this relies on.
      expect(formatImTurnError({ message, t })).toBe(formatImTurnError({ message, scene, t }));
    }
  });

  test.each([
    ['feishu', '💳 **Out of credits**', 'Top up: [URL](URL)'],
    ['slack', '💳 *Out of credits*', 'Top up: <URL|URL>'],
    ['telegram', '💳 Out of credits', 'Top up: URL'],
  ])('%s gets its own markup', (pluginName, title, link) => {
    const url = 'https://x/console/credits?topup=1';
    // No scene is passed: the link gives it away. Telegram has no markup entry and falls back to
    // plain text.
    const lines = formatImTurnError({ message: `Pay: ${url}\n- detail`, pluginName, t }).split('\n');
    expect(lines).toEqual([title, t('llm.imCreditsBody'), link.replaceAll('URL', url)]);
  });

  test('any other failure is cut down to its summary', () => {
    const { message, scene } = llmHttpError({ ...call, status: 500, body: body('Internal') });
    // The generic scene has no chat copy of its own, so what remains is the message without its "-
    // " lines.
    expect(formatImTurnError({ message, scene, t })).toBe(t('llm.genericRetry'));
  });
});
