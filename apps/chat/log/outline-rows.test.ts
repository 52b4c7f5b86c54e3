/*
 * Merges stored and loaded questions, then adds date lines to the same rows.
 */
import { expect, test } from 'vitest';
import type { UserItem } from '../../../web/chat/turn/items.ts';
import { mergeUserNav, userNavDateRows } from './outline-rows.ts';

const asked = (id: string, content: string): UserItem => ({ kind: 'user', id, content, time: '', channel: 'web' });

test('the outline covers questions that are not loaded and those that are not stored yet, each once', () => {
  const stored = [
    { id: 'a', label: 'Old', time: '2020-01-01T12:00' },
    { id: 'a', label: 'Twin', time: '' },
    { id: 'b', label: 'Raw', time: '' },
    { id: 'c', label: 'Later', time: '2020-01-01T13:00' },
  ];
  // The first entry of an id wins, b takes its label and index from the loaded list, and the echo
  // is keyed by its index.
  const rows = mergeUserNav(stored, [asked('b', 'Loaded'), asked('', 'Echo')], ({ content }) => content);

  expect(rows.map(({ n, label, index }) => [n, label, index])).toEqual([
    [1, 'Old', -1],
    [2, 'Loaded', 0],
    [3, 'Later', -1],
    [4, 'Echo', 1],
  ]);
  // Rows without a time stay under the date before them.
  expect(userNavDateRows(rows, 'en-US').map(({ label }) => label)).toEqual([
    '1/1/2020',
    'Old',
    'Loaded',
    'Later',
    'Echo',
  ]);
});
