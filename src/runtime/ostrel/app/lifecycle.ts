/*
 * Creates and deletes the folders of apps. Creation settles the id, the title and possible
 * conflicts before it writes two generated files; removal deletes the folder of a scanned app once
 * the ownership test has passed. Errors thrown while writing or deleting become failed results.
 */
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { fail, ok } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { listPeerApps, validateFrontmatter } from '../../../features/app-package/frontmatter-rules.ts';
import { BUILTIN_IDS } from '../../../features/app-package/identity.ts';
import { isRemovableApp } from '../../../features/app-package/ownership.ts';
import { describeProblems } from '../../../features/app-package/problem-text.ts';
import {
  appJsTemplate,
  appSkillTemplate,
  appSlug,
  skeletonFrontmatter,
} from '../../../features/app-package/skeleton.ts';
import { installFiles, stageFor } from '../../../features/app-package/staging.ts';
import { type AppAction, withApp } from './request.ts';

export const runAppNew: AppAction = ({ words: [rawName, ...titleWords], apps, paths, t }) => {
  if (!rawName) return fail(t('ostrel.appUsage'));
  const name = appSlug(rawName);
  if (!name) return fail(t('ostrel.appNameInvalid', { name: rawName }));
  // `new notes My Pad` gets the title "My Pad", while `new notes` falls back to the word as typed,
  // not to its slug.
  const title = titleWords.join(' ') || rawName;
  // The scan is asked too, so a new app cannot take the id of one that was found elsewhere.
  if (BUILTIN_IDS.includes(name) || apps.some((app) => app.name === name)) return fail(t('ostrel.appExists', { name }));

  const peers = listPeerApps(paths.apps, name);
  const problems = validateFrontmatter(skeletonFrontmatter(name, title), { dirName: name, peers });
  if (problems.length > 0) return fail(t('ostrel.appMetaConflict', { reasons: describeProblems(problems, t) }));

  const dir = join(paths.apps, name);
  // A folder can be here though the scan knows no app of this name, because an app is named by its
  // manifest and not by its folder.
  if (existsSync(dir)) return fail(t('ostrel.appExists', { name }));
  try {
    const files = new Map([
      ['SKILL.md', Buffer.from(appSkillTemplate(name, title))],
      ['app.js', Buffer.from(appJsTemplate(title))],
    ]);
    installFiles(files, stageFor(dir));
  } catch (error) {
    return fail(t('ostrel.appCreateFailed', { message: errorMessage(error) }));
  }
  return ok(t('ostrel.appCreated', { name, title, dir, appFile: join(dir, 'app.js') }));
};

export const runAppRemove: AppAction = (request) =>
  withApp(request, request.words.join(' '), (app) => {
    const { paths, t } = request;
    const { name, dir } = app;
    // This has to come before the deletion, which is recursive and cannot be undone.
    if (!isRemovableApp(app, paths)) return fail(t('ostrel.appRemoveForbidden', { name }));
    // With `force`, a folder that has vanished since the scan counts as removed. Other errors,
    // such as missing permissions, end in the catch.
    try {
      // The folder in which it was found: the name is the manifest's own claim, and could lead anywhere.
      rmSync(dir, { recursive: true, force: true });
    } catch (error) {
      return fail(t('ostrel.appRemoveFailed', { message: errorMessage(error) }));
    }
    return ok(t('ostrel.appRemoved', { name, dir }));
  });
