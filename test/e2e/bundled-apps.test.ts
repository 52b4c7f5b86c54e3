/*
 * Runs the app package check on each bundled app as the build left it. The ids come from the
 * source tree and the files from the built one, so an app that the build left out still gets a
 * test.
 */
import { globSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { readAppFiles, readAppFrontmatter } from '../../src/features/app-package/app-files.ts';
import { APP_TYPE } from '../../src/features/app-package/identity.ts';
import { localCheckApp } from '../../src/features/app-package/local-check.ts';
import { BUNDLED_SKILLS_DIR, PACKAGE_ROOT } from '../../src/platform/foundation/install-tree.ts';

const SOURCES = join(PACKAGE_ROOT, 'apps');
/**
 * Other skills can stand in the same folder; only those whose frontmatter has the app type are
 * kept.
 */
const APPS = globSync('*/SKILL.md', { cwd: SOURCES })
  .map(dirname)
  .filter((id) => readAppFrontmatter(join(SOURCES, id)).type === APP_TYPE);

test.each(APPS)("%s, as built, passes the same check as a user's app", (id) => {
  const { problems } = localCheckApp(readAppFiles(join(BUNDLED_SKILLS_DIR, id)));
  // The feature tour has a reserved id without being a system app.
  expect(problems).toEqual(id === 'ostrel-demo-app' ? [{ code: 'NAME_CONFLICT_BUILTIN', field: 'name' }] : []);
});
