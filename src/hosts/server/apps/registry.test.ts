/*
 * Exercises app discovery, consent, change detection and folder lookup against real files in
 * temporary directories. Some tests build a registry directly on a core, and others start a whole
 * server and follow its socket frames. Apps are written to disk by `install`, and the tests then
 * look at what the registry or the server makes of them.
 */
import { rmSync, symlinkSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { call } from '../../../../test/support/model.ts';
import { serverSetting, startServer } from '../../../../test/support/server.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import { createCore } from '../core.ts';
import { locateMivoDir, validMivoMarketId } from './market-folder.ts';
import { createAppRegistry } from './registry.ts';

/**
 * Writes a minimal app and returns its folder. `files` is spread last, so an entry there can
 * replace the default manifest or script.
 */
function install(root: string, name: string, frontMatter = '', files = {}): string {
  return writeTree(join(root, name), {
    'SKILL.md': `---\nname: ${name}\ntype: ostrel-app\n${frontMatter}\n---`,
    'app.js': '',
    ...files,
  });
}

test('an app is described by its manifest, and cannot make itself a system app', async () => {
  const { paths, options } = await serverSetting({ config: { web: { disabledApps: ['mivo.todo'] } } });
  const claims = 'title: To do\nsystem: true\ndock: true\ndesktop: false';
  install(
    paths.apps,
    'todo',
    `${claims}\nicon: SVG:logo.svg\nwindow: 720x540\ntags: daily life，work\nsingleton: true`,
    { 'logo.svg': '<svg/>' },
  );
  // The same claims without an icon or a logo, so this copy is expected to show an emoji.
  install(paths.mivos, 'todo', claims);
  install(paths.apps, 'unlisted', 'hidden: true');

  // Apps found outside the test's own root are left out, so the exact list can be compared.
  const listed = createAppRegistry(createCore(options))
    .getApps()
    .filter(({ dir }) => dir.startsWith(paths.root));
  // `desktop` is true although the manifest says false, because that key counts for system apps
  // alone.
  const plain = { marketId: 'todo', system: false, dock: false, desktop: true, platforms: ['vovazore'] };
  expect(listed).toMatchObject([
    {
      ...plain,
      name: 'mivo.todo',
      title: 'To do (Mivo)',
      enabled: false,
      submittable: false,
      iconKind: 'emoji',
      window: null,
    },
    {
      ...plain,
      name: 'todo',
      title: 'To do (local)',
      enabled: true,
      submittable: true,
      iconKind: 'svg',
      singleton: true,
    },
  ]);
  // The tags were separated by a full-width comma, which must split them as well.
  expect(listed[1]).toMatchObject({ window: { width: 720, height: 540 }, tags: ['daily life', 'work'] });
});

test('an app where the agent may write unasked takes a yes, and never the place of another', async () => {
  const workspaceRoot = tempDir();
  const skills = join(workspaceRoot, 'skills');
  const { paths, options } = await serverSetting({
    config: { security: { workspaceRoot }, skills: { dirs: [skills] } },
  });
  const dirs = ['bread', 'screen-recorder'].map((name) => install(skills, name));
  // Each call builds a new core and registry, so a consent has to be found through the files and
  // not in memory.
  const listed = () => createAppRegistry(createCore(options)).getApps();
  const names = listed().map(({ name }) => name);
  // Neither folder has consent yet, so this `screen-recorder` is an app from elsewhere. Even with
  // consent, the copy in `skills` must not replace it.
  expect(names).toContain('screen-recorder');
  expect(names).not.toContain('bread');

  for (const dir of dirs) createAppConsent(paths).give(dir);
  expect(listed().flatMap(({ dir, name }) => (dir.startsWith(skills) ? name : []))).toEqual(['bread']);
  // Changing the script after the consent withdraws the app: the yes covered the earlier content.
  writeTree(skills, { 'bread/app.js': 'evil()' });
  expect(listed().filter(({ dir }) => dir.startsWith(skills))).toEqual([]);

  // With automatic approval the changed app is found without a new consent.
  const security = { ...options.config.security, approval: 'auto' as const };
  const core = createCore({ ...options, config: { ...options.config, security } });
  expect(createAppRegistry(core).findApp('bread')?.dir).toBe(dirs[0]);
});

test('an app that the user has just let run is known when its window is to open', async () => {
  const skills = tempDir();
  install(skills, 'bread');
  const { openSession } = await startServer({
    steps: [call('ostrel', { command: 'app open bread' }), 'Done'],
    config: { security: { approval: 'ask', workspaceRoot: skills }, skills: { dirs: [skills] } },
  });
  const { socket, sid, chat } = await openSession();
  const done = chat('Open it');
  socket.send('confirm', { sid, id: (await socket.next('confirm')).id, allow: true });
  await done;
  // An `apps` frame becomes the names it lists and any other frame its event name, in order of
  // arrival. The new app must therefore be announced before the `app_control` frame that opens its
  // window.
  const news = socket.frames.flatMap((frame) => (frame.e === 'apps' ? frame.apps.map(({ name }) => name) : frame.e));
  expect(news.slice(0, news.indexOf('app_control'))).toContain('bread');
});

test('new service code and a removal stop the service; new front-end files change the addresses', async () => {
  const { paths, options } = await serverSetting();
  const dir = install(paths.apps, 'todo', '', { 'service/db.js': '', 'assets/img/a.png': '', 'assets/.cache': '' });
  const apps = createAppRegistry(createCore(options));
  const stopped: string[] = [];
  apps.onServiceChanged((name) => stopped.push(name));
  function afterTouching(file: string) {
    // A time one minute ahead makes the touched file newer than those just installed, so the
    // folder's stamp rises without any waiting.
    utimesSync(join(dir, file), new Date(), new Date(Date.now() + 60_000));
    return apps.refreshApps().find(({ name }) => name === 'todo')?.pkgFp;
  }

  // Hidden files don't count towards the stamp, so this gives the baseline fingerprint.
  const first = afterTouching('assets/.cache');
  // A service file leaves the fingerprint alone but stops the service once.
  expect([afterTouching('service/db.js'), stopped]).toEqual([first, ['todo']]);
  expect(afterTouching('assets/img/a.png')).not.toBe(first);
  expect(stopped).toHaveLength(1);
  rmSync(dir, { recursive: true });
  apps.refreshApps();
  expect(stopped).toEqual(['todo', 'todo']);
});

test('an app that appears on disk is announced', async () => {
  const { connect, paths } = await startServer();
  const socket = await connect();
  // Installed after the connection is made, so the app can't have been in an earlier scan.
  install(paths.apps, 'fresh');
  expect(await socket.next('apps', ({ apps }) => apps.some(({ name }) => name === 'fresh'))).toBeDefined();
});

test('only a real folder in the market directory can be located for removal', () => {
  expect(['todo', ' todo', 'a/b', 'a\\b', '.', 'a..b', '/etc', ''].filter(validMivoMarketId)).toEqual(['todo']);
  const mivos = tempDir();
  const dir = install(mivos, 'todo');
  // The link has a valid name inside the market directory, but its real path lies outside.
  symlinkSync(tempDir(), join(mivos, 'escape'));
  const located = ['todo', 'gone', 'escape', '..'].map((id) => locateMivoDir(mivos, id));
  expect(located).toEqual([{ dir }, { error: 'missing' }, { error: 'invalid' }, { error: 'invalid' }]);
});
