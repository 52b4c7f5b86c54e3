/*
 * Runs skill discovery on real files in a temporary home: which skill wins a name, what links may
 * bring in, when a loaded list is reused, and what a skill's location decides. `setUp` fixes the
 * search roots once, and its `load` scans those same roots on each call, so a test can change the
 * disk between two loads.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempHome, writeTree } from '../../../test/support/home.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import { appSkillSearchRoots, findPathAlternate, ostrelOwnRoots } from './dirs.ts';
import { renderSkills, summarizeSkills } from './listing.ts';
import { isOstrelApp, isSkillEnabled, loadSkills } from './loader.ts';

function setUp(files: Record<string, string>) {
  // The home has to be in place before the roots are built, because they are derived from it at
  // the time of the call.
  const home = writeTree(tempHome().dir, files);
  const paths = getPaths();
  // Drops roots outside the temporary home, such as the bundled skills, which would add records to
  // the expected lists.
  const roots = appSkillSearchRoots(paths).filter((root) => root.startsWith(home));
  return { home, paths, roots, load: () => loadSkills(roots) };
}

test('a name hides the same name further down, and the prompt tells where each skill is', () => {
  const { home, roots, load } = setUp({
    '.ostrel/data/skills/folder/SKILL.md': '---\nname: pdf\ndescription: Mine\n---',
    '.agents/skills/pdf/SKILL.md': 'Theirs',
    '.agents/skills/a/SKILL.md': '\n## A heading\nBody',
    '.agents/skills/b/SKILL.md': '---\nname: b\n---',
    '.claude/skills/c/SKILL.md': 'Only on request',
  });
  // The front matter names the first skill `pdf` although its folder is `folder`, and that hides
  // the later `pdf`. Without a description the first line of text serves, which for `b` is its
  // `name: b` line. `.claude/skills` is absent because `setUp` does not opt in.
  expect(load().map(({ name, description }) => [name, description])).toEqual([
    ['pdf', 'Mine'],
    ['a', 'A heading'],
    ['b', 'name: b'],
  ]);
  // Only `pdf` has a folder note; the line of `a` ends at its path. The 4 is the omitted count.
  expect(renderSkills(load(), undefined, 4)).toMatch(
    /- pdf: Mine \(.*folder.SKILL\.md\) \[.*"folder"\]\nIn .*\n- a: .*\)\n.*\n.*: 4\./,
  );
  // The directory with two skills comes first although it was searched second.
  expect(summarizeSkills(load()).byDir.map(({ count }) => count)).toEqual([2, 1]);
  // Only the last two parts, `a/SKILL.md`, are looked up below each root.
  expect(findPathAlternate('/wrong/a/SKILL.md', roots)).toEqual([join(home, '.agents/skills/a/SKILL.md')]);
});

test('links bring in neither a folder nor a document from elsewhere', () => {
  const { home, load } = setUp({ 'secret/SKILL.md': 'token', '.skills/inner/real.md': 'Fine' });
  mkdirSync(join(home, '.skills/leak'));
  symlinkSync(join(home, 'secret/SKILL.md'), join(home, '.skills/leak/SKILL.md'));
  symlinkSync(join(home, 'secret'), join(home, '.skills/linked'));
  // This link stays within its own folder, so `inner` loads while the two links to `secret` bring
  // in nothing.
  symlinkSync('real.md', join(home, '.skills/inner/SKILL.md'));
  expect(load().map(({ name }) => name)).toEqual(['inner']);
});

test('the list is kept until a document is rewritten or a folder appears', () => {
  const { home, load } = setUp({ '.skills/a/SKILL.md': 'One' });
  // `toBe` compares identity: the second call must give the very same array.
  expect(load()).toBe(load());
  writeTree(home, { '.skills/a/SKILL.md': 'Another' });
  expect(load()).toMatchObject([{ description: 'Another' }]);
  // This root did not exist at the earlier loads, so its appearance has to be noticed as well.
  writeTree(home, { '.agent/skills/b/SKILL.md': 'B' });
  expect(load()).toHaveLength(2);
});

test('where a skill lies decides whether it is an app and whether it is on', () => {
  const { paths, load } = setUp({
    '.ostrel/data/apps/own/SKILL.md': '',
    '.ostrel/data/apps/own/app.js': '',
    '.agents/skills/foreign/SKILL.md': '',
    '.agents/skills/foreign/app.js': '',
    '.agents/skills/typed/SKILL.md': '---\ntype: ostrel-app\n---',
    '.agents/skills/typed/app.js': '',
    '.codex/skills/.archive/old/SKILL.md': '',
  });
  const names = (keep: Parameters<ReturnType<typeof load>['filter']>[0]) =>
    load()
      .filter(keep)
      .map(({ name }) => name);
  // `own` and `foreign` hold the same files; only the root makes `own` an app. `typed` lies beside
  // `foreign` but declares its type.
  expect(names((skill) => isOstrelApp(skill, ostrelOwnRoots(paths)))).toEqual(['own', 'typed']);
  expect(names((skill) => !isSkillEnabled(skill))).toEqual(['old']);
  // The settings override the location both ways: the archived `old` turns on and `own` turns off.
  expect(names((skill) => !isSkillEnabled(skill, { enabled: ['old'], disabled: ['own'] }))).toEqual(['own']);
});
