/*
 * Checks how a conversation gets its title, from the choice of what to show to the dialogue text
 * that a model is given to name it. The model is a stub, so its reply is fixed and its calls can
 * be counted. The fitting cases measure block lengths, not the text.
 */
import { expect, test, vi } from 'vitest';
import { assistantMessage, noticeMessage, toolMessage, userMessage } from '../../common/message/record.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { formatSessionDialogue } from './dialogue.ts';
import { generateSessionTitle, sessionDisplayTitle } from './title.ts';

const t = tEnglish;
const at = (timestamp: string) => ({ meta: { timestamp } });
/**
 * Each turn repeats its own index: lengths 2 and 3 give `00` and `111`.
 */
const questions = (...lengths: number[]) =>
  lengths.map((length, turn) => userMessage(`${turn}`.repeat(length), at('')));

// The folder preamble goes only when it is complete; the row that breaks off after the first line
// is shown whole. A question is cut at 120 characters, not at the 60 of a stored title.
test.each([
  [{ title: ' Named ', lastUserMessage: 'q' }, 'Named'],
  [{ lastUserMessage: 'use <@skill:pdf|PDF>' }, 'use @PDF'],
  [{ lastUserMessage: '(Mounted local folder "a")\n- x\nPlease help me with this folder: \n tidy it' }, 'tidy it'],
  [{ lastUserMessage: '（已挂载本地目录「a」）\n请基于该目录协助我：整理' }, '整理'],
  [{ lastUserMessage: '(Mounted local folder "a" but no more' }, '(Mounted local folder "a" but no more'],
  [{ lastUserMessage: 'x'.repeat(200) }, 'x'.repeat(120)],
  [{}, 'New chat'],
])('%j is shown as %j', (session, title) => {
  expect(sessionDisplayTitle(session)).toBe(title);
});

test('a generated title loses its quotes, and an empty conversation costs no request', async () => {
  // Quotes are stripped at the ends only, so those around `done` survive.
  const llm = { gather: vi.fn(() => Promise.resolve({ text: ' 「It\'s "done" now」\n' })) };
  // A notice alone gives an empty dialogue, which returns before the request.
  expect(await generateSessionTitle({ llm, messages: [noticeMessage('failed')], t })).toBe('');
  expect(llm.gather).not.toHaveBeenCalled();
  expect(await generateSessionTitle({ llm, messages: [userMessage('hi')], t })).toBe('It\'s "done" now');
});

test('the dialogue labels the first block of each hour', () => {
  const text = formatSessionDialogue(
    [
      noticeMessage('skipped', at('2027-01-02T09:00:00')),
      userMessage(' hi ', at('2027-01-02T09:05:00')),
      assistantMessage(
        '',
        [
          { id: 'a', name: 'exec' },
          { id: 'b', name: '' },
        ],
        at('2027-01-02T10:00:00'),
      ),
      toolMessage({ toolCallId: 'a', name: 'exec', content: `a\n b${'x'.repeat(500)}`, ...at('2027-01-02T10:01:00') }),
    ],
    t,
  );
  // The notice gives no block, so 09:05 is the first of its hour. The result at 10:01 shares its
  // hour with the calls and gets no label. Its text is `a b` plus 397 letters, 400 in all before
  // the ellipsis.
  expect(text.split('\n\n')).toEqual([
    '[2027-01-02 09:05:00] User: hi',
    '[2027-01-02 10:00:00] Tool call: exec',
    'Tool call: tool',
    `Tool result: exec — a b${'x'.repeat(397)}…`,
  ]);
});

// `User: ` adds 6 characters, so an uncut turn of 1000 makes a block of 1006. The two shortened
// blocks of the second case add up to 5000. In the last two cases middle turns give way to a
// single gap.
test.each([
  [[6000], [5001]],
  [
    [3000, 3000],
    [2251, 2749],
  ],
  [
    [1000, 4000, 1000],
    [1006, 'gap', 1006],
  ],
  [
    [1500, 1501, 1502, 1503, 1504],
    [1506, 1507, 'gap', 1510],
  ],
])('turns of %j characters are fitted as %j', (lengths, fitted) => {
  const blocks = formatSessionDialogue(questions(...lengths), t).split('\n\n');
  expect(blocks.map((block) => (block.startsWith('User') ? block.length : 'gap'))).toEqual(fitted);
});
