/*
 * Tests how a transcript is written, stored and replaced, against a fake recogniser, model and
 * store. `listen` builds a board with one sound card `a`; each test sends requests for it, waits
 * with `done`, and compares what was stored with what the card's note and hints hold.
 */
import { expect, test } from 'vitest';
import { effectScope, ref } from 'vue';
import { codedError } from '../../../../src/common/errors.ts';
import type { TranscribeOptions } from '../../../../web/services/voice/transcribe-file.ts';
import { createTr } from '../../texts/dictionary.ts';
import { type CardNote, createCardMaps } from '../session/card-records.ts';
import { createTranscripts } from './transcripts.ts';

interface Setup {
  note?: CardNote;
  /** What the recogniser makes of the file. */
  hear?(options: TranscribeOptions): Promise<{ reason: string; error?: string }>;
  /** What a model makes of a piece of it. */
  hearSpan?(start: number): object;
}

const said = (text: string) => ({ speaker: '', start: 0, end: 1, text, definite: true });

/** A board with one sound, whose text is written down. */
function listen({ note, hear, hearSpan }: Setup) {
  const cards = createCardMaps();
  cards.media.set('a', { url: '', kind: 'audio', path: 'talk.wav', name: 'talk.wav' });
  cards.notes.set('a', { entryId: 'k_1', ...note });
  const stored: unknown[] = [];
  const starts: number[] = [];
  const os = {
    voice: {
      transcribeFile: (_: string, options: TranscribeOptions) => ({
        // Without `hear` the session fails with the code `unavailable`, the one failure after
        // which the transcript is tried with a model instead.
        cancel() {},
        done: hear?.(options) ?? Promise.reject(codedError('unavailable', 'no recogniser')),
      }),
    },
    async invoke(_: string, { start }: { start: number }) {
      // Keeps the order of the calls, to show that each span begins where the last one pointed.
      starts.push(start);
      return { data: hearSpan?.(start) };
    },
  };
  const context = {
    os,
    tr: createTr({ lang: 'en' }),
    api: { inv: async ({ content }: { content: string }) => stored.push(content) },
    models: { recognition: ref({ models: [], preset: hearSpan ? 'ears' : '' }), ask: async () => '' },
  };
  const board = { cards, document: { kb: 'b_1' } };
  // `createTranscripts` registers a cleanup on its scope, so it needs one even outside a
  // component. Nothing stops this scope, so no transcript is cancelled by it.
  const transcripts = effectScope(true).run(() => createTranscripts(board as never, context as never));
  if (!transcripts) throw new Error('no transcripts');
  // `request` returns nothing to wait for, so the end is seen when `writing` becomes null. The
  // fake store is called in the same synchronous run, so `stored` is already filled by then.
  const done = () => expect.poll(() => transcripts.writing.value).toBeNull();
  return { transcripts, cards, stored, starts, done, text: () => transcripts.textOf('a') };
}

/**
 * Delivers one segment and then ends with a reason other than `done`. That becomes an error
 * without the `unavailable` code, so no model is asked.
 */
const breakOff = async ({ onPartial }: TranscribeOptions) => {
  onPartial?.('', { segments: [said('The beginning')] });
  return { reason: 'error', error: 'The line is dead' };
};

test('a transcript that breaks off is kept, with a word about it', async () => {
  const { transcripts, cards, stored, done } = listen({ hear: breakOff });
  transcripts.request('a', 'text');
  await done();
  // The note had no transcript before, so the partial text is stored in spite of the failure.
  expect([stored, cards.hints.get('a')]).toEqual([['- [00:00] The beginning'], 'The line is dead']);
});

test('it replaces an earlier text only when the user agrees and it is whole', async () => {
  const note = { transcript: '- [00:00] All of it', lines: [{ t: 0, speaker: '', text: 'All of it' }] };
  const { transcripts, stored, done, text } = listen({ note, hear: breakOff });
  transcripts.request('a', 'text');
  // The first request only asks; the same request again counts as the user's consent.
  expect([transcripts.writing.value, transcripts.replacing.value]).toEqual([null, { card: 'a', what: 'text' }]);
  transcripts.request('a', 'text');
  expect(transcripts.writing.value?.card).toBe('a');
  await done();
  // An earlier transcript existed, so the failure puts its lines back and stores nothing.
  expect([text(), stored]).toEqual(['All of it', []]);
});

test('without a recogniser a model hears the file piece by piece', async () => {
  const { transcripts, cards, stored, starts, done } = listen({
    hearSpan: (start) => ({
      start,
      text: `From ${start}`,
      total: 300,
      ...(start < 240 ? { next: start + 120 } : { done: true }),
    }),
  });
  transcripts.request('a', 'text');
  await done();
  // The answer for 0 points to 120 and that for 120 to 240; the one for 240 says `done`, which
  // ends the loop.
  expect(starts).toEqual([0, 120, 240]);
  // Each stamp comes from the start the model reports: 120 seconds become 02:00.
  expect(stored).toEqual(['- [00:00] From 0\n- [02:00] From 120\n- [04:00] From 240']);
  // The total reported with each span is kept as the sound's duration.
  expect(cards.notes.get('a')?.duration).toBe(300);
});
