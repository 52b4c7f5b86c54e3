/*
 * Runs the loader of standing instructions against real files in a temporary home directory. Each
 * test writes a small tree, loads a workspace in it and compares the texts, which carry a heading
 * with the file's relative name. The cases cover which file a directory contributes, where the
 * search upwards ends, how the byte budget is spent and when the cache gives way.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../test/support/home.ts';
import { createAgentsMdLoader } from './agents-md.ts';

function setUp(files: Record<string, string>) {
  const top = tempDir();
  const homeDir = writeTree(join(top, 'home'), files);
  const loader = createAgentsMdLoader({ homeDir, ostrelHome: join(homeDir, 'data') });
  const load = (workspace: string, maxBytes?: number) =>
    loader.load({ workspaceRoot: join(homeDir, workspace), maxBytes });
  return { top, homeDir, loader, load };
}

test('each directory from the repository root down gives its first real file', () => {
  // An empty `.git` file is enough to mark the root, since only its existence counts.
  const { homeDir, loader, load } = setUp({
    'data/AGENTS.md': 'global\n',
    'AGENTS.md': 'above the root',
    'repo/.git': '',
    'repo/AGENTS.md': 'root',
    'repo/CLAUDE.md': 'hidden',
    'repo/a/AGENTS.override.md': '',
    'repo/a/AGENTS.md': 'hidden by an empty file',
    'repo/a/b/CLAUDE.md': 'leaf',
  });
  // The link comes first by name but is passed over, so `CLAUDE.md` speaks for this directory.
  symlinkSync(join(homeDir, 'AGENTS.md'), join(homeDir, 'repo/a/b/AGENTS.md'));
  expect(load('repo/a/b')).toMatchObject({
    globalText: '## AGENTS.md\n\nglobal',
    text: '## AGENTS.md\n\nroot\n\n## a/b/CLAUDE.md\n\nleaf',
    truncated: false,
  });
  const workspace = join(homeDir, 'repo/a/b');
  expect(loader.projectDirs(workspace)).toEqual(['repo', 'repo/a', 'repo/a/b'].map((dir) => join(homeDir, dir)));
  // The empty override is listed although it adds no text: candidates are picked without being
  // read.
  const candidates = ['data/AGENTS.md', 'repo/AGENTS.md', 'repo/a/AGENTS.override.md', 'repo/a/b/CLAUDE.md'];
  expect(loader.candidateFiles(workspace)).toEqual(candidates.map((file) => join(homeDir, file)));
});

test('a repository above the home directory is not looked into', () => {
  const { top, load } = setUp({ 'AGENTS.md': 'home', 'work/AGENTS.md': 'work' });
  // The search for `.git` ends at the home directory, one level below this one, so only the
  // workspace itself is read.
  writeTree(top, { '.git': '' });
  expect(load('work').text).toBe('## AGENTS.md\n\nwork');
});

test('the budget serves the global file first and never splits a character', () => {
  const { load } = setUp({ 'data/AGENTS.md': '你好', 'work/AGENTS.md': 'work' });
  // The heading takes 14 bytes and each character 3. Of 19 bytes, 17 are used and the 2 left
  // cannot hold the second character; 20 fit exactly, leaving nothing for the project's file.
  expect(load('work', 19)).toMatchObject({ globalText: '## AGENTS.md\n\n你', text: '', truncated: true });
  expect(load('work', 20)).toMatchObject({ globalText: '## AGENTS.md\n\n你好', text: '', truncated: true });
});

test('files are read again only when one of them changes', () => {
  const { homeDir, load } = setUp({ 'work/AGENTS.md': 'one' });
  expect([load('work').fromCache, load('work').fromCache]).toEqual([false, true]);
  // The override's name was already part of the cache key while the file was missing, so creating
  // it forces a new read.
  writeTree(homeDir, { 'work/AGENTS.override.md': 'two' });
  expect(load('work')).toMatchObject({ text: '## AGENTS.override.md\n\ntwo', fromCache: false });
});
