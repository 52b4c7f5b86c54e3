/*
 * Checks the order, merging, cancelling and failure handling of the index queue with stub workers
 * in place of real indexing. A lane takes up its first job only after a turn of the event loop, so
 * requests made in one go are all queued before any runs.
 */
import { expect, test, vi } from 'vitest';
import { createIndexQueue, type IndexJob } from './queue.ts';

/** A queue whose jobs end only when the test says so. */
function heldQueue() {
  // `ids` is captured at the start because a repeated job is the same object, and gets a new `ids`
  // array for its next run.
  const started: { job: IndexJob; ids: string[]; end: PromiseWithResolvers<void> }[] = [];
  const queue = createIndexQueue({
    processJob(job) {
      const end = Promise.withResolvers<void>();
      started.push({ job, ids: job.ids, end });
      return end.promise;
    },
  });
  // An empty list gives undefined, which keeps `waitUntil` polling until a job has started.
  return { queue, next: () => vi.waitUntil(() => started.shift(), { interval: 1 }) };
}

test('index jobs merge, and run in batches of one base that let other bases in between', async () => {
  const batches: string[] = [];
  const queue = createIndexQueue({ processIndexBatch: async (jobs) => batches.push(`${jobs[0].kb}:${jobs.length}`) });
  for (let n = 0; n < 240; n++) {
    queue.enqueue({ kb: 'a', id: `e${n % 120}` });
    if (n === 10) queue.enqueue({ kb: 'b', id: 'e' });
  }
  expect([queue.snapshot().pending, queue.snapshot('a').items.length]).toEqual([121, 20]);
  await queue.flush();
  // The job of b was queued twelfth. The first batch passes over it to collect e0 to e49, which
  // leaves b at the front; the other 70 follow as 50 and 20.
  expect(batches).toEqual(['a:50', 'b:1', 'a:50', 'a:20']);
});

test('a job that is requested while it runs goes again, last and with only the new ids', async () => {
  const { queue, next } = heldQueue();
  queue.enqueue({ kb: 'a', phase: 'related', ids: ['1', '2'] });
  queue.enqueue({ kb: 'a', phase: 'related', ids: ['2', '3'] });
  const first = await next();
  queue.enqueue({ kb: 'a', phase: 'related', ids: ['9'] });
  queue.enqueue({ kb: 'a', id: 'e' });
  // The index job waits in the same lane behind the held one, so only the timeout ends this flush.
  // The repeat request is a mark on the running job and does not count as pending.
  expect(await queue.flush('a', { phases: ['index'], timeoutMs: 5 })).toMatchObject({ running: 1, pending: 1 });

  first.end.resolve();
  const between = await next();
  between.end.resolve();
  expect([first.ids, between.job.id, (await next()).ids]).toEqual([['1', '2', '3'], 'e', ['9']]);
});

test('cancelling asks a running job to stop, but does not spoil a later request', async () => {
  const { queue, next } = heldQueue();
  expect(queue.cancelPhase('a', 'related')).toBe(false);
  queue.enqueue({ kb: 'a', phase: 'related' });
  queue.enqueue({ kb: 'a', id: 'e', phase: 'extract' });
  const { job, end } = await next();
  queue.cancel('a', 'e');
  expect([queue.cancelPhase('a', 'related'), job.cancelled, queue.snapshot().pending]).toEqual([true, true, 0]);

  // This marks the running job to go again, and `finish` clears `cancelled` before it puts the job
  // back in its lane.
  queue.enqueue({ kb: 'a', phase: 'related' });
  end.resolve();
  expect((await next()).job.cancelled).toBe(false);
});

test('failed jobs leave the queue, and the latest are remembered', async () => {
  const queue = createIndexQueue({ processJob: ({ id }) => Promise.reject(new Error(`no ${id}`)) });
  for (let n = 0; n < 60; n++) queue.enqueue({ kb: 'a', id: `e${n}` });
  // Failures are kept newest first and cut at 50, so e59 leads and e0 to e9 are forgotten. `flush`
  // resolves even though every job failed.
  const { items, ...counts } = await queue.flush('a');
  expect([counts, items[0]]).toMatchObject([
    { pending: 0, running: 0, failed: 50 },
    { state: 'failed', error: 'no e59' },
  ]);
});
