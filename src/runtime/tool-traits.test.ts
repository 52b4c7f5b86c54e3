/*
 * Checks how tool calls are presented in three places: the preview and title in a chat, the
 * question put to the user, and the shortened arguments in the log. The cases are tables of a tool
 * name, its arguments and the expected form. Many arguments are incomplete or of the wrong type on
 * purpose, since a model may send anything and the presentation must not throw.
 */
import { expect, test } from 'vitest';
import { describe } from '../agent/tools/describe.ts';
import { tEnglish as t } from '../platform/foundation/i18n/i18n.ts';
import { compactToolArgs } from '../platform/foundation/log/tool-arguments.ts';
import { toolCallView } from '../platform/foundation/turn/message-view.ts';
// Loads the records of all tools, and with them what there is to know of their calls.
import './harness/harness.ts';

/**
 * The cast lets the tables pass undefined, arrays and strings where a call should carry an object.
 */
const callOf = (name: string, args: unknown) => ({ id: 'c', name, arguments: args as object });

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
  expect(toolCallView(callOf(name, args), t)).toMatchObject({ preview, title });
});

test('a model call shows its prompt and the attachments that the tool will take', () => {
  // The prompt is one character over its limit of 2000, so it is cut and marked. Of the seven
  // attachments the blank and the number drop out, and of the five left only the first four are
  // kept.
  const args = { prompt: 'x'.repeat(2001), attachments: ['a', ' ', 7, 'b', 'c', 'd', 'e'] };
  // Without a translator there is no title, and the strict comparison would notice one, even if
  // undefined.
  expect(toolCallView(callOf('llm', args))).toStrictEqual({
    id: 'c',
    name: 'llm',
    preview: `${'x'.repeat(120)}…`,
    prompt: `${'x'.repeat(2000)}…`,
    attachments: ['a', 'b', 'c', 'd'],
  });
});

// Missing values must still give a readable question, such as `?` for a message without content.
// Five addresses are shown as two and `(+3)`, so the user knows that there are more.
test.each([
  ['web_search', { query: 'q'.repeat(50), topic: 'news' }, `${'q'.repeat(40)}… · news`],
  ['message', { target: 'session' }, '(session) to ?'],
  ['live', { action: 'start', input: ' cam ', format: 'v4l2' }, '-f v4l2 -i cam'],
  ['live', { action: 'start', input: 'SCREEN:1' }, 'screen: SCREEN:1'],
  ['live', { action: 'start', source: 'CMD', stream: true, input: 'top' }, 'cmd(stream): top'],
  ['live', { action: 'stop' }, 'Use live'],
  ['browser', { action: 'click', ref: 'e3' }, 'click e3'],
  ['fetch', { urls: ['a', 'b', 'c', 'd', 'e'] }, 'a, b (+3)'],
])('the question about %s %j says "%s"', (name, args, text) => {
  expect(describe(callOf(name, args), t)).toContain(text);
});

// Sizes are in bytes, with 1024 to the kilobyte: 1536 gives 1.5KB. Values that are not text are
// measured as JSON, so `[1]` counts 3B. Commands and old strings keep a beginning, of 200 and 80
// characters, while header values are masked.
test.each([
  ['write_file', { path: 'a', content: 'x'.repeat(1536) }, { path: 'a', content: '[text 1.5KB]' }],
  [
    'edit_file',
    { edits: [{ old_string: 'o'.repeat(90), new_string: 'new' }, null], line_edits: [{ new_string: '' }] },
    {
      edits: [{ old_string: `${'o'.repeat(80)}…`, new_string: '[text 3B]' }, null],
      line_edits: [{ new_string: '[text 0B]' }],
    },
  ],
  ['llm', { prompt: 'hi', messages: [1] }, { prompt: '[text 2B]', messages: '[text 3B]' }],
  ['exec', { command: 'x'.repeat(300), env: {} }, { command: `${'x'.repeat(200)}…` }],
  ['fetch', { headers: { a: 'b' } }, { headers: { a: '***' } }],
  ['memory', { action: 'add', content: 'private' }, { action: 'add', content: '[text 7B]' }],
  ['memory', 'not a record', {}],
])('the arguments of %s are logged without their long texts', (tool, args, logged) => {
  // The same arguments go on to the tool, so shortening must build a new object; the copy shows
  // that the original was not changed.
  const before = structuredClone(args);
  expect(compactToolArgs(tool, args)).toStrictEqual(logged);
  expect(args).toEqual(before);
});
