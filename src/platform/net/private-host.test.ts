/*
 * Checks isPrivateHost on both sides of its range edges.
 */
import { expect, test } from 'vitest';
import { isPrivateHost } from './private-host.ts';

test.each([
  '',
  '[::1]',
  '2130706433',
  '::FFFF:10.0.0.1',
  '64:ff9b:1::a00:1',
  '100.64.0.1',
  '172.31.0.1',
  'febf::1%eth0',
])('%j is private', (host) => expect(isPrivateHost(host)).toBe(true));

test.each(['64:ff9b::8.8.8.8', '::ffff:808:808', '100.128.0.1', '172.15.0.1', 'fec0::1', 'fd.example', '4294967296'])(
  '%j is not',
  (host) => expect(isPrivateHost(host)).toBe(false),
);
