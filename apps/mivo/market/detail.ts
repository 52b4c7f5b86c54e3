/*
 * Holds the state behind the page of one market app and runs installations. openDetail sets the id
 * and fetches the record, and that id is what a late answer is checked against. Installations are
 * kept by app id, apart from the open page, so they survive leave, and install picks out the one
 * for the open id. What is on this machine is read from the shell's app list through localCopies.
 */
import { computed, ref, shallowRef } from 'vue';
import { genId } from '../../../src/common/ids.ts';
import type { MarketProgress } from '../../../src/common/market.ts';
import { compareSemver } from '../../../src/common/versions.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';
import { localCopies } from './local-apps.ts';
import { changelogOf, type MarketApp, nameOf, toMarketApp, verOf } from './market-app.ts';
import { answered } from './reply.ts';

const INSTALL_IDLE_MS = 120_000;
const NOTICE_MS = 3200;

interface Install {
  /**
   * Made here and sent with the installation, so that cancelInstall can name the one it means.
   */
  operationId: string;
  progress: MarketProgress | null;
  canceling: boolean;
}

export type Detail = ReturnType<typeof createDetail>;

/** The page of one app of the market, and its installation. */
export function createDetail({ os, request, notifyFailure, notifySuccess }: Shell, t: Text) {
  const id = ref('');
  const fromMine = ref(false);
  const loading = ref(false);
  const app = shallowRef<MarketApp | null>(null);
  /** Installations go on when their page is left, so each app has its own. */
  const installs = ref(new Map<string, Install>());

  const local = computed(() => localCopies(os.state.apps, id.value));
  const needsUpdate = computed(() => {
    // The own version may be that of a copy that didn't come from the market. If either version is
    // missing or empty, there is no update and nothing is compared.
    const [market, own] = [app.value && verOf(app.value), local.value.copy?.version.trim()];
    return Boolean(market && own) && compareSemver(market!, own!) === 1;
  });

  // Only a copy installed from the market turns this into an update question. Versions that are
  // empty show as a dash.
  function question(wanted: MarketApp): string {
    const name = nameOf(wanted, os.lang);
    const { installed } = localCopies(os.state.apps, wanted.id);
    if (!installed) return t('confirmInstall', { name });
    const to = verOf(wanted);
    const changes = changelogOf(wanted, to);
    const step = t('confirmUpdate', { name, from: installed.version.trim() || '—', to: to || '—' });
    return changes ? `${step}\n\n${t('changelog')}\n${changes}` : step;
  }

  return {
    id,
    fromMine,
    loading,
    app,
    local,
    needsUpdate,
    install: computed(() => installs.value.get(id.value)),

    async openDetail(wanted: string, isFromMine = false): Promise<void> {
      id.value = wanted;
      fromMine.value = isFromMine;
      app.value = null;
      loading.value = true;
      try {
        const reply = answered(await request('market_get', { id: wanted }, { timeoutMs: 20_000 }));
        // Another page may have been opened meanwhile; its record, error and loading flag must not
        // be touched by this answer.
        if (id.value === wanted && reply.app) app.value = toMarketApp(reply.app);
      } catch (error) {
        if (id.value === wanted) notifyFailure(error);
      }
      if (id.value === wanted) loading.value = false;
    },
    leave(): void {
      id.value = '';
      app.value = null;
      loading.value = false;
    },

    async installApp(wanted: MarketApp): Promise<void> {
      // Read before the installation, because the app list may hold the app afterwards and the
      // message would then speak of an update.
      const isUpdate = localCopies(os.state.apps, wanted.id).installed !== undefined;
      if (installs.value.has(wanted.id) || !(await os.confirm(question(wanted)))) return;
      const operationId = genId('mivo-install');
      installs.value.set(wanted.id, { operationId, progress: null, canceling: false });
      const onProgress = (progress: MarketProgress) => {
        // Looked up through the reactive map, so that the page sees the change. A report that
        // comes after the entry was removed is dropped.
        const running = installs.value.get(wanted.id);
        if (running) running.progress = progress;
      };
      try {
        const payload = { operationId, id: wanted.id, version: 'latest' };
        const reply = await request('market_install', payload, { timeoutMs: INSTALL_IDLE_MS, onProgress });
        if (!reply.ok) throw new Error(reply.error || t('error'));
        notifySuccess(t(isUpdate ? 'updatedOk' : 'installedOk', { name: nameOf(wanted, os.lang) }), NOTICE_MS);
      } catch (error) {
        notifyFailure(error);
      }
      installs.value.delete(wanted.id);
    },
    async cancelInstall(): Promise<void> {
      const running = installs.value.get(id.value);
      if (!running || running.canceling) return;
      running.canceling = true;
      // This only asks for the stop. The entry goes when the request in installApp ends; until
      // then the flag is reset, so cancelling can be tried again.
      await request('market_install_cancel', { operationId: running.operationId }).catch(() => null);
      running.canceling = false;
    },
    launch(): void {
      os.open(local.value.installed?.name ?? id.value);
    },
  };
}

/** The share that is done, in per cent; undefined until it is known. */
export function percentOf(progress: MarketProgress | null): number | undefined {
  const { loaded = 0, total = 0 } = progress ?? {};
  // 50 of 200 gives 25, and more than the total stays at 100. A total of 0 counts as unknown,
  // which also avoids dividing by it.
  return total ? Math.min(100, Math.floor((loaded / total) * 100)) : undefined;
}
