/*
 * Checks how a provider is recognised as the gateway, how its account and identity are read, and
 * how a browser login turns a one-time code into a key. Where requests are sent, a loopback server
 * gives scripted replies in the order of the expected requests. The login test is stateful: its
 * gateway must see the login page request before a code can be redeemed.
 */
import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import {
  jsonReply,
  loopbackProvider,
  noReply,
  recordingLogger,
  type Reply,
} from '../../../../test/support/provider.ts';
import { KESSAM_DOMAIN } from '../../foundation/service-addresses.ts';
import { fetchKessamAccount, parseCreditsPayload, verifyKessamIdentity } from './account.ts';
import { browserAuthURL, createPkcePair, exchangeAuthCodeForApiKey } from './browser-login.ts';
import { hasAccountBillingProvider, kessamAccountCredential } from './credential.ts';

describe('recognising the gateway', () => {
  // Under another name a provider counts by its host, and in the fifth row the domain before the @
  // is only user information, so the host is evil.test. The name kessam counts on localhost too,
  // but only with the path /api/v1, while openai is refused even on the domain.
  test.each([
    ['mine', `https://TEST.${KESSAM_DOMAIN}/api/v2/`, true],
    ['mine', `https://${KESSAM_DOMAIN}/api/v1`, true],
    ['mine', `https://${KESSAM_DOMAIN}.evil.test/api/v1`, false],
    ['mine', `https://not${KESSAM_DOMAIN}/api/v1`, false],
    ['mine', `https://${KESSAM_DOMAIN}@evil.test/${KESSAM_DOMAIN}/api/v1`, false],
    ['openai', `https://${KESSAM_DOMAIN}/api/v1`, false],
    ['kessam', 'http://localhost/api/v1', true],
    ['kessam', 'http://localhost/v1', false],
  ])('%s at %s: %s', (name, baseURL, expected) => {
    expect(hasAccountBillingProvider({ [name]: { baseURL } })).toBe(expected);
  });

  test('the credential is the preset’s, else the default model’s, else the first', () => {
    const gateway = { baseURL: `https://${KESSAM_DOMAIN}/api/v1/`, apiKey: ' k ' };
    // The preset's key refers to a variable that must not be set where the tests run, so it
    // resolves to nothing and the preset is passed over.
    const providers = { kessam: { ...gateway, apiKey: 'env:NO_SUCH_GATEWAY_KEY' }, a: gateway, b: gateway };
    expect(kessamAccountCredential({ llm: { providers } })).toEqual({
      provider: 'a',
      apiKey: 'k',
      baseURL: `https://${KESSAM_DOMAIN}/api/v1`,
    });
    expect(kessamAccountCredential({ llm: { providers, defaultModel: 'b/m' } })?.provider).toBe('b');
    // Order matters, as this changes the shared object: now that the preset has a usable key, it
    // beats the provider b named by the default model.
    providers.kessam = { baseURL: 'http://anywhere', apiKey: 'k' };
    expect(kessamAccountCredential({ llm: { providers, defaultModel: 'b/m' } })?.provider).toBe('kessam');
  });
});

describe('the account', () => {
  test('is shown even when its balance cannot be had', async () => {
    // Numbers may arrive as text, so '7' becomes 7, but the text 'true' does not switch the flag
    // on.
    const beans = jsonReply({ plan: ' Pro ', beans: '7', show_beans_info: 'true' });
    const { conf, routes } = await loopbackProvider(
      jsonReply({ data: { name: 'Ada' } }),
      (res) => res.destroy(),
      beans,
    );
    expect(await fetchKessamAccount(conf)).toMatchObject({
      ok: true,
      status: 200,
      nickname: 'Ada',
      balance: null,
      planName: 'Pro',
      remainingBeans: 7,
      showBeansInfo: false,
    });
    expect(routes()).toEqual(['GET /api/v1/account', 'GET /api/v1/credits', 'GET /api/v1/beans']);
  });

  test('is empty when the gateway refuses or stays silent', async () => {
    // The first lookup gets the 401, whose name must not be taken over. The second waits until its
    // 20 ms are up and has no HTTP status to report, hence 0.
    const { conf } = await loopbackProvider(jsonReply({ name: 'Ada' }, 401), noReply);
    expect(await fetchKessamAccount(conf)).toMatchObject({ ok: false, status: 401, nickname: '' });
    expect(await fetchKessamAccount({ ...conf, timeoutMs: 20 })).toMatchObject({ ok: false, status: 0 });
  });

  test('takes its balance from the first member present', () => {
    // A member that is present but unreadable ends the search, so 'abc' gives null and not the 1
    // beside it. A balance of 0 is kept apart from an unknown one.
    const payloads = [{ available_balance: '12.5' }, { available_balance: 'abc', balance: 1 }, { balance: 0 }, 'no'];
    expect(payloads.map((payload) => parseCreditsPayload(payload).balance)).toEqual([12.5, null, 0, null]);
  });

  // The exchange's user id is only a fallback for answers without an id: the last two rows have u3
  // at hand and still fail. A numeric id like 1 is not accepted, which sends the second row on to
  // another request.
  test.each<[Reply[], string, string]>([
    [[jsonReply({ data: { user_id: ' u1 ' } })], 'u3', 'u1'],
    [[jsonReply({ user_id: 1 }), jsonReply({ creator_user_id: 'u2' })], 'u3', 'u2'],
    [[jsonReply({})], 'u3', 'u3'],
    [[jsonReply({ nickname: 'Ada' })], '', 'missing_id'],
    [[jsonReply({}, 401)], 'u3', 'unauthorized'],
    [[jsonReply({}), (res) => res.destroy()], 'u3', 'network'],
  ])('has the identity of case %#', async (replies, exchangeUserId, outcome) => {
    const { conf } = await loopbackProvider(...replies);
    const { userId, reason } = await verifyKessamIdentity({ ...conf, exchangeUserId });
    expect(userId || reason).toBe(outcome);
  });
});

describe('browser login', () => {
  test('yields a key only to the holder of the verifier, and logs no secret', async () => {
    // Set by the login page and compared by redeem, so the page has to be fetched before either
    // exchange.
    let challenge: string | null = null;
    const authorise: Reply = (res, { route }) => {
      const query = new URLSearchParams(route.split('?')[1]);
      challenge = query.get('code_challenge');
      res.writeHead(302, { location: `${query.get('callback_url')}?code=one-time` }).end();
    };
    const redeem: Reply = (res, request) => {
      // With the S256 method of PKCE, the challenge is the base64url form of the verifier's
      // SHA-256 digest.
      const proof = createHash('sha256').update(String(request.json.code_verifier)).digest('base64url');
      const granted = jsonReply({ data: { key: ' fresh-key ', user_id: 'u1' } });
      (proof === challenge ? granted : jsonReply({ error: { code: 'mismatch' } }, 403))(res, request);
    };
    const gateway = await loopbackProvider(authorise, redeem, redeem);
    const program = await loopbackProvider(jsonReply({}));
    const baseURL = `${gateway.url}/api/v1/`;
    const pair = createPkcePair();

    // fetch follows the redirect, so the final address is the callback's and carries the code.
    const page = await fetch(
      browserAuthURL({ baseURL, callbackURL: program.url, challenge: pair.challenge, keyLabel: 'VovazoRE (x)' }),
    );
    const logger = recordingLogger();
    const exchange = { baseURL, code: new URL(page.url).searchParams.get('code') ?? '', logger };
    expect(await exchangeAuthCodeForApiKey({ ...exchange, verifier: createPkcePair().verifier })).toEqual({
      ok: false,
      reason: 'code_invalid',
      status: 403,
      message: 'mismatch',
    });
    expect(await exchangeAuthCodeForApiKey({ ...exchange, verifier: pair.verifier })).toEqual({
      ok: true,
      apiKey: 'fresh-key',
      userId: 'u1',
    });

    expect(gateway.routes()[0]).toMatch(
      /^GET \/auth\?callback_url=.*&code_challenge_method=S256&key_label=VovazoRE\+%28x%29$/,
    );
    expect(gateway.requests[2]).toMatchObject({ route: 'POST /api/v1/auth/keys', json: { code: 'one-time' } });
    // Both exchanges must have been logged, or the search for secrets below would pass on an empty
    // log.
    expect(logger.details('fetch.response')).toHaveLength(2);
    for (const secret of ['fresh-key', 'one-time', pair.verifier])
      expect(JSON.stringify(logger.lines)).not.toContain(secret);
  });

  test.each([
    [jsonReply('', 500), { reason: 'http', status: 500, message: 'exchange failed' }],
    [jsonReply({ key: ' ' }), { reason: 'no_key', status: 200, message: 'key missing in response' }],
    [noReply, { reason: 'network', status: 0, message: 'timeout' }],
  ])('reports failure %#', async (reply, failure) => {
    const { url } = await loopbackProvider(reply);
    const timeoutMs = reply === noReply ? 20 : undefined;
    expect(await exchangeAuthCodeForApiKey({ baseURL: url, code: 'c', verifier: 'v', timeoutMs })).toEqual({
      ok: false,
      ...failure,
    });
  });
});
