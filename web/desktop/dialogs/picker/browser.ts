// The file picker's walk through the server's directories.

import { shallowReactive } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';
import { asList, asNumber, asRecord, asText } from '../../../../src/common/json.ts';
import { t } from '../../../core/i18n/translate.ts';
import { pickIsWritableRoot, pickNormPath } from '../../../services/dialogs/pick-paths.ts';
import { fileUrl } from '../../../services/files/file-urls.ts';
import { fetchServer, jsonRecord, responseError } from '../../../widgets/failed-response.ts';

export interface PickEntry {
  name: string;
  dir: boolean;
  link: boolean;
  size: number;
  mtime: number;
}

/**
 * Names that differ only in case or accents compare as equal here. The sort is stable, so such
 * names keep the order in which the server sent them.
 */
const byName = new Intl.Collator(undefined, { sensitivity: 'base' });

async function listDirectory(path: string): Promise<{ cwd: string; entries: PickEntry[] }> {
  const response = await fetchServer(fileUrl(path));
  if (!response.ok) throw await responseError(response, response.statusText);
  const listing = await jsonRecord(response);
  const entries = asList(listing.entries)
    .map(asRecord)
    .map(({ name, dir, link, size, mtime }) => ({
      name: asText(name),
      dir: Boolean(dir),
      link: Boolean(link),
      size: asNumber(size),
      mtime: asNumber(mtime),
    }));
  // Directories come first: for a file a and a directory b the difference is 1 - 0 = 1, which puts
  // b ahead. Names decide only between entries of the same kind, where the difference is 0.
  entries.sort((a, b) => Number(b.dir) - Number(a.dir) || byName.compare(a.name, b.name));
  return { cwd: asText(listing.path) || path, entries };
}

export function createDirectoryBrowser({ writableOnly }: { writableOnly: boolean }) {
  const pick = shallowReactive({
    /** In the server's canonical form. */
    cwd: '.',
    entries: [] as PickEntry[],
    /** Names, in the order in which they were selected. */
    selected: [] as string[],
    loading: false,
    error: '',
    history: [] as string[],
    histIndex: -1,
  });
  // The number of the newest request. Each load keeps its own number and compares it after the
  // wait.
  let latestLoad = 0;

  /** Tells whether the directory is now shown. It is not after a failure, or when another was asked for since. */
  async function pickLoad(path: string): Promise<boolean> {
    const target = pickNormPath(path);
    if (writableOnly && !pickIsWritableRoot(target)) {
      pick.error = t('pickWorkspace');
      return false;
    }
    const load = ++latestLoad;
    Object.assign(pick, { loading: true, error: '' });
    // Both callbacks return a patch for `pick`. Success brings the new cwd and entries and clears
    // the selection. Failure empties the entries but leaves cwd, so paths are still built on the
    // directory that was shown before.
    const outcome = await listDirectory(target).then(
      (listing) => ({ ...listing, selected: [] }),
      (error: unknown) => ({ entries: [], error: errorMessage(error) }),
    );
    // Answers may arrive out of order. If load 1 ends after load 2 has begun, it changes nothing,
    // and `loading` stays true for load 2.
    if (load !== latestLoad) return false;
    Object.assign(pick, outcome, { loading: false });
    return !pick.error;
  }

  async function pickGo(path: string): Promise<void> {
    // The comparison uses the server's form of the path, which the load has just written to cwd,
    // so that reloading the same directory adds no entry.
    if (!(await pickLoad(path)) || pick.history[pick.histIndex] === pick.cwd) return;
    // Going somewhere new drops the entries ahead: from [a, b, c] at index 0, a walk to d gives
    // [a, d] at index 1.
    pick.history = [...pick.history.slice(0, pick.histIndex + 1), pick.cwd];
    pick.histIndex++;
  }

  const canStep = (step: 1 | -1) => pick.history[pick.histIndex + step] !== undefined;

  /** Goes back or forward in the history. */
  async function pickStep(step: 1 | -1): Promise<void> {
    const path = pick.history[pick.histIndex + step];
    if (path === undefined) return;
    // The load bypasses pickGo, so that stepping moves within the history and never rewrites it.
    pick.histIndex += step;
    await pickLoad(path);
  }

  return { pick, pickGo, canStep, pickStep };
}
