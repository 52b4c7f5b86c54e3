/*
 * Runs the `skills` tool through its real handler, security policy and edit engine on files in a
 * test home, and checks both the replies and what is left on disk. `setUp` builds a new tool for
 * each test from a tree of files. One test follows a skill from writing to removal, and a table of
 * refused requests shows that nothing changes on a refusal.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../../../test/support/home.ts';
import { toolContext } from '../../../test/support/tool-context.ts';
import type { JsonObject } from '../../common/json.ts';
import { runEditFile } from '../../features/workspace/edit-file.ts';
import { withDefaults } from '../../platform/foundation/config/defaults.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { getPaths } from '../../platform/foundation/paths.ts';
import { createSecurity } from '../../platform/security/policy.ts';
import { safeDirName } from './local-skills.ts';
import { createSkillsTool } from './tool.ts';

const t = tEnglish;

function setUp(files: Record<string, string> = {}, denyRead: string[] = []) {
  const { ctx, home } = toolContext();
  writeTree(home, files);
  const paths = getPaths();
  const config = withDefaults({ security: { workspaceRoot: join(home, 'work'), denyRead } });
  const security = createSecurity({ ...config, ostrelHome: paths.root });
  // The skill named `off` is the one disabled here, which the listing test relies on.
  const tool = createSkillsTool(paths, null, { runEditFile, getSecurity: () => security, getDisabled: () => ['off'] });
  return { root: paths.skills, run: async (args: JsonObject) => tool.handler(args, ctx) };
}

test.each([
  [' My Skill (v2)! ', 'my-skill-v2'],
  ['../../etc', '..-..-etc'],
  ['..', 'skill-2e2e'],
  ['技能', 'skill-e68a80e883bd'],
  [' ', ''],
])('the name %j is kept in the folder %j', (name, folder) => {
  // For ` My Skill (v2)! `, each run of other characters becomes one dash, giving `my-skill-v2-`,
  // and the dash at the end is dropped. `..` and `技能` leave no usable folder name, so the bytes of
  // the name are written in hex.
  expect(safeDirName(name)).toBe(folder);
});

test('a skill is written, listed, edited, read and removed', async () => {
  const { root, run } = setUp({ '.skills/off/SKILL.md': 'Shared' });
  await run({ action: 'write', name: 'My Skill', description: 'Two\nlines', content: 'Step one' });
  expect((await run({ action: 'list' })).content).toMatch(
    /^- My Skill \[local\]: Two lines .*\n- off \[shared, disabled\]/,
  );

  // The name matches the folder, not the `My Skill` in the front matter, and the edit uses the
  // older argument names.
  const edit = await run({ action: 'edit', name: 'my-skill', old_text: 'one', new_text: '1' });
  expect(edit).toEqual({ content: expect.stringContaining('Step 1') });
  // Two spaces still lead to the folder `my-skill`, because a run of spaces becomes a single dash.
  // The line break in the description has become a space.
  expect((await run({ action: 'read', name: 'MY  SKILL' })).content).toContain(
    'In the folder: SKILL.md\n\n---\n---\nname: My Skill\ndescription: Two lines\n---\n\nStep 1\n',
  );
  await run({ action: 'remove', name: 'my skill' });
  expect(existsSync(join(root, 'my-skill'))).toBe(false);
});

test.each([
  [{ action: 'write', name: 'C#', content: 'x' }, t('skills.folderTaken', { folder: 'c', name: 'C++' })],
  [{ action: 'edit', name: 'C#', old_string: 'Body', new_string: 'x' }, t('skills.localNotFound', { name: 'C#' })],
  [{ action: 'remove', name: 'C#' }, t('skills.localNotFound', { name: 'C#' })],
  [{ action: 'remove', name: 'shared' }, t('skills.localNotFound', { name: 'shared' })],
  [{ action: 'write', name: 'new', content: ' ' }, t('skills.writeNeedsContent')],
  [{ action: 'edit', name: 'C++', old_string: 'a', edits: [{ old_string: 'a' }] }, t('skills.editUsage')],
  [{ action: 'read', name: 'shared' }, join('.skills', 'shared')],
])('%j is refused and changes nothing', async (args, reason) => {
  // `C++` and `C#` both map to the folder `c`. The skill in it is called `C++`, so a request for
  // `C#` must neither overwrite, edit nor remove it.
  const document = '---\nname: C++\n---\nBody';
  const files = { '.ostrel/data/skills/c/SKILL.md': document, '.skills/shared/SKILL.md': '' };
  const { root, run } = setUp(files, ['~/.skills']);
  expect(await run(args)).toEqual({ isError: true, content: expect.stringContaining(reason) });
  // The root must still hold just `c`: the refused write of `new` may not leave an empty folder
  // behind.
  expect([readdirSync(root), readFileSync(join(root, 'c/SKILL.md'), 'utf8')]).toEqual([['c'], document]);
});
