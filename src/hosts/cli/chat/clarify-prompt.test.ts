/*
 * Plays scripted answers into `runClarifyPrompt` and `readConfirmLine` and checks what they make
 * of them. The question cases take their answers from an array and run without a timer. The cases
 * about time use a real `LineQueue`, in which a line either never comes or is pushed before it is
 * asked for.
 */
import { expect, test } from 'vitest';
import type { ClarifyQuestion } from '../../../common/interaction.ts';
import { tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';
import { answerOrAbort, LineQueue } from '../line-queue.ts';
import { readConfirmLine, runClarifyPrompt } from './clarify-prompt.ts';

const options = ['A', 'B'].map((label) => ({ id: label, label }));
const base = { id: 'x', prompt: 'Which?', optional: false };
const single = { ...base, type: 'single', options, allowOther: true, allowNote: false } as const;
const multi = { ...single, type: 'multi' } as const;

function answering(questions: ClarifyQuestion[], answers: string[]) {
  // Once the list is empty, a further prompt fails the test, so an answer that is wrongly refused
  // cannot make it loop forever.
  const ask = async () => answers.shift() ?? expect.unreachable('asked once too often');
  return runClarifyPrompt({ title: '', intro: '', questions }, { write() {}, ask, t });
}

// Two options and `allowOther` make 1 to 3 the valid numbers. In the first row all answers before
// the last are refused: empty, out of range, or not one plain number. In the multi row `2，3、1 2`
// comes to 2, 3 and 1, which is B, the free text and A.
test.each<[ClarifyQuestion, string[], object]>([
  [single, ['', '0', '4', '1a', '1.5', '1 2', '2'], { choice: 'B' }],
  [{ ...single, allowNote: true }, ['3', '', 'mine', 'why'], { choice: 'mine', note: 'why' }],
  [{ ...single, optional: true }, [''], { choice: '' }],
  [multi, [',', '2，3、1 2', 'mine'], { choices: ['B', 'A'], other: 'mine' }],
  [{ ...base, type: 'text' }, ['', ' words '], { value: 'words' }],
])('case %#: the answers become an item', async (question, answers, item) => {
  expect(await answering([question], answers)).toEqual({ items: [{ id: 'x', ...item }] });
});

test('Q drops the answers given so far', async () => {
  expect(await answering([single, multi], ['1', 'Q'])).toEqual({ cancelled: true });
});

test('an answer that does not come in time cancels', async () => {
  const ask = async (_prompt: string, timeout?: AbortSignal) => answerOrAbort(await new LineQueue().next(timeout));
  const request = { title: '', intro: '', questions: [single] };
  // Nothing is ever pushed to this queue, so the timer of 1 ms decides.
  expect(await runClarifyPrompt(request, { write() {}, ask, t, timeoutMs: 1 })).toEqual({ cancelled: true });
});

test('a line that may be left out is null when it does not come in time, and no other failure is', async () => {
  const lines = new LineQueue();
  const ask = async (timeout?: AbortSignal) => answerOrAbort(await lines.next(timeout));
  expect(await readConfirmLine(ask, { timeoutMs: 1 })).toBeNull();
  // The wait that ran out above must not swallow this line.
  lines.push('y');
  expect(await readConfirmLine(ask, { timeoutMs: 60_000 })).toBe('y');
  lines.push('later');
  expect(await readConfirmLine(ask)).toBe('later');
  await expect(readConfirmLine(() => Promise.reject(new Error('broken')), { timeoutMs: 60_000 })).rejects.toThrow(
    'broken',
  );
});
