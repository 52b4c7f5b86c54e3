/*
 * Exercises the record builders, the pairing of tool calls with results, and the check that blocks
 * editing. For the pairing cases, build turns each step of a short notation into a record, and
 * show turns the sanitized list back into that notation for comparison.
 */
import { describe, expect, test } from 'vitest';
import { userContentEditBlocked } from './editable.ts';
import { assistantMessage, type Message, noticeMessage, toolMessage, userMessage } from './record.ts';
import { sanitizeToolSequence } from './tool-sequence.ts';

test('records carry no empty optional fields', () => {
  expect(Object.keys(assistantMessage(null, []))).toEqual(['id', 'role', 'content', 'meta']);
  expect(toolMessage({ toolCallId: 'a', name: 'grep', isError: false, media: [] }).meta).toEqual({
    timestamp: expect.any(String),
  });
});

test("the caller's meta is merged over the standard one", () => {
  expect(userMessage(undefined, { channel: 'web', meta: { source: 'message' } })).toMatchObject({
    id: expect.stringMatching(/^msg_/),
    content: '',
    channel: 'web',
    meta: { timestamp: expect.any(String), source: 'message' },
  });
  expect(noticeMessage('x').meta.noticeType).toBe('error');
  expect(noticeMessage('x', { type: 'info', meta: { noticeType: 'guard' } }).meta.noticeType).toBe('guard');
});

describe('pairing tool calls and results', () => {
  /** "A:ab" calls a and b, "T:a" answers a, "U" is a user message and "N" a notice. */
  function build(step: string): Message {
    // A step without a colon leaves ids empty. Each letter after "A:" becomes one call, so "A:aab"
    // makes three calls, two of them with the same id.
    const [kind, ids = ''] = step.split(':');
    if (kind === 'A')
      return assistantMessage(
        step,
        Array.from(ids, (id) => ({ id, name: 'grep' })),
      );
    if (kind === 'T') return toolMessage({ toolCallId: ids, name: 'grep', content: step });
    return kind === 'U' ? userMessage(step) : noticeMessage(step);
  }
  // A placeholder result is known by its empty name, and shows as "?" and the call's id.
  const show = (message: Message) =>
    message.role === 'tool' && !message.name ? `?${message.toolCallId}` : message.content;

  test.each([
    ['A:ab T:b U', 'A:ab T:b ?a U'],
    ['A:a N T:a', 'A:a N T:a'],
    ['A:a N U', 'A:a N ?a U'],
    ['T:a A:a T:a T:a', 'A:a T:a'],
    ['A:a A:b T:a T:b', 'A:a ?a A:b T:b'],
    ['U A:aab', 'U A:aab ?a ?b'],
  ])('%s becomes %s', (given, expected) => {
    // Freezing the list makes any attempt to change it in place throw; the records themselves are
    // not frozen.
    const sanitized = sanitizeToolSequence(Object.freeze(given.split(' ').map(build)));
    expect(sanitized.map(show).join(' ')).toBe(expected);
    expect(sanitizeToolSequence(sanitized)).toEqual(sanitized);
  });
});

// Leading upload lines are passed over, but a blank line is not: "\n(cited app: Notes)" is judged
// by its empty first line, so it stays editable. A marker counts on any line that also holds its
// ">".
test.each([
  ['', false],
  ['(uploaded file: a.txt)\nSum it up', false],
  ['please handle the file a.txt', true],
  ['（已上传图片：a.png）\n （引用应用：记事本）\n看看', true],
  ['\n(cited app: Notes)', false],
  ['Hello\n(cited app: Notes)', false],
  ['Hello\nsee <@app:notes|Notes>', true],
  ['<@ask:x\n>', false],
  ['<@file:a|a>', false],
])('editing %j is blocked: %s', (content, blocked) => {
  expect(userContentEditBlocked(content)).toBe(blocked);
});
