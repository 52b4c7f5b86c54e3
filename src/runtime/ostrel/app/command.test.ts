/*
 * Exercises the `app` command from creation to export, import, removal and launch, against real
 * files in test directories. One test goes through a whole agent turn; the others call
 * `runCommand` directly with a mocked confirmation. Many cases check the directories as well as
 * the answer, since a refused command must also leave nothing behind.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { opxOf, readTree, soundApp } from '../../../../test/support/app-package.ts';
import { type HarnessSetup, testHarness } from '../../../../test/support/harness.ts';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { call } from '../../../../test/support/model.ts';
import { createToolContext } from '../../../agent/tools/context.ts';
import { stageFor } from '../../../features/app-package/staging.ts';
import type { HarnessHooks } from '../../harness/options.ts';
import { runCommand } from '../commands.ts';

/**
 * Confirmation is refused unless a test says otherwise, so a command that needs consent fails by
 * default. All calls of one test share `ctx`, and with it the session id that approvals may depend
 * on. The language is fixed because the assertions compare English text.
 */
async function setUp(hooks: HarnessHooks = {}, setup: HarnessSetup = {}) {
  const { harness, paths, workspace } = await testHarness([], { config: { ui: { language: 'en' } }, ...setup });
  const confirm = vi.fn<() => boolean>(() => false);
  const ctx = createToolContext({ security: harness.security, confirm, sessionId: 'first' });
  return {
    ctx,
    paths,
    workspace,
    confirm,
    app: async (words: string) => runCommand({ harness, hooks }, `app ${words}`, ctx),
  };
}

test('the agent makes, checks, exports, removes and imports an app', async () => {
  // The order matters: the app is removed before the import, so the import can only draw on the
  // exported package. The title holds quotes, `${x}`, a backslash and `$&`, which careless
  // templating or `String.replace` would alter.
  const commands = [
    'new Habit-Tracker My "habits" `${x}` \\ $&',
    'check habit-tracker',
    'export habit-tracker',
    'remove habit-tracker',
    'list',
    'import generated/opx/habit-tracker-0.1.0.opx',
    'info habit-tracker',
  ];
  const steps = [...commands.map((command) => call('ostrel', { command: `app ${command}` })), 'Done'];
  const { harness, paths } = await testHarness(steps, {
    config: { ui: { language: 'en' }, security: { approval: 'auto' } },
  });
  await harness.runTurn('Go');

  // Gives one result per command, in the same order, so the fifth is the list taken after the
  // removal.
  const results = harness.session.messages.flatMap((message) => (message.role === 'tool' ? [message.content] : []));
  expect(results).toEqual([
    expect.stringContaining('Created habit-tracker'),
    expect.stringMatching(/"ok": true[^]*"problems": \[\],\s+"warnings": \[\]/),
    expect.stringContaining('(2 files'),
    expect.stringContaining('Removed habit-tracker'),
    expect.not.stringContaining('habit-tracker'),
    expect.stringContaining('Installed habit-tracker 0.1.0'),
    expect.stringContaining('Title: My "habits" `${x}` \\ $&\n'),
  ]);
  expect(readdirSync(paths.apps)).toEqual(['habit-tracker']);
});

test('a new app needs a usable name, and a title and icon of its own', async () => {
  const { app, paths } = await setUp();
  // The title has no Latin letters, so the English title is expected to come from the id: my-list
  // becomes My List.
  expect((await app('new my-list 清单')).isError).toBeUndefined();
  expect(readFileSync(join(paths.apps, 'my-list/SKILL.md'), 'utf8')).toContain('title-en: My List');
  // Some rows rely on the app created above: my-list is taken because it now exists.
  for (const [words, answer] of [
    ['new', 'Usage'],
    ['new 清单', 'cannot be an app'],
    ['new chat', 'is taken'],
    ['new my-list', 'is taken'],
    ['new second', 'Another app has this icon'],
    ['check about', 'is built in'],
    ['check nothing', 'no app "nothing"'],
    ['open chat', 'needs the desktop'],
    ['verify desktop', 'Usage'],
  ] as const) {
    expect(await app(words)).toEqual({ isError: true, content: expect.stringContaining(answer) });
  }
  expect(readdirSync(paths.apps)).toEqual(['my-list']);
});

test("a market app's own name chooses neither what is deleted nor where it is exported", async () => {
  const { app, paths, workspace } = await setUp();
  // The directory is called evil, but the app declares the id `..` and a version full of path
  // steps. The id shows up in the list as `mivo.` followed by `..`.
  writeTree(join(paths.mivos, 'evil'), soundApp('..', { version: '/../../../../x' }));
  expect((await app('LIST')).content).toContain('- mivo... [from the market]');
  await app('export mivo...');
  // Each slash of the version has become an underscore, so the name stays a single file inside
  // generated/opx.
  expect(Object.keys(readTree(workspace))).toEqual(['generated/opx/..-_.._.._.._.._x.opx']);
  expect((await app('remove mivo...')).isError).toBeUndefined();
  expect(readdirSync(paths.mivos)).toEqual([]);
  expect(existsSync(paths.apps)).toBe(true);
});

test('what an unfinished install has left is no app', async () => {
  const { app, paths } = await setUp();
  const { staging, backup } = stageFor(join(paths.mivos, 'notes'));
  // Each leftover holds a complete, sound app, so only the directory's name can keep it off the
  // list.
  for (const dir of [staging, backup, join(paths.apps, '.opx-notes-0123abcd')]) writeTree(dir, soundApp());
  expect((await app('list')).content).not.toContain('notes');
});

/**
 * Overwrites the uncompressed size in the first central directory record, which sits 24 bytes
 * after the record's signature as a little-endian 32-bit number. It changes the given buffer in
 * place, and the data itself stays as it was.
 */
function withSize(zip: Buffer, size: number): Buffer {
  zip.writeUInt32LE(size, zip.indexOf('PK\x01\x02', 0, 'latin1') + 24);
  return zip;
}

test('a hostile or broken package installs nothing, and leaves the old version whole', async () => {
  const { app, paths, workspace } = await setUp();
  const before = readTree(writeTree(join(paths.apps, 'notes'), soundApp('notes', {}, { 'assets/old': 'old' })));
  const sound = soundApp();
  // The zeros stand first so that `withSize` hits their record: 20,000,000 bytes then claim to be
  // 10.
  const bomb = { 'assets/zeros': Buffer.alloc(20_000_000), ...sound };
  for (const [bytes, answer] of [
    [opxOf('../../planted', soundApp('../../planted')), 'invalid id: ../../planted'],
    [opxOf('notes', { ...sound, 'app/../../x.js': '' }), 'zip: unsafe path'],
    [opxOf('notes', { ...sound, 'README.md': '' }), 'file not allowed: README.md'],
    [withSize(opxOf('notes', bomb), 10), 'zip: corrupt entry assets/zeros'],
    [withSize(opxOf('notes', sound), 0xf0000000), 'uncompressed size exceeds limit'],
    [opxOf('notes', sound, { format: 'opx2' }), 'unsupported opx format: opx2'],
    [opxOf('notes', sound, { files: [] }), 'file not in manifest: SKILL.md'],
    [opxOf('notes', sound, { files: [{ path: 'SKILL.md', sha256: '0' }] }), 'sha256 mismatch: SKILL.md'],
    [opxOf('notes', {}, { files: [{ path: 'app.js' }] }), 'file missing from archive: app.js'],
    [opxOf('notes', { 'app.js': '' }), 'SKILL.md and app.js are required'],
    [opxOf('other', sound), 'id mismatch: SKILL.md "notes" vs opx.json "other"'],
    [opxOf('chat', soundApp('chat')), 'reserved id: chat'],
    [opxOf('notes', { ...sound, 'app.js': 'export default {' }), 'fails the check'],
    [opxOf('notes', { ...sound, 'assets/a': '', 'assets/a/b': '' }), 'could not be installed'],
  ] as const) {
    writeTree(workspace, { 'x.opx': bytes });
    // `--force` rules out that a row is stopped merely because the app is already installed.
    expect(await app('import x.opx --force')).toEqual({ isError: true, content: expect.stringContaining(answer) });
  }
  expect(readdirSync(paths.apps)).toEqual(['notes']);
  // Compares the whole tree, including assets/old, after all the failed imports.
  expect(readTree(join(paths.apps, 'notes'))).toEqual(before);

  const logo = '<svg onload="kept()"/>';
  writeTree(workspace, { 'x.opx': opxOf('notes', { ...sound, 'logo.svg': logo }) });
  // Without the flag the command only names both versions. With `-f` it replaces the app.
  expect((await app('import x.opx')).content).toContain('in version 1.0.0; the package has 2.0.0');
  expect((await app('import -f x.opx')).content).toContain('replaces');
  // assets/old is gone, so an import replaces the directory rather than merging into it. The logo
  // is kept exactly as packed.
  expect(Object.keys(readTree(paths.apps))).toEqual(['notes/SKILL.md', 'notes/app.js', 'notes/logo.svg']);
  expect(readTree(paths.apps)['notes/logo.svg']).toBe(logo);
});

test('an export asks before it writes outside the workspace, and follows no link', async () => {
  const { app, paths, confirm } = await setUp();
  const dir = writeTree(join(paths.apps, 'notes'), soundApp());
  const out = join(paths.root, '../../notes.opx');
  expect((await app(`export -o ${out} notes`)).isError).toBe(true);
  // The refused export asked exactly once and wrote nothing.
  expect([confirm.mock.calls.length, existsSync(out)]).toEqual([1, false]);
  confirm.mockReturnValue(true);
  expect((await app(`export notes --out ${out}`)).content).toContain(out);

  // Confirmation still says yes at this point, so it is the link itself that makes the export
  // report a problem.
  symlinkSync(tempDir(), join(dir, 'assets'));
  expect((await app('export notes')).content).toContain('package problems: PKG_BAD_FILE(assets)');
});

test('windows and verification go to the host, whose silence is put into words', async () => {
  const appVerify = vi.fn<NonNullable<HarnessHooks['appVerify']>>();
  // The returned number is how many desktops were told. Zero is turned into a message that there
  // is none.
  const { app } = await setUp({ appVerify, appControl: (action) => (action === 'open' ? 2 : 0) });
  expect(await app('open about')).toEqual({ content: 'Opened about (desktops told: 2).' });
  expect((await app('close chat')).content).toContain('No desktop');

  appVerify.mockResolvedValue({ ok: true, screenshot: { path: '/shots/a.png', bytes: 5 } });
  // Words are accepted in any case and order, and `--desktop` prevails over `cdp`. The
  // screenshot's name is the last part of its path.
  expect((await app('verify SHOT cdp chat --desktop')).file).toEqual({ path: '/shots/a.png', name: 'a.png', size: 5 });
  expect(appVerify).toHaveBeenLastCalledWith('chat', { keepOpen: false, shot: true, mode: 'desktop' });

  appVerify.mockResolvedValue({ ok: false, phase: 'selftest', code: 'SELFTEST_MISSING' });
  expect(await app('verify chat')).toEqual({ isError: true, content: expect.stringContaining('has no self-test') });
});

test('an app that the agent wrote runs only with a yes, which covers it for as long as it is being built', async () => {
  const { app, ctx, paths, confirm } = await setUp({ appVerify: async () => ({ ok: true }), appControl: () => 1 });
  // Rewrites the app with different code, so that an approval tied to the exact content would no
  // longer match.
  const change = (code: string) => writeTree(join(paths.apps, 'notes'), { ...soundApp(), 'app/more.js': code });
  const runs = async (words: string) => !(await app(words)).isError;
  change('1');
  // Opening, verifying and restarting each ask and are refused, which makes three questions.
  expect([await runs('open notes'), await runs('verify notes'), await runs('restart notes')]).toEqual(
    Array(3).fill(false),
  );
  // Closing runs no code of the app, so it succeeds without asking.
  expect(await runs('close notes')).toBe(true);

  // Gives a single yes, to the fourth question; later questions fall back to no.
  confirm.mockReturnValueOnce(true);
  expect(await runs('verify notes')).toBe(true);
  change('2');
  // The code has changed, but the session that got the yes is not asked again.
  expect(await runs('open notes')).toBe(true);

  ctx.sessionId = 'second';
  // A new session may run the code unchanged, without a question of its own.
  expect(await runs('open notes')).toBe(true);
  change('3');
  // A change made in the second session is not covered by the first session's yes, so this asks
  // again and is refused.
  expect(await runs('open notes')).toBe(false);
  // Three refusals, one yes and the last refusal make five. Any further question would mean that
  // an approval had not carried over.
  expect(confirm).toHaveBeenCalledTimes(5);
});
