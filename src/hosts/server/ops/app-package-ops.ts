/*
 * Inspects and installs apps from opx files, and removes installed apps and mivos. An install goes
 * through the same description as an inspection, then the package check, the overwrite rule, the
 * copy and the consent. Once files have been added or deleted, the registry is refreshed so that
 * it matches the disk.
 */
import { SAFE_ID } from '../../../common/app-list.ts';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { asText } from '../../../common/json.ts';
import { toMarketId, toMivoRuntimeId } from '../../../common/market-ids.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpxInfo } from '../../../common/protocol/payloads/app.ts';
import { readAppFrontmatter } from '../../../features/app-package/app-files.ts';
import { BUILTIN_IDS } from '../../../features/app-package/identity.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import { type OpenOpx, withOpx } from '../../../features/app-package/open-opx.ts';
import { isRemovableApp } from '../../../features/app-package/ownership.ts';
import { describeProblems } from '../../../features/app-package/problem-text.ts';
import { locateMivoDir, validMivoMarketId } from '../apps/market-folder.ts';
import type { AppRegistry } from '../apps/registry.ts';
import { type OpHandlers, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { createFileScope } from '../files/scope.ts';

/** Apps come from opx files, and go. */
export function appPackageOps(core: Core, apps: AppRegistry): OpHandlers {
  const { bus, paths, settings } = core;
  const { t } = settings;

  // Resolves the path under the file scope's `browse` rule, and throws when it is not allowed,
  // which the caller turns into a failed reply.
  function opxFile(path: unknown): string {
    const file = createFileScope(core).resolveBrowserPath(path, 'browse');
    if (!file.ok) throw new Error(t('web.filePathInvalid'));
    return file.abs;
  }

  function describeOpx({ manifest, frontmatter }: OpenOpx): OpxInfo {
    const { name: id = '', title, icon = '', version, description = '' } = frontmatter;
    // The id becomes a folder name below, so it must pass the pattern, agree with the manifest and
    // not take a built-in app's place. With no name and a manifest id of `notes`, the message
    // names `notes`; with neither, `?`.
    if (!SAFE_ID.test(id) || id !== manifest.id || BUILTIN_IDS.includes(id)) {
      throw new Error(t('web.opxBadId', { id: id || manifest.id || '?' }));
    }
    const dir = join(paths.apps, id);
    return {
      id,
      title: title || id,
      icon,
      version: manifest.version || version || '?',
      description,
      files: manifest.files.map(({ path, size }) => ({ path, size })),
      exists: existsSync(dir),
      existingVersion: readAppFrontmatter(dir).version ?? '',
    };
  }

  /** The check comes first, so that nobody is asked whether to overwrite an app with a broken one. */
  async function installOpx(opx: OpenOpx, { id, exists }: OpxInfo, force: boolean): Promise<void> {
    const problems = await opx.check(id);
    if (problems.length > 0) throw new Error(describeProblems(problems, t));
    // Replacing an installed app needs an explicit `force`; without it the files on disk stay as
    // they are.
    if (exists && !force) throw new Error(t('web.opxExists', { id }));
    const { dir, digests } = await opx.install({ appsDir: paths.apps, id, force });
    // Consent is recorded with the digests the install returned, tying it to the content just
    // installed.
    createAppConsent(paths).give(dir, { digests });
    apps.refreshApps();
  }

  return {
    async [WS_OPS.appOpx](conn, msg) {
      const action = msg.action === 'install' ? 'install' : 'inspect';
      // Declared outside the `try` so that a failure after the description, such as an app that
      // already exists, still tells the shell which app it was about.
      let info: OpxInfo | undefined;
      try {
        // Everything that reads the package, the reply included, stays inside this callback, where
        // `opx` is open.
        await withOpx(opxFile(msg.path), async (opx) => {
          info = describeOpx(opx);
          if (action === 'install') await installOpx(opx, info, msg.force === true);
          bus.reply(conn, msg, { e: 'app_opx', ok: true, action, ...info });
        });
      } catch (error) {
        bus.reply(conn, msg, { e: 'app_opx', ok: false, action, ...info, error: errorMessage(error) });
      }
    },

    [WS_OPS.appRemove](conn, msg) {
      const name = asText(msg.name);
      // The app is looked up by name and its folder taken from the registry, so the request's text
      // is not used as a path. The refusals run from the most specific reason to the general one,
      // and all come before the deletion.
      const app = apps.findApp(name);
      if (!app) throw new Refusal(t('web.appNotFound', { name }));
      if (app.source === 'mivo') throw new Refusal(t('web.appRemoveUseMivo', { name }));
      if (!isRemovableApp(app, paths)) throw new Refusal(t('web.appRemoveForbidden', { name }));
      rmSync(app.dir, { recursive: true, force: true });
      bus.reply(conn, msg, { e: 'app_removed', name });
      apps.refreshApps();
    },

    [WS_OPS.mivoRemove](conn, msg) {
      const name = asText(msg.name);
      const marketId = toMarketId(name);
      // An invalid id is caught before it is used to locate a folder, and takes the same shape as
      // a failed lookup so that one check handles both.
      const place = validMivoMarketId(marketId) ? locateMivoDir(paths.mivos, marketId) : { error: 'invalid' };
      if ('error' in place) {
        throw new Refusal(place.error === 'missing' ? t('web.appNotFound', { name }) : t('web.mivoIdInvalid'));
      }
      rmSync(place.dir, { recursive: true, force: true });
      bus.reply(conn, msg, { e: 'mivo_removed', name: toMivoRuntimeId(marketId), marketId });
      apps.refreshApps();
    },
  };
}
