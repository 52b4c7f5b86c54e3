import { expect, test } from 'vitest';
import { requestUsesEnvProxy } from './proxy-choice.ts';

test.each([
  ['https://a.example', {}, 'secure'],
  ['http://a.example', {}, 'plain'],
  ['https://a.example', { HTTPS_PROXY: '' }, 'plain'],
  ['https://a.example', { NODE_USE_ENV_PROXY: '0' }, ''],
  ['https://a.example', { NO_PROXY: '*' }, ''],
  ['https://a.example', { NO_PROXY: '*', no_proxy: '' }, 'secure'],
  ['https://b.a.example', { NO_PROXY: 'x, *.A.example' }, ''],
  ['https://ba.example', { NO_PROXY: '.a.example' }, 'secure'],
  ['https://a.example', { NO_PROXY: 'a.example:443' }, ''],
  ['https://a.example', { NO_PROXY: 'a.example:80' }, 'secure'],
])('%s with %j goes through %j', (url, changes, proxy) => {
  const env = { NODE_USE_ENV_PROXY: '1', HTTPS_PROXY: 'secure', http_proxy: 'plain', ...changes };
  expect(requestUsesEnvProxy(new URL(url), env)).toBe(proxy);
});
