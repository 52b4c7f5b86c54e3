/*
 * Dispatches the `app` command. The first word, in lower case, picks an action from a table in
 * which several spellings can share one action. The remaining words go to that action in one
 * request, together with a scan of the apps made for this very call.
 */
import { fail } from '../../../agent/tools/result.ts';
import { scanAppSkills } from '../../../features/app-package/discovery.ts';
import type { Command } from '../runtime.ts';
import { runAppCheck, runAppInfo, runAppList } from './inspect.ts';
import { runAppNew, runAppRemove } from './lifecycle.ts';
import type { AppAction } from './request.ts';
import { runAppExport, runAppImport } from './transfer.ts';
import { runAppControl, runAppVerify } from './windows.ts';

/**
 * In a `Map`, a word such as `constructor` finds nothing, where a plain object would hand back an
 * inherited property.
 */
const ACTIONS = new Map<string, AppAction>(
  Object.entries({
    list: runAppList,
    ls: runAppList,
    info: runAppInfo,
    show: runAppInfo,
    new: runAppNew,
    create: runAppNew,
    remove: runAppRemove,
    rm: runAppRemove,
    uninstall: runAppRemove,
    open: runAppControl('open'),
    close: runAppControl('close'),
    restart: runAppControl('restart'),
    check: runAppCheck,
    lint: runAppCheck,
    verify: runAppVerify,
    export: runAppExport,
    import: runAppImport,
  }),
);

/** How the model builds and manages the desktop's apps. */
export const runApp: Command = ({ harness: { paths, config, i18n }, hooks }, argument, ctx) => {
  const { t } = i18n;
  // Bare `app` has no words and so means `list`.
  const [subcommand = 'list', ...words] = argument.split(/\s+/).filter(Boolean);
  const action = ACTIONS.get(subcommand.toLowerCase());
  if (!action) return fail(t('ostrel.appUsage'));
  return action({ words, apps: scanAppSkills(paths, config.skills), paths, hooks, t, ctx });
};
