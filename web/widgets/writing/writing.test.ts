/*
 * Runs the writing capability against a stubbed agent and checks the prompt, the cleaned answer
 * and the error messages.
 */
import { expect, test, vi } from 'vitest';
import { createWritingCapability } from './writing.ts';

test('a run sends the policy, the context and the text, and unwraps the answer', async () => {
  const ask = vi.fn(async () => ({ text: '```Markdown\nShort.\n```' }));
  const writing = createWritingCapability({ ask, lang: () => 'en-US' });
  // The prefix is dropped, the unknown policy becomes the general one and the timeout of 0 gives
  // way to the default.
  const result = await writing.run({
    action: 'ai-shorten',
    text: ' Long. ',
    policy: 'typo',
    context: { a: 1 },
    timeoutMs: 0,
  });
  expect(result).toEqual({ action: 'shorten', text: 'Short.' });
  expect(ask).toHaveBeenCalledWith(
    expect.stringMatching(
      /^You are a writing assistant\. Use clear, .*fences\.\n\nContext:\n\{"a":1\}\n\nSource:\nLong\.$/,
    ),
    { timeoutMs: 120_000 },
  );
});

test.each([
  [{ text: 'x' }, 'unknown writing action: (empty)'],
  [{ action: 'polish', text: ' ', buildPrompt: () => 'p' }, 'writing text is required'],
  [{ action: 'polish', text: 'x', buildPrompt: () => null }, 'writing prompt is empty'],
  [{ action: 'polish', text: 'x' }, 'AI 没有返回可用内容'],
])('%j fails', async (input, message) => {
  // 'fr' counts as Chinese, hence the last row's message. The answer is nothing but two fences, so
  // cleaning leaves it empty.
  await expect(createWritingCapability({ ask: async () => '``` ```', lang: 'fr' }).run(input)).rejects.toThrow(message);
});
