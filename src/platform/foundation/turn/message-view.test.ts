/*
 * Checks how a tool call's name and raw arguments become the view that channels show. The table
 * uses English titles; the last test passes no translation function and so expects no title.
 */
import { expect, test } from 'vitest';
import { tEnglish } from '../i18n/i18n.ts';
import { toolCallView } from './message-view.ts';

// Several rows have missing or malformed arguments, which must still give a title. The name
// 'constructor' must not match what objects inherit.
test.each([
  ['read_file', undefined, '{}', 'Read '],
  ['exec', { command: 'a\n  b' }, 'a b', 'Run a\n  b'],
  ['exec', { action: 'kill', job_id: 'j' }, 'kill j', 'Run kill j'],
  ['edit_file', { path: 'a', insert_after_line: 0 }, 'a', 'Insert into a after line 0'],
  ['edit_file', { path: 'a', edits: [{}, {}] }, 'a', 'Edit a (changes: 2)'],
  ['fetch', { urls: [...'abcde'] }, '{"urls":["a","b","c","d","e"]}', 'Fetch a, b (+3)'],
  ['fetch', { requests: [null] }, '{"requests":[null]}', 'Fetch ...'],
  ['skills', { action: 'load', name: 'pdf' }, 'load', 'Skills: load pdf'],
  ['mcp__a__b', [1], '[1]', 'Call the MCP tool mcp__a__b'],
  ['constructor', {}, '{}', 'Use constructor'],
])('%s with %j is shown as %j and titled %j', (name, args, preview, title) => {
  expect(toolCallView({ id: 'c', name, arguments: args }, tEnglish)).toMatchObject({ preview, title });
});

test('a model call shows its prompt and the attachments that the tool will take', () => {
  // The prompt is one character over its limit. The blank and the number are dropped before the
  // first four attachments are taken.
  const args = { prompt: 'x'.repeat(2001), attachments: ['a', ' ', 7, 'b', 'c', 'd', 'e'] };
  expect(toolCallView({ id: 'c', name: 'llm', arguments: args })).toStrictEqual({
    id: 'c',
    name: 'llm',
    preview: `${'x'.repeat(120)}…`,
    prompt: `${'x'.repeat(2000)}…`,
    attachments: ['a', 'b', 'c', 'd'],
  });
});
