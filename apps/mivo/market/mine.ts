/*
 * Lists the user's submittable apps and joins each with its market status, held in a map by app
 * name. loadMine replaces that map as a whole, and markMinePending changes one entry ahead of the
 * next load. The items follow both the shell's app list and the map, and mineView sorts them for
 * display.
 */
import { computed, ref, shallowRef } from 'vue';
import type { AppListEntry } from '../../../src/common/app-list.ts';
import { asList, asRecord } from '../../../src/common/json.ts';
import { computeStatus } from '../../../src/common/market-status.ts';
import type { MarketStatus } from '../../../src/common/market.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Publisher } from './publisher.ts';
import { answered } from './reply.ts';

/**
 * Sort order in mineView, lowest first. A new state needs a rank here to pass the type check.
 */
const STATUS_RANK: Record<MarketStatus['state'], number> = {
  listed: 0,
  upgradable: 1,
  pending: 2,
  rejected: 3,
  not_submitted: 4,
};

export interface MineItem {
  app: AppListEntry;
  /** Null until the market has told. */
  status: MarketStatus | null;
}

export type Mine = ReturnType<typeof createMine>;

/** The user's own apps, and where each stands in the market's review. */
export function createMine({ os, request }: Shell, { cfg, keySelected, canPublish, publishExtra }: Publisher) {
  const statuses = shallowRef<ReadonlyMap<string, MarketStatus>>(new Map());
  const loading = ref(false);
  let latest = 0;

  const items = computed(() =>
    os.state.apps
      .filter(({ submittable }) => submittable)
      .map((app): MineItem => ({ app, status: statuses.value.get(app.name) ?? null })),
  );

  const statusOf = async (id: string) =>
    answered(await request('market_status', { id, ...publishExtra() }, { timeoutMs: 20_000 }));

  /** One list has what is in review or rejected too. Asked for singly, such apps would seem not submitted. */
  async function fetchStatuses(): Promise<ReadonlyMap<string, MarketStatus>> {
    const apps = items.value.map(({ app }) => app);
    try {
      const reply = answered(await request('market_mine', publishExtra(), { timeoutMs: 20_000 }));
      const records = asList(reply.items ?? reply.apps).map(asRecord);
      return new Map(
        apps.map(({ name, version }) => [name, computeStatus(version, records.find(({ id }) => id === name) ?? null)]),
      );
    } catch {
      // When the list can't be had, each app is asked for singly. Starting from the known statuses
      // means that an app whose request fails keeps its earlier one.
      const known = new Map(statuses.value);
      await Promise.allSettled(apps.map(async ({ name }) => known.set(name, await statusOf(name))));
      return known;
    }
  }

  return {
    items,
    loading,
    statusOf: (id: string) => statusOf(id).catch(() => null),

    async loadMine({ forceStatus = false } = {}): Promise<void> {
      // A forced load needs only a selected key, an ordinary one needs canPublish.
      if (!cfg.configured || !(forceStatus ? keySelected.value : canPublish.value)) return;
      const current = ++latest;
      loading.value = true;
      const fetched = await fetchStatuses();
      // A newer load has started; it will set the statuses and end the loading.
      if (current !== latest) return;
      statuses.value = fetched;
      loading.value = false;
    },

    // Shows a submission as pending without asking the market. The published version is carried
    // over, and the map is copied because a shallowRef reacts only to a new value.
    markMinePending(app: string, version: string): void {
      const latestVersion = statuses.value.get(app)?.latestVersion ?? '';
      const pending = { latestVersion, localVersion: version, pendingVersion: version, mine: true, rejectReason: '' };
      statuses.value = new Map(statuses.value).set(app, { state: 'pending', ...pending });
    },

    mineView: computed(() => {
      // Apps without a status yet get 5, behind not_submitted with 4. Equal ranks go by title, or
      // by name where there is none.
      const rank = ({ status }: MineItem) => (status ? STATUS_RANK[status.state] : 5);
      const label = ({ app }: MineItem) => app.title || app.name;
      return items.value.toSorted((a, b) => rank(a) - rank(b) || label(a).localeCompare(label(b)));
    }),
  };
}

/** Whether the market has the app already, so that the next submission is an upgrade. */
export const isUpgrade = (status: MarketStatus | null): boolean =>
  status !== null && (status.latestVersion !== '' || ['listed', 'upgradable', 'pending'].includes(status.state));
