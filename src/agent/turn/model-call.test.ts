/*
 * Feeds `receiveReply` a made-up stream with two usage reports, which then ends or throws, and
 * checks what `onUsage` was given and what the session saved.
 */
import { expect, test, vi } from 'vitest';
import { tempHome } from '../../../test/support/home.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import type { LLMChunk } from '../../platform/llm/types.ts';
import { Session } from '../sessions/session.ts';
import { receiveReply } from './model-call.ts';

/**
 * Each report is a running total: 1 and 20 completion tokens give totals of 101 and 120.
 */
const usageAfter = (completionTokens: number) => ({
  promptTokens: 100,
  completionTokens,
  totalTokens: 100 + completionTokens,
  cachedTokens: 0,
});

test.each(['ends', 'breaks off'])(
  'every usage report of a call that %s is shown, and its last is counted',
  async (how) => {
    tempHome();
    const session = new Session(getPaths()).start();
    async function* stream(): AsyncGenerator<LLMChunk> {
      yield { type: 'usage', usage: usageAfter(1) };
      yield { type: 'usage', usage: usageAfter(20) };
      if (how === 'breaks off') throw new Error('Connection lost');
    }
    const onUsage = vi.fn();
    await receiveReply(stream, { session, handlers: { onUsage }, model: 'test/model', redact: true });

    expect(onUsage.mock.calls.map(([totals]) => totals)).toEqual([usageAfter(1), usageAfter(20)]);
    // Loaded anew by its id, so the saved state is checked. The last report replaces the first: 20
    // completion tokens, not 21.
    expect(Session.load(session.paths, null, session.id)?.usage).toEqual(usageAfter(20));
  },
);
