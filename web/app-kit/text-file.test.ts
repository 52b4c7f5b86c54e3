/*
 * Runs one text file through reading, a change from outside, saving and a move, against a started
 * server and real files in its workspace. The steps build on each other: each relies on the
 * version and the known text that the one before has left.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { MIB } from '../../src/common/human-size.ts';
import { writeTree } from '../../test/support/home.ts';
import { startServer } from '../../test/support/server.ts';
import { createTextFile } from './text-file.ts';

test("another's text is taken over, but not once something has been typed, and then the next save asks", async () => {
  const { origin, token, workspace } = await startServer();
  writeTree(workspace, { 'a.txt': 'one' });
  const choose = vi.fn(async () => 'cancel');
  const fileUrl = (path: string) => `${origin}/api/files?path=${path}&token=${token}`;
  const file = createTextFile({ fileUrl, choose, lang: 'en', t: String } as never, 'a.txt');
  expect([await file.read(), await file.newer(() => true)]).toEqual(['one', undefined]);

  writeFileSync(join(workspace, 'a.txt'), 'another');
  // The other text is fetched but not adopted, so the old version stays and the save below is
  // refused until the user has chosen.
  expect([await file.newer(() => false), file.known()]).toEqual([undefined, 'one']);
  expect([await file.save('typed'), choose.mock.calls.length]).toEqual(['kept', 1]);
  // Adopting the text also takes over its version, so this save goes through without a question.
  expect([await file.newer(() => true), await file.save('typed')]).toEqual(['another', 'saved']);

  writeTree(workspace, { huge: '' });
  // Truncating to a greater length makes the file grow, here past the limit of 200 MiB.
  truncateSync(join(workspace, 'huge'), 600 * MIB);
  file.moveTo('huge');
  await expect(file.read()).rejects.toThrow('too large');
});
