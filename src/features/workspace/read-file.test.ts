/*
 * Exercises the `read_file` tool from end to end on a test bench, checking both the text for the
 * model and the structured data. The cases cover whole reads on the main thread and in a worker,
 * reads by range, size limits and aborting, files that are not text, other encodings and paths
 * that do not exist. Expected messages are built with the same English translator that the tool
 * receives, so rewording a message does not break a test.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { writeTree } from '../../../test/support/home.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { createReadFileTool } from './file-tools.ts';

// The whole-read test forces a mode through the environment, which must not leak into later tests.
afterEach(() => vi.unstubAllEnvs());

/**
 * Puts `content` into the file `f`, which `read` opens unless its arguments name another path.
 * `setup` is spread last, so a setup with its own `files` replaces `f` instead of adding to it.
 */
function reader(content: string | Uint8Array, setup?: ToolSetup) {
  const bench = toolBench([createReadFileTool(t)], { files: { f: content }, structuredOutput: true, ...setup });
  return { ...bench, read: (args = {}) => bench.run('read_file', { path: 'f', ...args }) };
}

test.each(['thread', 'worker'])(
  'a whole read (%s) numbers lines, cuts long ones and keeps to its budget',
  async (mode) => {
    vi.stubEnv('OSTREL_FILE_IO_FORCE', mode);
    // The final line break leaves an empty third line, which a whole read numbers as well.
    expect((await reader('a\r\n你\n').read()).content).toBe('     1|a\r\n     2|你\n     3|');
    expect((await reader('').read()).content).toBe(t('builtin.emptyFile'));

    const long = reader('x'.repeat(2500));
    const cut = 'x'.repeat(2000) + t('builtin.lineTruncated', { count: 500 });
    expect((await long.read()).data).toMatchObject({ content: cut, truncated: true });
    expect((await long.read({ no_truncate: true })).data).toMatchObject({
      content: 'x'.repeat(2500),
      truncated: false,
    });

    // A row is 6 digits' width, a bar and 92 characters, 99 in all, plus a line break between
    // rows. So 1000 rows take 99,999 characters, and the note follows them. The file has 2000 × 93
    // = 186,000 bytes, and its final line break makes the total 2001.
    const { content } = await reader(`${'y'.repeat(92)}\n`.repeat(2000)).read();
    expect(content.slice(99_999)).toBe(
      `\n${t('builtin.readRange', { from: 1, to: 1000, total: 2001, bytes: 186_000 })}`,
    );
  },
);

// The text has four lines: the return before a line feed is dropped from "a", but a lone one
// neither ends a line, as in "b\rb", nor disappears at the end of the file, as in "d\r".
test.each([
  [{ line: 2 }, { content: 'b\rb', from: 2, to: 2, truncated: true }],
  [
    { start_line: 3, end_line: 99 },
    { content: 'c\nd\r', to: 4 },
  ],
  [{ limit: 2 }, { content: 'a\nb\rb' }],
  [{ offset: 1 }, { content: 'a\nb\rb\nc\nd\r', totalLines: 4, truncated: false }],
])('the range %j numbers lines as edit_file does', async (range, data) => {
  expect((await reader('a\r\nb\rb\nc\nd\r').read(range)).data).toMatchObject(data);
});

test.each([
  [{ line: 3 }, t('builtin.offsetBeyondEnd', { offset: 3, total: 2 })],
  [{ line: 0 }, t('builtin.readBadLine', { line: 0 })],
  [{ line: 1, offset: 1 }, t('builtin.readLineModeConflict')],
  [{ start_line: 1 }, t('builtin.readLineRangeNeedsBoth')],
  [{ start_line: 2, end_line: 1 }, t('builtin.readBadLineRange', { start: 2, end: 1 })],
  [{ limit: 0 }, t('builtin.readBadLimit', { limit: 0 })],
])('the range %j is refused', async (range, content) => {
  expect(await reader('a\nb\n').read(range)).toMatchObject({ isError: true, content });
});

test('a line break or a character may be split between two chunks', async () => {
  // With chunks of 65,536 bytes, the carriage return is the last byte of the first chunk and its
  // line feed opens the second. The three-byte character starts at byte 131,071, the last of the
  // second chunk.
  const { read } = reader(`${'a'.repeat(65_535)}\r\n${'b'.repeat(65_534)}你\nend`);
  const content = `${'b'.repeat(65_534)}你\nend`;
  expect((await read({ offset: 2, no_truncate: true })).data).toMatchObject({ content, totalLines: 3 });
});

test('a file too large to read whole can be read by range, and the read can be aborted', async () => {
  const controller = new AbortController();
  // A row has 1024 bytes, so the file has 33 MiB, one more than a whole read accepts. The
  // unlimited range is refused too, because its excerpt overflows, while ten lines from the middle
  // are fine and still report the full line count.
  const { read } = reader(`${'z'.repeat(1023)}\n`.repeat(33 * 1024), { signal: controller.signal });
  const tooLarge = t('builtin.fileTooLargeForRead', { size: '33.0MB', max: '32.0MB' });
  expect((await read()).content).toBe(tooLarge);
  expect((await read({ offset: 1, no_truncate: true })).content).toBe(tooLarge);
  expect((await read({ offset: 100, limit: 10 })).data).toMatchObject({ from: 100, to: 109, totalLines: 33 * 1024 });
  // The abort fires after the read has started, so it tests the interruption of a running read.
  setImmediate(() => controller.abort());
  expect((await read({ line: 1 })).content).toBe(t('tools.aborted'));
});

test('what is not text is described', async () => {
  const gif = await reader('GIF89a\x03\0\x02\0').read({ line: 1 });
  expect(gif.content).toBe(`f is an image: GIF (image/gif), 3×2 pixels, 10B.\n${t('builtin.binaryImageHint')}`);
  // The NUL comes after 149 × 1001 = 149,149 bytes of plain text, long after the requested line,
  // and still makes the file binary.
  const lateNul = reader(`${`${'a'.repeat(1000)}\n`.repeat(149)}\0`);
  expect((await lateNul.read({ line: 1 })).content).toContain('application/octet-stream');
  // Opening a pipe without a writer would hang the test, so an answer shows that it was described
  // unopened.
  execFileSync('mkfifo', [join(lateNul.workspace, 'pipe')]);
  expect((await lateNul.read({ path: 'pipe' })).content).toContain('application/octet-stream');
});

// The last case is valid UTF-8 with a replacement character of its own, and must get no note.
test.each([
  ['gb18030', Buffer.from('bacfcdacb1e0bac5a3ba323032340abcd7b7bda3bac4b3c4b3b9abcbbe0a', 'hex')],
  ['utf-16le', Buffer.from('\ufeff合同\r\n', 'utf16le')],
  ['', Buffer.from(`${'é'.repeat(40_000)}\ufffd`)],
])('a text in %j says so', async (encoding, bytes) => {
  const { read } = reader(bytes);
  const note = t('builtin.readOtherEncoding', { encoding });
  for (const range of [{}, { line: 1 }]) expect((await read(range)).content.endsWith(note)).toBe(encoding !== '');
});

test('a wrong path is answered with what is there instead', async () => {
  const { read, paths } = reader('', { files: { 'docs/a.md': 'abc' } });
  writeTree(paths.apps, { 'clock/app.js': '' });
  expect(await read({ path: 'docs/x.md' })).toMatchObject({
    isError: false,
    content: 'docs/x.md does not exist.\nIts directory, docs, holds:\na.md (3B)',
  });
  expect((await read({ path: 'docs' })).content).toMatch(/is a directory.*\na\.md \(3B\)$/);
  expect((await read({ path: 'clock/app.js' })).content).toContain(join(paths.apps, 'clock', 'app.js'));
  expect((await read({ path: 'no/where' })).isError).toBe(true);
  expect((await read({ path: '~/.ssh/id_rsa' })).isError).toBe(true);
});

test('the channel is asked for missing files and placeholders only', async () => {
  const resolveMissingPath = vi.fn(async (abs: string) => (writeFileSync(abs, 'supplied'), true));
  const { read } = reader('', { resolveMissingPath });
  // `f` begins as an empty placeholder and `new` is missing, so the channel is asked once for
  // each. By the third read `f` has content, hence two calls.
  for (const path of ['f', 'new', 'f']) expect((await read({ path })).content).toBe('     1|supplied');
  expect(resolveMissingPath).toHaveBeenCalledTimes(2);
});
