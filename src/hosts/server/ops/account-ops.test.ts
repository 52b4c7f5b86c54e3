/*
 * Runs the set-up and account ops over a real socket against a small gateway served on loopback.
 * `firstRun` builds both and shares one mutable `gateway` object with the request handler, so a
 * test can change the gateway's answers midway. `startLogin` has to run before a code can be
 * traded, because it copies the login's challenge into that object. Outcomes are checked in the
 * reply, in later frames and in the config file on disk.
 */
import { hash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { startServer, type ServerSetup } from '../../../../test/support/server.ts';
import { asRecord, asText } from '../../../common/json.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { createDesktopProfile } from '../../../platform/llm/gateway/desktop-profile.ts';

const KEY = 'sk-issued-by-the-gateway';

/** A server without a model, and a gateway whose account has run out of credit. */
async function firstRun(options?: ServerSetup['options']) {
  const gateway = { challenge: '', nickname: 'Ada', revoked: false };
  const { url } = await serve(async (req, res) => {
    // Prefix and query are both cut, so `/api/v1/models?limit=5` is matched as `/models`.
    const path = req.url?.replace('/api/v1', '').replace(/\?.*/, '');
    if (path === '/auth/keys') {
      const { code, code_verifier: verifier } = asRecord(await json(req));
      // A key is given only for the code `good` with the verifier whose SHA-256, in base64url,
      // equals the challenge from the login URL. The challenge starts empty, which no hash equals.
      const proven = code === 'good' && hash('sha256', asText(verifier), 'base64url') === gateway.challenge;
      return proven ? sendJson(res, { key: KEY }) : sendJson(res, { error: '<b>void</b>' }, 403);
    }
    // Stands below the key exchange because a caller there has no key yet; from here on a wrong or
    // revoked key gets 401.
    if (req.headers.authorization !== `Bearer ${KEY}` || gateway.revoked) return sendJson(res, {}, 401);
    if (path === '/account') return sendJson(res, { data: { user_id: 'u1', nickname: gateway.nickname } });
    if (path === '/models') return sendJson(res, { data: [{ id: 'm1' }] });
    // The 402 makes a live model test fail although `/account` and `/models` accept the same key.
    return sendJson(res, { error: { message: 'no credit' } }, path === '/chat/completions' ? 402 : 404);
  });
  const baseURL = `${url}/api/v1`;
  const server = await startServer({ config: { llm: { defaultModel: '' } }, options });
  const socket = await server.connect();

  async function startLogin() {
    const started = await socket.ask(
      'llm_setup_browser_start',
      { baseURL, model: 'm1', acceptTerms: true },
      'llm_setup_browser_start',
    );
    // Throwing narrows the type to the reply that has a `url`, and puts the whole refusal into the
    // test's failure.
    if (!started.ok || started.cancelled) throw new Error(JSON.stringify(started));
    const { searchParams } = new URL(started.url);
    gateway.challenge = searchParams.get('code_challenge') ?? '';
    return {
      nonce: started.nonce,
      // Plays the browser being sent back after the login. An empty `code` still sends the
      // parameter, as `?code=`.
      comeBack: (code: string) => fetch(`${searchParams.get('callback_url')}?code=${code}`),
    };
  }
  // `fields` is spread last, so a test can replace the good key or add flags such as `test:
  // false`.
  const setUp = (fields: object) =>
    socket.ask('llm_setup', { baseURL, model: 'm1', apiKey: KEY, ...fields }, 'llm_setup');
  // Reads the file anew on each call, so it shows what was written and not what the server holds
  // in memory.
  const saved = () => loadConfig(server.paths.config).config.llm;
  return { ...server, socket, gateway, baseURL, startLogin, setUp, saved };
}

test('a pasted key is saved only once its model has answered, unless the test is waived', async () => {
  const { setUp, saved, socket, baseURL } = await firstRun();
  // The blank key is refused before the gateway is asked; the good one fails because its test
  // request gets the 402.
  expect([await setUp({ apiKey: ' ' }), await setUp({})]).toMatchObject([{ ok: false }, { ok: false }]);
  expect(saved().defaultModel).toBe('');

  expect(await setUp({ test: false })).toMatchObject({ ok: true, defaultModel: 'kessam/m1' });
  expect(saved().providers.kessam).toMatchObject({ baseURL, apiKey: KEY, models: ['m1'] });
  // The nickname comes from the gateway's `/account` answer, so this waits for a state in which
  // both the set-up and the account have settled.
  await socket.next('state', ({ needsSetup, account }) => !needsSetup && account.nickname === 'Ada');
  expect(await socket.request('models_refresh')).toMatchObject({ e: 'models_refreshed' });
});

test('a browser login trades its code for a key, once, and leaks neither', async () => {
  const { startLogin, socket, saved, paths } = await firstRun();
  const { nonce, comeBack } = await startLogin();
  const page = await comeBack('good');
  expect([page.status, await page.text()]).toEqual([200, expect.stringContaining('<h1>You are signed in</h1>')]);
  // Unlike a pasted key, a key from a browser login is kept in spite of the 402, which becomes a
  // warning about the balance.
  expect(await socket.next('llm_setup_browser_result')).toMatchObject({
    ok: true,
    nonce,
    warning: expect.stringContaining('balance'),
  });
  expect(saved().providers.kessam?.apiKey).toBe(KEY);
  // The first return used the login up, so even a good code now finds it gone.
  expect((await comeBack('good')).status).toBe(410);

  // Searches the log files and each frame the shell received, since the key could slip out by
  // either way.
  const logs = readdirSync(paths.logs).filter((name) => name.endsWith('.jsonl') || name.endsWith('.log'));
  expect(
    logs.map((name) => readFileSync(join(paths.logs, name), 'utf8')).join('') + JSON.stringify(socket.frames),
  ).not.toContain(KEY);
});

test('a login that goes wrong tells both the browser and the shell', async () => {
  const { startLogin, socket, connect } = await firstRun();
  expect((await (await startLogin()).comeBack('')).status).toBe(400);
  expect(await socket.next('llm_setup_browser_result')).toMatchObject({ ok: false, reason: 'missing_code' });

  const { nonce, comeBack } = await startLogin();
  // This cancel has the right nonce but comes from a second connection, so the login stays open:
  // the next return gets as far as the gateway and ends in 502, not 410.
  await (await connect()).request('llm_setup_browser_cancel', { nonce });
  const page = await comeBack('bad');
  // The gateway's error text contains a `<b>` tag, which must reach the page escaped.
  expect([page.status, await page.text()]).toEqual([502, expect.stringContaining('&lt;b&gt;void')]);
  expect(await socket.next('llm_setup_browser_result')).toMatchObject({ ok: false, reason: 'code_invalid' });

  const cancelled = await startLogin();
  await socket.request('llm_setup_browser_cancel', { nonce: cancelled.nonce });
  expect((await cancelled.comeBack('good')).status).toBe(410);
  expect(await socket.request('llm_setup_browser_start', { baseURL: 'http://127.0.0.1:1/v1' })).toMatchObject({
    reason: 'unsupported',
  });
});

test('the account survives a failed refresh, and goes with the logout', async () => {
  const { setUp, socket, gateway, saved, baseURL } = await firstRun();
  expect(await socket.request('account_logout')).toMatchObject({ ok: false, reason: 'not_logged_in' });
  await setUp({ test: false });
  // From here `/account` answers 401, so the refresh fails and the nickname already known has to
  // remain.
  gateway.revoked = true;
  expect(await socket.request('account_refresh')).toMatchObject({ account: { nickname: 'Ada' } });

  expect(await socket.request('account_logout')).toMatchObject({ ok: true, provider: 'kessam' });
  await socket.next('state', ({ needsSetup, account }) => needsSetup && account.nickname === '');
  // Logging out drops the key, whether by removing it or emptying it, but keeps the provider's
  // address for the next login.
  expect([saved().providers.kessam?.apiKey || '', saved().providers.kessam?.baseURL]).toEqual(['', baseURL]);
});

test('the desktop host takes only a key that proves its owner, and is then rebuilt for that account', async () => {
  const performRestart = vi.fn();
  const { setUp, paths } = await firstRun((base) => ({
    desktopProfile: createDesktopProfile(base.paths, base.config),
    performRestart,
  }));
  // The first is stopped by the missing consent to the terms, the second by the gateway's 401 for
  // an unknown key.
  const refused = [await setUp({}), await setUp({ acceptTerms: true, apiKey: 'sk-other' })];
  expect(refused).toMatchObject([{ error: expect.stringContaining('terms') }, { ok: false }]);

  expect(await setUp({ acceptTerms: true })).toMatchObject({ ok: true, warning: expect.any(String) });
  await vi.waitFor(
    () => expect(performRestart).toHaveBeenCalledWith(expect.objectContaining({ reason: 'desktop-account-change' })),
    10_000,
  );
  // A profile built afresh from the saved config must recognise the account, as nothing held in
  // memory would outlive a restart.
  const { config } = loadConfig(paths.config);
  expect(createDesktopProfile(paths, config).authenticated(config)).toBe(true);
});
