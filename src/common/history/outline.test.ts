/*
 * Checks both outlines on literal records that carry their time and file either at the top level
 * or under `meta`.
 */
import { expect, test } from 'vitest';
import { historyFileNav, historyUserNav } from './outline.ts';

test('questions are labelled by their first twenty characters on one line', () => {
  // The blank question still gets an entry, with an empty label; the assistant's text gets none.
  const records = [
    { role: 'user', id: 'a', content: ' What is\n\nin this rather long file?', meta: { timestamp: 'T1' } },
    { role: 'assistant', id: 'b', content: 'Text' },
    { role: 'user', id: 'c', content: ' \n', time: 'T2' },
  ];
  expect(historyUserNav(records)).toEqual([
    { id: 'a', label: 'What is in this rath…', time: 'T1' },
    { id: 'c', label: '', time: 'T2' },
  ]);
});

test('a file counts once, at its latest delivery, from records and rows alike', () => {
  // The second delivery of `a.txt` replaces the first and moves it ahead of `b.txt`; the `llm`
  // file is dropped because of its tool name.
  const records = [
    { role: 'tool', name: 'send_file', meta: { timestamp: 'T1', file: { path: '/w/a.txt', size: 1 } } },
    { role: 'tool', name: 'send_file', time: 'T2', file: { path: '/w/b.txt', name: 'B' } },
    { role: 'tool', name: 'llm', time: 'T3', file: { path: '/w/c.png' } },
    { role: 'tool', name: 'send_file', time: 'T4', file: { path: '/w/a.txt', size: 2 } },
  ];
  expect(historyFileNav(records)).toEqual([
    { path: '/w/a.txt', name: 'a.txt', size: 2, time: 'T4' },
    { path: '/w/b.txt', name: 'B', size: 0, time: 'T2' },
  ]);
});
