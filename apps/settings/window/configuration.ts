import { inject, type InjectionKey, onScopeDispose, ref, shallowRef } from 'vue';
import type { ConfigHistoryEntry, ConfigRecovery } from '../../../src/common/config.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { isPlainObject } from '../../../src/common/json.ts';
import type { ConfigEvents } from '../../../src/common/protocol/payloads/config.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { SettingKey } from '../schema/fields.ts';
import type { Text } from '../texts/texts.ts';

const SAVED_MARK_MS = 1600;

/** A setting of the schema, or one whose name is made up of what the user has, as a provider's key. */
export type AnyKey = SettingKey | `llm.providers.${string}` | `plugins.${string}` | 'mcp.servers' | 'llm.providers';

type View = ConfigEvents['config'];

/** The configuration as the server last gave it, and the one way to change it. */
export type Configuration = ReturnType<typeof createConfiguration>;
export const CONFIGURATION: InjectionKey<Configuration> = Symbol('configuration');

export function useConfiguration(): Configuration {
  const configuration = inject(CONFIGURATION);
  if (!configuration) throw new Error('The component is outside the settings window');
  return configuration;
}

export function createConfiguration({ os, request }: Shell, t: Text) {
  const view = shallowRef<View | null>(null);
  /** Why the latest view has not come; empty when it has. */
  const failure = ref('');
  /** The setting that was saved last, for a moment. */
  const savedKey = ref('');
  const history = shallowRef<readonly ConfigHistoryEntry[]>([]);
  const recovery = shallowRef<ConfigRecovery | null>(null);
  const restartRequired = ref(false);
  const historyBusy = ref(false);
  /** Lists that are on their way to the server. The next change starts from them, not from what came back before. */
  const sent = new Map<string, { list: readonly string[]; count: number }>();

  function apply(answer: View): void {
    if (!isPlainObject(answer.config)) throw new Error(t('saveRetry'));
    view.value = answer;
    failure.value = '';
    recovery.value = answer.recovery ?? null;
  }

  const reportFailure = (reason: string = t('saveRetry')) => os.notify(t('saveFailed'), reason, { type: 'error' });

  /** Takes up what another window or the agent has changed. If that fails, the next change tells of it. */
  const reread = () =>
    request('config_get', {})
      .then(apply)
      .catch(() => {});

  async function refresh(): Promise<void> {
    await request('config_get', {})
      .then(apply)
      .catch((error: unknown) => {
        failure.value = errorMessage(error);
        reportFailure();
      });
  }

  function get(key: AnyKey): unknown {
    let value: unknown = view.value?.config;
    for (const part of key.split('.')) value = isPlainObject(value) ? value[part] : undefined;
    return value ?? undefined;
  }

  /** Whether it was saved. A refusal is told in the server's own words, since it says what to do. */
  async function save(key: AnyKey, value: unknown, remove = false): Promise<boolean> {
    try {
      apply(await request('config_set', { key, value: remove ? null : value, remove }));
    } catch (error) {
      reportFailure(error instanceof Error && error.message ? error.message : undefined);
      await refresh();
      return false;
    }
    savedKey.value = key;
    setTimeout(() => {
      if (savedKey.value === key) savedKey.value = '';
    }, SAVED_MARK_MS);
    return true;
  }

  /** Saves what a switch or a list of choices was set to. When that is refused, it shows again what it showed before. */
  async function saveChoice(key: AnyKey, { target }: Event, before: string | boolean): Promise<boolean> {
    if (target instanceof HTMLInputElement) {
      const isSaved = await save(key, target.checked);
      if (!isSaved) target.checked = before === true;
      return isSaved;
    }
    if (!(target instanceof HTMLSelectElement)) return false;
    const isSaved = await save(key, target.value);
    if (!isSaved) target.value = String(before);
    return isSaved;
  }

  const listOf = (key: SettingKey): readonly string[] => {
    const list = sent.get(key)?.list ?? get(key);
    return Array.isArray(list) ? list.map(String) : [];
  };

  /** Changes a list by what is different, so that of two changes both last, be they quick or made in two windows. */
  async function changeList(key: SettingKey, change: (list: readonly string[]) => readonly string[]): Promise<boolean> {
    if (!sent.has(key)) await reread();
    const list = change(listOf(key));
    sent.set(key, { list, count: (sent.get(key)?.count ?? 0) + 1 });
    const isSaved = await save(key, list);
    const pending = sent.get(key);
    if (pending && --pending.count === 0) sent.delete(key);
    return isSaved;
  }

  async function changeHistory(action: 'list' | 'backup' | 'restore' = 'list', id = ''): Promise<void> {
    if (historyBusy.value) return;
    if (action === 'restore' && !(await os.confirm(t('restoreConfirm'), t('configHistoryTitle')))) return;
    historyBusy.value = true;
    try {
      const answer = await request('config_history', { action, id });
      history.value = answer.items;
      recovery.value = answer.recovery ?? null;
      if (answer.restartRequired) {
        restartRequired.value = true;
        await refresh();
        os.notify(t('configHistoryTitle'), t('configRestoreDone'));
      } else if (action === 'backup') os.notify(t('configHistoryTitle'), t('configBackupDone'));
    } catch (error) {
      os.notify(t('configHistoryError'), error instanceof Error ? error.message : t('saveRetry'), { type: 'error' });
    } finally {
      historyBusy.value = false;
    }
  }

  // Without a connection there was nothing to show.
  onScopeDispose(os.bus.on('ws:open', () => void (view.value ? reread() : refresh())));
  // The server tells everybody of its state after each change of the configuration.
  onScopeDispose(os.bus.on('ev:state', () => void (view.value && reread())));

  return {
    view,
    failure,
    savedKey,
    recovery,
    history,
    historyBusy,
    restartRequired,
    get,
    listOf,
    refresh,
    save,
    saveChoice,
    changeList,
    changeHistory,
    reportFailure,
  };
}
