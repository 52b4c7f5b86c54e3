/*
 * Checks which addresses count as the gateway's and which wizard page belongs to a base, with the
 * environment passed in as an object.
 */
import { expect, test } from 'vitest';
import {
  isKessamApiBaseURL,
  KESSAM_PRESET,
  kessamApiBases,
  matchedKessamRequestBase,
  wizardURLForApiBase,
} from './gateway-preset.ts';

const base = KESSAM_PRESET.baseURL;
const env = { KESSAM_API_BASE_URL: ' http://127.0.0.1:9/v1/// ' };

test("the gateway's bases are the preset's and the environment's", () => {
  // The trailing slash goes before comparison, so both sources yield one base.
  expect(kessamApiBases({ KESSAM_API_BASE_URL: `${base}/` })).toEqual([base]);
  expect(isKessamApiBaseURL('http://127.0.0.1:9/v1/', env)).toBe(true);
  expect(isKessamApiBaseURL('', {})).toBe(false);
});

// A shared beginning is not enough: the base must end at a slash.
test.each([
  [`${base}/chat/completions`, base],
  [`${base}x`, ''],
  ['http://127.0.0.1:9/v1', 'http://127.0.0.1:9/v1'],
  [undefined, ''],
])('a request to %s lies under %j', (url, matched) => {
  expect(matchedKessamRequestBase(url, env)).toBe(matched);
});

// A blank origin adds no query.
test.each([
  [base, 'terminal', 'https://api.kessam.example/wizard?from=terminal'],
  ['http://h/API/V2/', 'a b', 'http://h/wizard?from=a%20b'],
  ['http://h/v1', ' ', 'http://h/v1/wizard'],
  ['', 'terminal', ''],
])('the wizard of %j from %j is %j', (baseURL, from, url) => {
  expect(wizardURLForApiBase(baseURL, { from })).toBe(url);
});
