/*
 * Answers the read-only questions about apps: which there are, what one consists of, and whether
 * its files pass the local check. Built-in apps come from a fixed table and the others from the
 * scan in the request, so each action first decides to which side an id belongs. Listing and
 * details show the path of `app.js`, or the folder, so that the model can go on to read it.
 */
import { join } from 'node:path';
import { fail, ok } from '../../../agent/tools/result.ts';
import { readAppFiles, readAppFrontmatter } from '../../../features/app-package/app-files.ts';
import type { AppRecord } from '../../../features/app-package/discovery.ts';
import { BUILTIN_APPS, isSystemOsAppId } from '../../../features/app-package/identity.ts';
import { localCheckApp } from '../../../features/app-package/local-check.ts';
import { liesBelow } from '../../../features/app-package/ownership.ts';
import { localizeProblems } from '../../../features/app-package/problem-text.ts';
import { BUNDLED_SKILLS_DIR } from '../../../platform/foundation/install-tree.ts';
import { type AppAction, type AppRequest, withApp } from './request.ts';

/** No app of its own, but a section of the settings. */
const ABOUT = 'about';

/** An id that the shell knows without a scan. The feature tour, though built in, is an app like any other. */
export function isShellAppId(id: string): boolean {
  return isSystemOsAppId(id) || id === ABOUT;
}

/**
 * A scanned folder of that name wins over the bundled one. The path is put together without a look
 * at the disk. For `about` it is the `app.js` of `settings`.
 */
function builtinAppFile(id: string, apps: readonly AppRecord[]): string {
  const folder = id === ABOUT ? 'settings' : id;
  return join(apps.find(({ name }) => name === folder)?.dir ?? join(BUNDLED_SKILLS_DIR, folder), 'app.js');
}

/**
 * The source is tested first, so a mivo app keeps its tag wherever it lies. An app below
 * `paths.apps` needs no tag, and what is left counts as bundled.
 */
function sourceTag({ source, dir }: AppRecord, { paths, t }: AppRequest): string {
  if (source === 'mivo') return t('ostrel.appTagMivo');
  return liesBelow(dir, paths.apps) ? '' : t('ostrel.appTagBundled');
}

export const runAppList: AppAction = (request) => {
  const { apps, t } = request;
  // The same test, negated, selects the other half below, so no id is listed twice. A built-in app
  // that is not a system id shows up there, if the scan found it.
  const builtin = BUILTIN_APPS.filter(({ id }) => isSystemOsAppId(id)).map(
    ({ id, title }) => `- ${id}（${title}）${t('ostrel.appTagBuiltin')} · ${builtinAppFile(id, apps)}`,
  );
  const own = apps
    .filter(({ name }) => !isSystemOsAppId(name))
    .map((app) => {
      const { title } = readAppFrontmatter(app.dir);
      return `- ${app.name}${sourceTag(app, request)}${title ? `（${title}）` : ''} · ${app.dir}`;
    });
  // Both halves are sorted as finished lines, which begin with the id.
  return ok(
    [
      t('ostrel.appListBuiltinHeader', { count: builtin.length }),
      ...builtin.sort(),
      '',
      own.length > 0 ? t('ostrel.appListOstrelHeader', { count: own.length }) : t('ostrel.appNone'),
      ...own.sort(),
    ].join('\n'),
  );
};

export const runAppInfo: AppAction = (request) => {
  const { words, apps, t } = request;
  const name = words.join(' ');
  // Shell ids are answered from the table, before the scan is consulted.
  const row = BUILTIN_APPS.find(({ id }) => id === name && isShellAppId(id));
  if (row) return ok(t('ostrel.appInfoBuiltin', { ...row, name, appFile: builtinAppFile(name, apps) }));
  return withApp(request, name, ({ dir, description }) => {
    const fm = readAppFrontmatter(dir);
    return ok(
      t('ostrel.appInfo', {
        name,
        title: fm.title || name,
        icon: fm.icon || '—',
        window: fm.window || '—',
        description: description || fm.description || '—',
        dir,
        appFile: join(dir, 'app.js'),
      }),
    );
  });
};

export const runAppCheck: AppAction = (request) => {
  const { words, apps, paths, t } = request;
  const name = words.join(' ');
  // A built-in app that the scan did find has files and can be checked like the others.
  const hasNoFiles = BUILTIN_APPS.some(({ id }) => id === name) && !apps.some((app) => app.name === name);
  if (name === ABOUT || hasNoFiles) return fail(t('ostrel.appCheckBuiltin', { name }));
  return withApp(request, name, ({ dir }) => {
    const check = localCheckApp({ ...readAppFiles(dir), appsDir: paths.apps });
    const problems = localizeProblems(check.problems, t);
    const warnings = localizeProblems(check.warnings, t);
    // The same JSON goes out either way, so a failed check still tells the model what to mend.
    // `check.ok` alone decides between the two, and warnings are merely passed along.
    return (check.ok ? ok : fail)(JSON.stringify({ ok: check.ok, app: name, dir, problems, warnings }, null, 2));
  });
};
