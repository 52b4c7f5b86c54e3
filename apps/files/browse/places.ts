// The places in the sidebar, and those that the user keeps or was at.

import { onScopeDispose, ref } from 'vue';
import { normPath, pathAfterMove } from '../../../src/common/browser-path.ts';
import { COMPUTER_ROOT, DATA_ROOT } from '../../../src/common/file-api.ts';
import { asList, asNumber, asRecord, asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { IconName } from '../../../web/widgets/icons/icons.ts';
import { readAppData } from '../../../web/services/storage.ts';
import type { TextKey } from '../texts/texts.ts';

export const TRASH_ROOT = `${DATA_ROOT}/Trash`;
/** Folders of the workspace that come into being when they are first asked for, as the trash does. */
export const QUICK_OSTREL_DIRS = ['uploads', 'generated', 'downloads', 'mounts'];

interface FixedPlace {
  path: string;
  label: TextKey;
  icon: IconName;
}

export const LOCATIONS: FixedPlace[] = [
  { path: '.', label: 'root', icon: 'home' },
  { path: DATA_ROOT, label: 'dataDir', icon: 'database' },
  { path: COMPUTER_ROOT, label: 'computer', icon: 'monitor' },
];
export const QUICK_PLACES: FixedPlace[] = [
  { path: 'uploads', label: 'qUploads', icon: 'upload' },
  { path: 'generated', label: 'qGenerated', icon: 'sparkles' },
  { path: 'downloads', label: 'qFetchd', icon: 'download' },
  { path: 'mounts', label: 'qMounts', icon: 'folderLink' },
];

const PLACES_KEY = 'places';
const MAX_FAVORITES = 100;
const MAX_RECENT = 15;

export interface Places {
  /** Newest first. */
  favorites: string[];
  recent: { path: string; at: number }[];
}

export function normalizePlaces(raw: unknown): Places {
  const { favorites, recent } = asRecord(raw);
  const kept = asList(favorites).map(asText).filter(Boolean).map(normPath);
  const visits = asList(recent)
    .map(asRecord)
    .filter(({ path }) => typeof path === 'string' && path)
    .map(({ path, at }) => ({ path: normPath(asText(path)), at: asNumber(at) }));
  return { favorites: [...new Set(kept)].slice(0, MAX_FAVORITES), recent: visits.slice(0, MAX_RECENT) };
}

export function createPlaces({ os, notifyFailure }: Pick<Shell, 'os' | 'notifyFailure'>) {
  const places = ref<Places>({ favorites: [], recent: [] });
  let writing: Promise<unknown> = Promise.resolve();

  async function read(): Promise<void> {
    places.value = normalizePlaces(await readAppData('files', PLACES_KEY));
  }

  /** Edits what is stored now: another screen may have changed it, and a failed read must not pass for an empty list. */
  function change(edit: (places: Places) => Places): Promise<void> {
    places.value = edit(places.value);
    const changed = writing.then(async () => {
      const edited = edit(normalizePlaces(await readAppData('files', PLACES_KEY)));
      await os.storage.set(PLACES_KEY, edited);
      places.value = edited;
    });
    // The next change does not depend on how this one ends, of which the caller hears.
    writing = changed.catch(() => {});
    return changed;
  }

  onScopeDispose(
    os.bus.on('files:moved', (move) => {
      const follow = (path: string) => pathAfterMove(path, move);
      const { favorites, recent } = places.value;
      if (![...favorites, ...recent.map(({ path }) => path)].some((path) => follow(path) !== path)) return;
      const edit = (kept: Places) => ({
        favorites: [...new Set(kept.favorites.map(follow))],
        recent: kept.recent.map(({ path, at }) => ({ path: follow(path), at })),
      });
      // The entry itself has moved all the same, and a place that is gone says so when it is chosen.
      change(edit).catch(() => {});
    }),
  );

  const isFavorite = (path: string) => places.value.favorites.includes(path);

  return {
    places,
    read,
    isFavorite,

    async toggleFavoritePath(path: string): Promise<void> {
      if (!path || path === COMPUTER_ROOT) return;
      const add = !isFavorite(path);
      await change(({ favorites, recent }) => {
        const others = favorites.filter((favorite) => favorite !== path);
        return { favorites: add ? [path, ...others].slice(0, MAX_FAVORITES) : others, recent };
      }).catch(notifyFailure);
    },

    remember(path: string): void {
      const visit = { path, at: Date.now() };
      const edit = ({ favorites, recent }: Places) => ({
        favorites,
        recent: [visit, ...recent.filter((other) => other.path !== path)].slice(0, MAX_RECENT),
      });
      // Where the user was is not worth an error.
      if (places.value.recent[0]?.path !== path) change(edit).catch(() => {});
    },

    clearRecent: () => change(({ favorites }) => ({ favorites, recent: [] })).catch(notifyFailure),
  };
}
