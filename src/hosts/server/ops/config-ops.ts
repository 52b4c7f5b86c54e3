/*
 * Builds the handlers that set the language, show the configuration, change one key of it, and
 * list, back up or restore its saved copies. A change runs in a fixed order: check the key and
 * value, write them, reload the settings, then reply, so that the view in the reply is built after
 * the reload. Input that is turned down is thrown as a `Refusal` before the configuration is
 * written.
 */
import { utimesSync } from 'node:fs';
import { resolve } from 'node:path';
import { asText, asTrimmed, isOneOf } from '../../../common/json.ts';
import { isWholeNumber } from '../../../common/numbers.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { DEFAULT_CONFIG } from '../../../platform/foundation/config/defaults.ts';
import { listConfigHistory } from '../../../platform/foundation/config/history.ts';
import {
  createConfigBackup,
  loadConfig,
  restoreConfig,
  setConfigValue,
} from '../../../platform/foundation/config/store.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createWorkspace, expandHome } from '../../../platform/foundation/paths.ts';
import { Refusal, type OpHandlers } from '../bus/dispatch.ts';
import { configView } from '../config/view.ts';
import type { Core } from '../core.ts';
import type { Slots } from '../sessions/slots.ts';
import type { GlobalState } from '../state.ts';

/** Reading, changing and restoring the configuration. A reply always comes before the `state` that its change causes. */
export function configOps(core: Core, slots: Slots, state: GlobalState): OpHandlers {
  const { bus, settings, paths, logger, desktopProfile } = core;
  const { t } = settings;

  /** Other values are not checked here: what is wrong with them shows in the view's `issues`. */
  function requireSettable(key: string, value: unknown, remove: boolean): void {
    // A locked key is turned down first, whatever value comes with it.
    if (desktopProfile?.llmScope(key) === 'locked') throw new Refusal(t('web.desktopKessamLocked'));
    // Just the part before the first dot is looked up: `web.appTools` passes as `web`, and an
    // unknown name deeper down is not caught here. `hasOwn` keeps inherited names such as
    // `constructor` from passing.
    if (!Object.hasOwn(DEFAULT_CONFIG, key.split('.')[0] ?? '')) throw new Refusal(t('web.configKeyInvalid', { key }));
    const isTimeout = isWholeNumber(value, 1, 3600);
    // Wrapped in a function so that the path is touched for this one key alone, and then only if
    // the value is not blank.
    const isFolder = () => createWorkspace(resolve(expandHome(asTrimmed(value))));
    if (key === 'security.workspaceRoot' && asTrimmed(value) && !isFolder()) {
      throw new Refusal(t('harness.workspaceNotDir', { dir: asTrimmed(value) }));
    }
    // A removal brings no number to check. For a new value, 0 and 3601 are both refused.
    if (key === 'security.confirmTimeoutSec' && !remove && !isTimeout) {
      throw new Refusal(t('config.errors.nameListInvalid', { key: `${key} (1-3600)` }));
    }
  }

  // The value goes to exactly one place: the account's own setting, the desktop profile's
  // workspace root or the shared file. The last case returns early, since writing the shared file
  // needs no extra touch of its time.
  function write(key: string, value: unknown): void {
    if (desktopProfile?.llmScope(key) === 'account') desktopProfile.setOwnLlmValue(key, value);
    else if (desktopProfile && key === 'security.workspaceRoot') desktopProfile.setWorkspaceRoot(asText(value));
    else return void setConfigValue(paths.config, key, value);
    // Sessions notice a change by the time of the shared file, which an account's own setting does not touch.
    utimesSync(paths.config, new Date(), new Date());
  }

  return {
    [WS_OPS.setLanguage](conn, { language }) {
      // Takes the first session in the table; the default opens one only when the table is empty.
      const [slot = slots.openSlot()] = slots.table.values();
      slot.harness.setLanguage(asText(language));
      settings.reloadServerConfig();
      bus.send(conn, state.stateEvent());
    },

    [WS_OPS.configGet]: (conn, msg) => bus.reply(conn, msg, { e: 'config', ...configView(core) }),

    [WS_OPS.configSet](conn, msg) {
      const key = asTrimmed(msg.key);
      const remove = msg.remove === true;
      requireSettable(key, msg.value, remove);
      // `undefined` stands for removal, so a value sent along with `remove` is not stored.
      write(key, remove ? undefined : msg.value);
      settings.reloadServerConfig();
      bus.reply(conn, msg, { e: 'config_saved', key, ...configView(core) });
    },

    [WS_OPS.configHistory](conn, msg) {
      // A missing or empty action means `list`.
      const action = msg.action || 'list';
      if (!isOneOf(['list', 'backup', 'restore'], action)) throw new Refusal(t('config.errors.configBackupInvalid'));
      if (action === 'restore') {
        const { id } = restoreConfig(paths.config, asText(msg.id));
        // The reload has to follow the restore, or the broadcast would go out with the settings
        // from before it.
        settings.reloadServerConfig();
        logger.info(EVENTS.config.restore, { id });
        state.broadcastState();
      } else if (action === 'backup') {
        logger.info(EVENTS.config.backup, { id: createConfigBackup(paths.config).id });
      }
      // The list is read after the action, so that it is current when a backup has just been made.
      bus.reply(conn, msg, {
        e: 'config_history',
        items: listConfigHistory(paths.config),
        recovery: loadConfig(paths.config).recovery ?? undefined,
        restartRequired: action === 'restore',
      });
    },
  };
}
