/*
 * Exercises edit_file on a real file in a temporary workspace and compares the bytes left on disk
 * with the answer given. The main block runs once in each file mode, since both must behave alike.
 * The last test aborts edits at different moments and expects either the old file or the new one,
 * never a mixture.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { createEditFileTool } from './file-tools.ts';

async function edit(before: string | Buffer, args: object, setup?: ToolSetup) {
  const { run, workspace } = toolBench([createEditFileTool(t)], { files: { f: before }, ...setup });
  const result = await run('edit_file', { path: 'f', ...args });
  // Returned as raw bytes, since decoding would hide damage to a file that is not UTF-8.
  return { ...result, after: readFileSync(join(workspace, 'f')) };
}

describe.each(['thread', 'worker'])('in the %s', (mode) => {
  // Set before each test and undone after it, so the forced mode does not leak into the abort test
  // below.
  beforeEach(() => void vi.stubEnv('OSTREL_FILE_IO_FORCE', mode));
  afterEach(() => vi.unstubAllEnvs());

  test('an edit is written, byte-order mark and all, and shown with three lines around it', async () => {
    const { content, after } = await edit('\ufeff1\n2\n3\n4\n5\n6\n7\n8\n9', { old_string: '5', new_string: '五' });
    expect(after.toString()).toBe('\ufeff1\n2\n3\n4\n五\n6\n7\n8\n9');
    const snippet = '     2|2\n     3|3\n     4|4\n     5|五\n     6|6\n     7|7\n     8|8';
    expect(content).toBe(`Edited f: 1 replaced.\n${t('builtin.editSnippet', { snippet })}`);
  });

  // Both edits touch the very start of the text, where new content could slip in ahead of the
  // mark.
  test.each([
    { insert_after_line: 0, new_string: 'x' },
    { start_line: 1, end_line: 1, new_string: 'x\na' },
  ])('%j leaves the byte-order mark at the top', async (args) => {
    expect((await edit('\ufeffa', args)).after.toString()).toBe('\ufeffx\na');
  });

  test.each([
    ['a\nb', { start_line: 1, end_line: 2, new_string: '' }, 'deleted lines 1-2'],
    ['a\nb', { insert_after_line: 1, new_string: 'x\ny' }, 'inserted 2 line(s) after line 1'],
  ])('%j edited with %j says "%s"', async (before, args, summary) => {
    expect((await edit(before, args)).content).toContain(summary);
  });

  const replacement = { old_string: 'caf', new_string: 'tea' };
  // In the batch, the first edit turns 'cafe' into 'teae', and then 'teas' is not found. The
  // answer shows that intermediate text, but nothing of it reaches the disk. The file of 17 MiB is
  // just over the limit of 16.
  test.each([
    [
      'a batch that fails half-way',
      'cafe',
      { edits: [replacement, { old_string: 'teas', new_string: '' }] },
      '     1|teae',
    ],
    ['no mode', 'cafe', {}, t('builtin.editUsage')],
    ['Latin-1', Buffer.from('café', 'latin1'), replacement, t('builtin.editNotUtf8')],
    ['too many places to name', 'caf '.repeat(60), replacement, '1, 1, …). Add'],
    ['too many lines to diagnose', 'x\n'.repeat(20_000), replacement, t('builtin.editDiagSkipped')],
    ['too large', Buffer.alloc(17 * 1024 * 1024, 'caf'), replacement, '16.0MB'],
  ])('%s leaves the file as it was', async (_, before, args, text) => {
    const { isError, content, after } = await edit(before, args);
    expect({ isError, content }).toEqual({ isError: true, content: expect.stringContaining(text) });
    expect(after.equals(Buffer.from(before))).toBe(true);
  });
});

// The delays aim at different stages of the edit. Which side wins may vary, so the test accepts
// both outcomes as long as isError agrees with the file.
test.each([0, 60, 120])('an abort after %i ms leaves the file whole, and as the answer says', async (delay) => {
  const filler = 'x'.repeat(8 * 1024 * 1024);
  const args = { old_string: 'old', new_string: 'new' };
  const { isError, content, after } = await edit(`old${filler}`, args, { signal: AbortSignal.timeout(delay) });
  expect(after.toString() === `${isError ? 'old' : 'new'}${filler}`).toBe(true);
  // The edited line is over 8 MiB long, so the answer must clip it.
  expect(content.length).toBeLessThan(101_000);
});
