/*
 * Puts the same searches to ripgrep and to the worker and expects the same lines from both, then
 * covers the choice between them and the limits of the worker. Each `searcher` call sets up a
 * bench of its own, by default with the files in `FILES`. The environment variables are read
 * during a search, so a test must stub them before it calls `grep`.
 */
import { chmodSync, existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { needs } from '../../../test/support/needs.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { createGrepTool } from './file-tools.ts';

/**
 * Nearly every file holds the word, so a line too many shows which rule failed: skipped folders,
 * `denyRead`, binary content, size or the workspace border. `a.ts` adds trailing blanks and a
 * CRLF, `quote.txt` a separator that must not end the line.
 */
const FILES = {
  'a.ts': 'hay\n  needle one  \r\n',
  'lib/b.md': 'NEEDLE two\nneedle 三',
  'lib/quote.txt': 'pin\u2028cushion',
  'lib/node_modules/c.ts': 'needle',
  'dist/d.js': 'needle built',
  'dist/deep/dist/e.js': 'needle',
  'private/key': 'needle',
  'blob.bin': '\0needle',
  'huge.log': `needle\n${'x'.repeat(6 * 1024 * 1024)}`,
  '../outside.txt': 'needle',
};

const SKIPPED = t('builtin.grepSkipped', { files: 'huge.log', count: 1 });

/**
 * `setup` is spread last, so files given by a test replace `FILES` instead of adding to them.
 */
function searcher(setup?: ToolSetup) {
  const config = { security: { denyRead: ['~/workspace/private'] } };
  const bench = toolBench([createGrepTool(t)], { files: FILES, config, ...setup });
  const grep = async (args = {}) => (await bench.run('grep', { pattern: 'needle', ...args })).content.split('\n');
  return { ...bench, grep };
}

afterEach(() => vi.unstubAllEnvs());

describe.each(['ripgrep', 'worker'])('%s', (backEnd) => {
  beforeEach((context) => {
    vi.stubEnv('OSTREL_GREP_FORCE', backEnd);
    // The worker must not get the limit set below, which would end its search after one file.
    if (backEnd !== 'ripgrep') return;
    needs(context, 'rg');
    // Would show in the answer if the worker had stepped in.
    vi.stubEnv('OSTREL_GREP_MAX_FILES_SCANNED', '1');
  });

  // Lines are listed in sorted order, notices included. `huge.log` is skipped in a folder search
  // but read when named, `--version` must be taken as a pattern rather than an option, and -5 is
  // raised to a maximum of 1, which the single match already reaches.
  test.each([
    [{}, [SKIPPED, 'a.ts:2: needle one', 'lib/b.md:2: needle 三']],
    [{ glob: '*.md', ignore_case: true }, ['lib/b.md:1: NEEDLE two', 'lib/b.md:2: needle 三']],
    [{ pattern: 'one *$' }, [SKIPPED, 'a.ts:2: needle one']],
    [{ path: 'dist' }, ['dist/d.js:1: needle built']],
    [{ pattern: 'pin' }, [SKIPPED, 'lib/quote.txt:1: pin\u2028cushion']],
    [{ path: 'huge.log' }, ['huge.log:1: needle']],
    [{ pattern: '--version' }, [t('builtin.grepNoMatch'), SKIPPED]],
    [{ path: 'a.ts', max_results: -5 }, [t('builtin.grepTruncated', { max: 1 }), 'a.ts:2: needle one']],
  ])('finds with %j', async (args, lines) => {
    expect((await searcher().grep(args)).sort()).toEqual(lines);
  });

  test('names a file outside the workspace by its absolute path', async () => {
    const { grep, home } = searcher();
    expect(await grep({ path: '~/outside.txt' })).toEqual([`${join(home, 'outside.txt')}:1: needle`]);
  });
});

test('a pattern must be valid here, but need not be to ripgrep', async () => {
  const { grep } = searcher();
  // Ripgrep's default engine has no lookbehind and rejects the pattern, whereupon the worker finds
  // the line. `(?i)` is the reverse case: ripgrep knows it, but JavaScript does not, so it is
  // refused at the start.
  expect(await grep({ pattern: '(?<=needle )one' })).toEqual(['a.ts:2: needle one', SKIPPED]);
  expect((await grep({ pattern: '(?i)needle' }))[0]).toContain(t('builtin.grepInvalidPattern', { message: '' }));
});

test('a program that the agent may have put in the place of ripgrep is not run', async () => {
  // The script leaves a file `ran` beside itself, which would betray even a mere version probe.
  const { grep, workspace } = searcher({ files: { f: 'needle', 'bin/rg': '#!/bin/sh\ntouch "$(dirname "$0")/ran"' } });
  chmodSync(join(workspace, 'bin/rg'), 0o755);
  vi.stubEnv('PATH', `${workspace}/bin:${process.env.PATH}`);
  expect(await grep()).toEqual(['f:1: needle']);
  expect(existsSync(join(workspace, 'bin/ran'))).toBe(false);
});

test('the worker says when it stopped short', async () => {
  // The limit counts files scanned, not matches, so a limit of 2 can end with one match.
  vi.stubEnv('OSTREL_GREP_FORCE', 'worker').stubEnv('OSTREL_GREP_MAX_FILES_SCANNED', '2');
  expect(await searcher().grep()).toEqual(['a.ts:2: needle one', t('builtin.grepScanFileLimit', { max: 2 })]);
});

test('an abort ends a pattern that would backtrack for ever', async () => {
  vi.stubEnv('OSTREL_GREP_FORCE', 'worker');
  // With 80 letters and no `b`, the nested repeats can be split in exponentially many ways. Only
  // stopping the thread from outside ends that.
  const { grep } = searcher({ files: { f: 'a'.repeat(80) }, signal: AbortSignal.timeout(300) });
  expect(await grep({ pattern: '(a+)+b' })).toEqual([t('tools.aborted')]);
});
