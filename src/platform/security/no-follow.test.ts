/*
 * Exercises both ways of opening a file for writing against real links in temporary directories.
 * Most tests first make a tree, then swap a part of it for a link, and finally look at the file
 * outside, which must keep its content. The last one limits file size in a child process to make a
 * write fail halfway.
 */
import { spawnSync } from 'node:child_process';
import { closeSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { openNoFollow, openVerified, writeNoFollow } from './no-follow.ts';
import { captureWriteTarget } from './write-target.ts';

/**
 * Calls `openVerified` directly, so that it is tested also on Linux and macOS, where
 * `openNoFollow` takes another path.
 */
function writeVerified(dest: string, data: string, { append = false } = {}) {
  const fd = openVerified(dest, append);
  writeFileSync(fd, data);
  closeSync(fd);
}

function swapForLink(path: string, target: string) {
  renameSync(path, `${path}.moved`);
  symlinkSync(target, path);
}

describe.each([writeNoFollow, writeVerified])('$name', (write) => {
  test('replaces or appends', () => {
    const file = join(writeTree(tempDir(), { f: 'a long old text' }), 'f');
    // The new text is shorter than the old one: without the final truncation, "newong old text"
    // would remain.
    write(file, 'new');
    write(file, '!', { append: true });
    expect(readFileSync(file, 'utf8')).toBe('new!');
  });

  // The second case swaps the parent directory, which a no-follow check of the last component
  // alone would miss.
  test.each([
    ['work/f', 'outside/f'],
    ['work', 'outside'],
  ])('does not follow a link swapped in for %s after the check', (swapped, target) => {
    const dir = writeTree(tempDir(), { 'work/f': '', 'outside/f': 'precious' });
    const dest = join(dir, 'work/f');
    const approved = captureWriteTarget(dest);
    expect(captureWriteTarget(dest)).toBe(approved);
    swapForLink(join(dir, swapped), join(dir, target));

    expect(captureWriteTarget(dest)).not.toBe(approved);
    // The message must name `dest` itself, even where the failing open went through a
    // `/proc/self/fd` path.
    expect(() => write(dest, 'x')).toThrow(dest);
    expect(readFileSync(join(dir, 'outside/f'), 'utf8')).toBe('precious');
  });
});

test('a link swapped in while the file is open does not divert the write', () => {
  const dir = writeTree(tempDir(), { 'work/f': '', 'outside/f': 'precious' });
  const fd = openNoFollow(join(dir, 'work/f'));
  swapForLink(join(dir, 'work'), join(dir, 'outside'));
  writeFileSync(fd, 'x');
  closeSync(fd);
  expect(readFileSync(join(dir, 'outside/f'), 'utf8')).toBe('precious');
});

test.skipIf(process.platform === 'win32')('a text that finds no room leaves the old one as it was', () => {
  const dir = writeTree(tempDir(), { f: 'a long old text' });
  const script = (file: string, options: string) => `
    import { writeNoFollow } from ${JSON.stringify(import.meta.resolve('./no-follow.ts'))};
    writeNoFollow(${JSON.stringify(file)}, 'x'.repeat(100_000), ${options});`;
  // No file can grow beyond a few kilobytes there, as on a disk that is nearly full.
  const run = 'ulimit -f 8; exec "$0" --input-type=module -e "$1"';
  for (const [name, text] of [
    ['f', 'a long old text'],
    ['new', ''],
  ] as const) {
    const file = join(dir, name);
    for (const options of ['{}', '{ append: true }']) {
      // The part beyond the old 15 bytes is written first, so the failure comes before any old
      // byte is overwritten, and the file is cut back to 15.
      expect(String(spawnSync('sh', ['-c', run, process.execPath, script(file, options)]).stderr)).toContain('EFBIG');
      expect(readFileSync(file, 'utf8')).toBe(text);
    }
  }
});
