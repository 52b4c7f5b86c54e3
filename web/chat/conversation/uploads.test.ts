/*
 * Runs two overlapping batches through one `createUploads`, with a stub target whose uploads
 * settle at once, and checks the order of attachment, the busy flag and the failure callback.
 */
import { expect, test, vi } from 'vitest';
import { createUploads } from './uploads.ts';

test('a file that fails, and one that comes while others are on their way, keep none from arriving', async () => {
  const attached: string[] = [];
  const failed = vi.fn();
  let chat = 'a';
  const { uploading, uploadFiles } = createUploads(() => {
    // Fixed when the target is asked, so the first batch still attaches to 'a' after `chat` has
    // changed.
    const to = chat;
    return {
      upload: ({ name }) => (name === 'bad' ? Promise.reject(new Error(name)) : Promise.resolve({ path: name })),
      attach: ({ path }) => void attached.push(`${to}/${path}`),
    };
  }, failed);

  const first = uploadFiles(['1', 'bad', '2'].map((name) => new File([], name)));
  chat = 'b';
  const second = uploadFiles([new File([], '3')]);
  await first;
  expect(uploading.value).toBe(true);
  await second;
  expect([attached, uploading.value]).toEqual([['a/1', 'a/2', 'b/3'], false]);
  expect(failed).toHaveBeenCalledExactlyOnceWith(new Error('bad'));
});
