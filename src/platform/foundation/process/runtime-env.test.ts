/*
 * Covers the settings that a configuration may put into the environment, the warnings about
 * proxies and their description without passwords. The first tests work on plain objects. The last
 * group starts a fresh Node.js process for each case, because the HTTP client is set up once per
 * process and only for the real `process.env`, and then looks at which server answered a `fetch`.
 */
import { execFile } from 'node:child_process';
import { connect } from 'node:net';
import { promisify } from 'node:util';
import { describe, expect, test } from 'vitest';
import { serve } from '../../../../test/support/loopback.ts';
import { applyRuntimeEnv, describeProxyEnv, nodeSupportsEnvProxy, previewRuntimeEnv } from './runtime-env.ts';

test('only names on the allow-list reach the environment', () => {
  // Names are matched with their case, so `Https_Proxy` is refused, and `OSTREL_` lacks the part
  // that must follow the underscore.
  const refused = { PATH: '.', LD_PRELOAD: 'x', NODE_OPTIONS: 'x', Https_Proxy: 'x', OSTREL_: 'x' };
  const env = {};
  // The blanks around the name are trimmed and the number becomes text. The empty value is
  // dropped, and `HOME` is skipped for its null before the allow-list is asked, so it does not
  // count as rejected.
  const config = { runtime: { env: { ...refused, ' OSTREL_WEB_PORT ': 8080, OSTREL_LANG: '', HOME: null } } };
  expect(applyRuntimeEnv(config, { env })).toEqual({ applied: env, rejected: Object.keys(refused), warnings: [] });
  expect(env).toEqual({ OSTREL_WEB_PORT: '8080' });
});

// The first case has neither a bypass list nor the switch. The second has both, but 23.5.0 is not
// among the versions that count as supporting it; 22.21.0 is the lowest in its line that does.
test.each([
  [{}, '24.0.0', ['noProxyFallback', 'proxyFlagMissing']],
  [{ no_proxy: 'a', NODE_USE_ENV_PROXY: '1' }, '23.5.0', ['nodeNoEnvProxy']],
  [{ no_proxy: 'a', NODE_USE_ENV_PROXY: '1' }, '22.21.0', []],
])('a proxy on top of %j under Node.js %s warns of %j', (settings, nodeVersion, codes) => {
  // Frozen, so that a preview writing to its base instead of a copy would throw.
  const baseEnv = Object.freeze({ ...settings, PATH: '/bin' });
  const { env, warnings } = previewRuntimeEnv(
    { runtime: { env: { https_proxy: 'http://p' } } },
    { baseEnv, nodeVersion },
  );
  expect(warnings.map(({ code }) => code)).toEqual(codes);
  expect(env.PATH).toBeUndefined();
  expect(['22.20.0', ''].some(nodeSupportsEnvProxy)).toBe(false);
});

// The password `p@s/s` holds an "@" and a slash, and is hidden up to the last "@". A user name
// without a password stays, and a bypass list without a proxy gives an empty line.
test.each([
  [{ NO_PROXY: 'a' }, ''],
  [{ http_proxy: 'http://ann@p:80', no_proxy: 'a' }, 'http_proxy=http://ann@p:80 NO_PROXY=a NODE_USE_ENV_PROXY=0'],
  [{ ALL_PROXY: 'socks5://ann:p@s/s@p:80' }, 'ALL_PROXY=socks5://ann:***@p:80 NODE_USE_ENV_PROXY=0'],
  [{ HTTP_PROXY: 'ann:pass@p', NODE_USE_ENV_PROXY: '1' }, 'HTTP_PROXY=ann:***@p NODE_USE_ENV_PROXY=1'],
])('%j is described as %j', (env, description) => {
  expect(describeProxyEnv(env)).toBe(description);
});

describe('in the process that applies the settings', () => {
  // The script's imports are hoisted, but `prelude` runs its statements before the settings are
  // applied, so it can leave a client behind for them to deal with.
  async function fetchAfterApplying(env: object, url: string, prelude = ''): Promise<string> {
    const script = `
      import { applyRuntimeEnv } from ${JSON.stringify(new URL('./runtime-env.ts', import.meta.url))};
      ${prelude}
      const { warnings } = applyRuntimeEnv({ runtime: { env: ${JSON.stringify(env)} } });
      console.log(await (await fetch('${url}')).text(), ...warnings.map(({ code }) => code));`;
    return (await promisify(execFile)(process.execPath, ['-e', script])).stdout.trim();
  }

  test.each([
    ['HTTP_PROXY', '1', 'proxied'],
    ['HTTP_PROXY', '0', 'direct proxyFlagMissing'],
  ])('%s with the switch at %s: %s', async (name, NODE_USE_ENV_PROXY, outcome) => {
    const target = await serve((_, res) => res.end('direct'));
    const proxy = await serve((_, res) => res.end('proxied'));
    // A client may ask for a tunnel instead of sending the plain request. The tunnel leads back to
    // this same server whatever target was named, so both ways end in "proxied".
    proxy.server.on('connect', (_, client) => {
      client.write('HTTP/1.1 200 OK\r\n\r\n');
      const tunnel = connect(proxy.port, '127.0.0.1');
      // A socket error without a listener would be thrown in the test process, so either side
      // takes the other down.
      tunnel.on('error', () => client.destroy());
      client.on('error', () => tunnel.destroy());
      client.pipe(tunnel).pipe(client);
    });
    // Without a bypass list the loopback fallback would step in, adding its own warning and
    // exempting the target from the proxy.
    const env = { [name]: proxy.url, NO_PROXY: 'other.example', NODE_USE_ENV_PROXY };
    expect(await fetchAfterApplying(env, target.url)).toBe(outcome);
  });

  test('a malformed proxy is reported and does not stop the program', async () => {
    const { url } = await serve((_, res) => res.end('direct'));
    const env = { HTTP_PROXY: 'not an address', NO_PROXY: '127.0.0.1', NODE_USE_ENV_PROXY: '1' };
    expect(await fetchAfterApplying(env, url)).toBe('direct proxyUnusable');
  });

  test("a silent stream outlasts the client's idle time-out", async () => {
    const { url } = await serve((_, res) => {
      res.write('slow ');
      // Two seconds of silence against a limit of 1 ms, which the script sets before the settings
      // are applied.
      setTimeout(() => res.end('stream'), 2000);
    });
    const impatient = `
      import { Agent, setGlobalDispatcher } from 'undici';
      setGlobalDispatcher(new Agent({ bodyTimeout: 1 }));`;
    expect(await fetchAfterApplying({}, url, impatient)).toBe('slow stream');
  });
});
