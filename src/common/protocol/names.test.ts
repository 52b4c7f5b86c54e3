/*
 * Checks the tables of wire names: ops and events each hold no duplicate, and no table can be
 * altered at run time.
 */
import { expect, test } from 'vitest';
import { WS_EVENTS, WS_OPS } from './names.ts';

const groups = Object.values(WS_EVENTS);

test('no wire name stands for two things', () => {
  for (const names of [Object.values(WS_OPS), groups.flatMap((group) => Object.values(group))]) {
    // An op and an event may share a name, since the two lists are checked apart.
    expect(names).toEqual([...new Set(names)]);
  }
});

test('an app that is handed the tables cannot change them', () => {
  expect([WS_OPS, WS_EVENTS, ...groups].filter((table) => !Object.isFrozen(table))).toEqual([]);
});
