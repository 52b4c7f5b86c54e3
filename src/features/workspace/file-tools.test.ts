/*
 * Exercises the tools for writing, reading, listing and sending files, and the edit and read
 * functions directly, on real files in a bench whose home folder contains the workspace. Most
 * tests call `run` with a tool's name and arguments, then compare the answer and what is left on
 * disk. Where a test needs another `confirm` or `checkPath`, it takes `ctx` from the bench and
 * alters it or passes on a derived one. The bench collects the questions put to the user in
 * `questions`, so approvals can be counted and inspected.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { writeTree } from '../../../test/support/home.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { runToolCalls } from '../../agent/tools/pipeline.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { captureWriteTarget } from '../../platform/security/write-target.ts';
import { editFile } from './edit-file.ts';
import { createListDirTool, createReadFileTool, createSendFileTool, createWriteFileTool } from './file-tools.ts';
import { readFile } from './read-file.ts';
import { isPlaceholder } from './supplied-path.ts';
import { acceptWrite } from './write-access.ts';

/**
 * Built with the same English `t` that the expectations use, so that texts such as
 * `t('tools.denied')` compare equal. The edit tool is not among them; tests that edit call
 * `editFile` themselves.
 */
const TOOLS = [createWriteFileTool, createReadFileTool, createListDirTool, createSendFileTool].map((create) =>
  create(t),
);
const bench = (setup?: ToolSetup) => toolBench(TOOLS, setup);

test('a file of which only the channel has the content is changed and sent whole', async () => {
  // Plays the channel: it puts five bytes at the path and reports success through the comma
  // expression, as `writeFileSync` itself returns nothing.
  const resolveMissingPath = async (abs: string) => (writeFileSync(abs, 'whole'), true);
  const { run, ctx, workspace } = bench({ files: { a: '', b: '', c: '' }, resolveMissingPath });
  // `a` is there but empty, so its content is fetched before the append and gives `whole!`. `new`
  // is not there at all and is created with just `!`, although the resolver would have written to
  // that path too.
  for (const path of ['a', 'new']) await run('write_file', { path, content: '!', append: true });
  await editFile({ path: 'b', insert_after_line: 1, new_string: 'more' }, ctx);
  const read = (name: string) => readFileSync(join(workspace, name), 'utf8');
  expect([read('a'), read('b'), read('new')]).toEqual(['whole!', 'whole\nmore', '!']);
  // Five is the length of `whole`; without the fetch, the size would be 0.
  expect((await run('send_file', { path: 'c' })).file?.size).toBe(5);
});

test('what the agent has emptied stays empty, and does not come back from the channel', async () => {
  const resolveMissingPath = async (abs: string) => (writeFileSync(abs, 'old'), true);
  // `a` starts out like the empty files of the test above, and only a write of empty content sets
  // it apart. Polling repeats that write until `isPlaceholder` no longer takes the file for one.
  const { run, workspace } = bench({ files: { a: '' }, resolveMissingPath });
  const file = join(workspace, 'a');
  // Some clocks only tick every few milliseconds.
  await expect.poll(async () => (await run('write_file', { path: 'a', content: '' }), isPlaceholder(file))).toBe(false);
  // If the file still counted as a placeholder, the resolver would fill it first and the result
  // would be `oldnew`.
  await run('write_file', { path: 'a', content: 'new', append: true });
  expect(readFileSync(file, 'utf8')).toBe('new');
});

describe('write_file', () => {
  test('creates, appends and overwrites, counting bytes', async () => {
    const { run, workspace } = bench();
    const write = async (content: string, append: boolean) =>
      (await run('write_file', { path: 'a/b.txt', content, append })).content;
    // Two characters of three UTF-8 bytes each make 6, and the `!` below brings the total to 7. An
    // append to a file that does not exist is reported as a creation, and the folder `a` is made
    // along the way.
    expect(await write('你好', true)).toBe('Created a/b.txt (6 bytes).');
    expect(await write('!', true)).toBe('Appended 1 bytes to a/b.txt (now 7).');
    expect(await write('x', false)).toBe('Overwrote a/b.txt (1 bytes, was 7).');
    expect(readFileSync(join(workspace, 'a/b.txt'), 'utf8')).toBe('x');
  });

  test('appends to a text in another encoding only what stays readable there', async () => {
    // Given as raw bytes because `Buffer` has no GBK encoding to write them with.
    const gbk = Buffer.from('bacfcdacb1e0bac5a3ba323032340a', 'hex');
    const { run, workspace } = bench({ files: { gbk, utf16: Buffer.from('\ufeffa\n', 'utf16le') } });
    const append = async (path: string, content: string) =>
      (await run('write_file', { path, content, append: true })).isError ?? false;
    // The Chinese text would not be readable in the GBK file as UTF-8 bytes, and a one-byte `b`
    // would break the two-byte units of UTF-16. A plain `b` is the same byte in GBK, so that
    // append goes through.
    expect([await append('gbk', '甲方'), await append('utf16', 'b'), await append('gbk', 'b')]).toEqual([
      true,
      true,
      false,
    ]);
    // Latin-1 maps each byte to one character, so this compares bytes: the refused append left
    // nothing behind and the accepted one added only `b`.
    expect(readFileSync(join(workspace, 'gbk'), 'latin1')).toBe(`${gbk.toString('latin1')}b`);
  });

  test('is seen by the reads that follow it in the same answer, and by no earlier one', async () => {
    const { ctx, registry } = bench({ files: { f: 'old' } });
    // The three calls share their arguments; `content` matters only to the write.
    const calls = ['read_file', 'write_file', 'read_file'].map((name, index) => ({
      id: `${index}`,
      name,
      arguments: { path: 'f', content: 'new' },
    }));
    // The calls have to go through the pipeline together, since a bench `run` for each would put
    // them in order by itself and prove nothing.
    const [before, , after] = await runToolCalls(calls, registry, ctx);
    expect([before?.content, after?.content]).toEqual(['     1|old', '     1|new']);
  });

  test.skipIf(process.platform === 'win32')(
    'fails on a pipe that nobody reads, instead of waiting for ever',
    async () => {
      const { run, workspace } = bench();
      execFileSync('mkfifo', [join(workspace, 'pipe')]);
      // Opening a pipe for writing normally blocks until a reader opens it. `ENXIO` is the error
      // of a non-blocking open without a reader, so seeing it shows that the write did not wait.
      expect((await run('write_file', { path: 'pipe', content: 'x' })).content).toContain('ENXIO');
    },
  );

  test('is judged by where a link leads', async () => {
    const { run, workspace, home, questions } = bench();
    // The link lies in the workspace but points to a file in the home folder that does not exist
    // yet. The question must name that target, because the bytes would land there.
    symlinkSync(join(home, 'target'), join(workspace, 'link'));
    expect((await run('write_file', { path: 'link', content: 'x' })).approval).toBe('notApproved');
    expect(questions[0]?.text).toContain(join(home, 'target'));
    expect(existsSync(join(home, 'target'))).toBe(false);
  });

  // `true` approves a single write, so the second file brings up a second question. `session`
  // covers the folder `docs`, in which both files lie, so one question is enough.
  test.each([
    [true, 2],
    ['session', 1],
  ] as const)('outside the workspace, answering %s makes two writes ask %i times', async (answer, asked) => {
    const { run, home, questions } = bench({ answer });
    // `a` exists and `b` does not, so the two writes are an overwrite and a creation.
    writeTree(home, { 'docs/a': '' });
    for (const path of ['~/docs/a', '~/docs/b'])
      expect((await run('write_file', { path, content: 'x' })).isError).toBe(false);
    expect(questions).toHaveLength(asked);
    expect(questions[0]?.sessionDir).toBe(join(home, 'docs'));
  });

  test('an approval does not cover a file that changed during the question, or after it', async () => {
    const { run, ctx, home } = bench();
    const file = join(home, 'shared.txt');
    // Creates the file while the question is open and then says yes. What was approved was a write
    // to a path with nothing there, so `theirs` has to survive.
    ctx.confirm = () => (writeFileSync(file, 'theirs'), true);
    expect((await run('write_file', { path: file, content: 'ours' })).content).toBe(t('tools.denied'));
    expect(readFileSync(file, 'utf8')).toBe('theirs');

    // A grant for this one file, together with a snapshot of its present state. It holds while the
    // two agree, and the same grant is turned down once the file has been rewritten.
    const granted = {
      ...ctx,
      outsideWriteGranted: true,
      grantedWrite: file,
      grantedWriteSnapshot: captureWriteTarget(file),
    };
    expect(acceptWrite(granted, file).ok).toBe(true);
    writeFileSync(file, 'theirs again');
    expect(acceptWrite(granted, file)).toMatchObject({ ok: false, reason: t('security.approvedTargetChanged') });
  });
});

test('a path that leads elsewhere once it was judged is neither read nor changed there', async () => {
  const { ctx, home, workspace } = bench({ files: { '../.ssh/id_rsa': 'hunter2', '../.bashrc': 'hunter2' } });
  const file = join(workspace, 'x');
  /** As a command that is still running could do it, right after the last look at the path. */
  function swappedAfter(looks: number, target: string) {
    writeFileSync(file, 'mine');
    let left = looks;
    // Calls the real check first and, on the call numbered `looks`, replaces the file with a link
    // before returning the verdict. The caller is thus told about `mine` while the path already
    // leads to `target`. With `looks` higher than the number of checks made, the swap would not
    // happen.
    const checkPath: typeof ctx.security.checkPath = (...args) => {
      const check = ctx.security.checkPath(...args);
      if (--left === 0) {
        rmSync(file);
        symlinkSync(join(home, target), file);
      }
      return check;
    };
    // The copy inherits the rest of the policy through its prototype, so only `checkPath` differs
    // and the bench's own `ctx` stays unchanged.
    return { ...ctx, security: Object.assign(Object.create(ctx.security), { checkPath }) as typeof ctx.security };
  }

  expect((await readFile({ path: 'x' }, swappedAfter(1, '.ssh/id_rsa'))).content).toContain('is denied');
  // `x` is now a link to the key file. It must go before the next `swappedAfter`, whose
  // `writeFileSync` would otherwise write `mine` through it.
  rmSync(file);
  // `hunter2` is the text in `.bashrc`, so an edit that followed the link would find its match and
  // change that file.
  const edit = { path: 'x', old_string: 'hunter2', new_string: 'evil' };
  expect((await editFile(edit, swappedAfter(2, '.bashrc'))).isError).toBe(true);
  expect(readFileSync(join(home, '.bashrc'), 'utf8')).toBe('hunter2');
});

describe('list_dir', () => {
  test('shows a tree without entering links or build output, and hides what may not be read', async () => {
    const files = { 'B.txt': 'x'.repeat(1536), 'a/b/deep': '', 'build/out': '', '../.ssh/id_rsa': '' };
    const { run, workspace } = bench({ files });
    symlinkSync('nowhere', join(workspace, 'link'));
    // Names are ordered without regard to case, and 1536 bytes are 1.5 × 1024. Depth 2 reaches
    // `a/b/` but not `deep`, one level further down.
    const tree = 'a/\n  b/\nB.txt (1.5KB)\nbuild/ [not opened]\nlink';
    expect((await run('list_dir', { path: '.', depth: 2 })).content).toBe(tree);
    expect((await run('list_dir', { path: '.', depth: 0 })).content).toBe('a/\nB.txt (1.5KB)\nbuild/\nlink');
    // `.ssh/id_rsa` is two levels below the home folder, so the depth would reach it; it is
    // missing because it may not be read.
    expect((await run('list_dir', { path: '~', depth: 2 })).content).not.toContain('id_rsa');
    expect((await run('list_dir', { path: 'B.txt' })).isError).toBe(true);
  });

  test('stops at 500 entries', async () => {
    // The folder `d` takes the first of the 500 places, which leaves room for 499 of the 600 files
    // and puts `d/0` at index 1.
    const files = Object.fromEntries(Array.from({ length: 600 }, (_, index) => [`d/${index}`, '']));
    const { content, data } = await bench({ files, structuredOutput: true }).run('list_dir', { path: '.', depth: 9 });
    expect(content.split('\n').slice(500)).toEqual([t('builtin.listTruncated', { max: 500 })]);
    expect(data).toMatchObject({
      truncated: true,
      entries: { length: 500, 1: { path: 'd/0', type: 'file', size: 0 } },
    });
  });
});

describe('send_file', () => {
  const files = { 'src/a.txt': 'abc', '../.ostrel/data/uploads/u.png': '', '../outside.bin': '' };

  test('names the file as channels expect it', async () => {
    const { run, home } = bench({ files });
    const sent = async (path: string) => (await run('send_file', { path })).file;
    expect(await sent('src/a.txt')).toEqual({ path: 'src/a.txt', name: 'a.txt', size: 3 });
    // The `data` part is dropped from the path handed on for an upload, while another file outside
    // the workspace, as below, keeps its absolute path.
    expect((await sent('../.ostrel/data/uploads/u.png'))?.path).toBe('~/.ostrel/uploads/u.png');
    expect((await sent('../outside.bin'))?.path).toBe(join(home, 'outside.bin'));
    expect(await sent('src')).toBeUndefined();
  });

  test('a link does not get round the ban on files outside the workspace', async () => {
    const { run, workspace } = bench({ files, config: { security: { allowSendOutsideWorkspace: false } } });
    symlinkSync('../outside.bin', join(workspace, 'link'));
    expect((await run('send_file', { path: 'link' })).content).toBe(t('builtin.sendFileOutside'));
    // The setting bars only what lies outside; a file of the workspace is still sent.
    expect((await run('send_file', { path: 'src/a.txt' })).isError).toBe(false);
  });
});
