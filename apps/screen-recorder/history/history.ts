/*
 * Keeps the list of recordings in step with three sources: the stored history, the folders in the
 * workspace, and the saves that are running. `load` brings in the stored list, and `recover` then
 * drops entries whose folder is gone and adopts folders that the list lacks. New and broken-off
 * recordings both pass through `save`, which has the service make the film and replaces the entry
 * as the work advances. The `saving` set keeps these paths from touching a recording that is still
 * being made.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import type { FileListing } from '../../../src/common/file-api.ts';
import { asList, asRecord, asText, type JsonObject, parseJson } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { whenConnected } from '../../../web/app-kit/when-connected.ts';
import { ROOT } from '../recording/slices.ts';
import type { Text } from '../texts/texts.ts';
import { finalizeViaService } from './finalize.ts';

/** A recording whose record is older than this is no longer being made. */
const ABANDONED_MS = 30_000;

/**
 * This is also the stored form, so entries written earlier come back through `load` without a
 * check of their fields. Times are in milliseconds, durations in seconds.
 */
export interface Recording {
  id: string;
  title: string;
  createdAt: number;
  durationSec: number;
  size: number;
  videoPath: string | null;
  thumbPath: string | null;
  sheetPath: string | null;
  mimeType: string;
  /**
   * `finalizing` lasts only while `save` runs and is not taken back from storage. An `error` may
   * still be retried by `recover`; `done` and `recovered` are final.
   */
  status: 'finalizing' | 'done' | 'recovered' | 'error';
  /** What is being done, while it is saved. */
  phase: string;
  ffmpeg?: boolean;
  error?: string;
}

interface Finished {
  id: string;
  title: string;
  startedAt: number;
  mimeType: string;
  durationSec: number;
}

export type History = ReturnType<typeof createHistory>;

/** The recordings, newest first. The folders in the workspace tell what there is. */
export function createHistory({ os }: Shell, t: Text, toast: (text: string) => void) {
  // A shallow ref notices only a new array, so entries are replaced and not changed in place.
  // `recover` also relies on this to tell whether anything has changed.
  const entries = shallowRef<Recording[]>([]);
  const saving = ref(new Set<string>());
  /** Recoveries that have failed. They are tried again by the next window, and when the server is back. */
  const givenUp = new Set<string>();
  let isLoaded = false;
  // After the window's scope ends, no further folder is adopted and failures are no longer
  // announced.
  let isGone = false;
  onScopeDispose(() => (isGone = true));

  const find = (id: string) => entries.value.find((entry) => entry.id === id);

  // Puts the entry in front, also when it was in the list already.
  function upsertHistoryEntry(entry: Recording): void {
    entries.value = [entry, ...entries.value.filter(({ id }) => id !== entry.id)];
  }

  async function persistHistory(): Promise<void> {
    // After a failed read, a write would wipe what is stored.
    if (isLoaded) await os.storage.set('history', entries.value).catch(() => undefined);
  }

  /** A folder's entries, and the time by the clock that has dated them: the server's. */
  async function list(path: string): Promise<{ found: FileListing['entries']; now: number }> {
    const response = await fetch(os.fileUrl(path));
    // File times come from the server, so they are compared with its clock. With a local clock 60
    // s ahead, a segment written 5 s ago would seem 65 s old and its recording abandoned. Without
    // a readable header, the local clock has to do.
    const now = Date.parse(response.headers.get('date') ?? '') || Date.now();
    // A folder that doesn't exist counts as empty, as before the first recording. Other failures
    // throw, so they aren't mistaken for emptiness.
    if (response.status === 404) return { found: [], now };
    if (!response.ok) throw new Error(response.statusText);
    const { entries: found }: FileListing = await response.json();
    return { found, now };
  }

  // `prepare` does what must be complete before the service reads the folder. Failures of either
  // end up in the entry and a toast, not with the caller.
  async function save(
    { id, title, startedAt, mimeType, durationSec }: Finished,
    prepare: () => Promise<void>,
    status: 'done' | 'recovered' = 'done',
  ): Promise<void> {
    // No `await` lies between this check and the `add`, so two calls can't both start on one id.
    if (saving.value.has(id)) return;
    saving.value.add(id);
    const pending: Recording = {
      id,
      title,
      createdAt: startedAt,
      durationSec,
      size: 0,
      videoPath: null,
      thumbPath: null,
      sheetPath: null,
      mimeType,
      status: 'finalizing',
      phase: 'merge',
    };
    upsertHistoryEntry(pending);
    try {
      await prepare();
      const args = { dir: `${ROOT}/${id}`, durationSec, title, status };
      const onPhase = (phase: string) => upsertHistoryEntry({ ...pending, phase });
      // The uploads may get through before the desktop's own connection is back.
      const video = await whenConnected(os, () => finalizeViaService(os.service, args, onPhase));
      // The order of the spreads matters: the service's paths and size replace the empty ones, and
      // `status` and `phase` come last so that nothing in the message overrides them.
      upsertHistoryEntry({ ...pending, ...video, status, phase: '' });
      await persistHistory();
      toast(t(status === 'recovered' ? 'toastRecovered' : video.ffmpeg ? 'toastSaved' : 'toastSavedNoFfmpeg'));
    } catch (error) {
      const message = errorMessage(error);
      // Only failed recoveries are barred from another try. A first save that failed can still be
      // recovered from its folder.
      if (status === 'recovered') givenUp.add(id);
      upsertHistoryEntry({ ...pending, status: 'error', phase: '', error: message });
      if (!isGone) toast(t('toastFinalizeFail', { msg: message }));
    }
    saving.value.delete(id);
  }

  /** Takes in what a folder holds that the list lacks, and finishes what was broken off. */
  async function adopt(id: string): Promise<void> {
    const known = find(id);
    // Entries that ended in an error pass, since their segments may still make a film.
    if (saving.value.has(id) || (known && known.status !== 'error')) return;
    const meta = asRecord(parseJson(await os.readText(`${ROOT}/${id}/meta.json`).catch(() => '')));
    // Only an explicit `false` marks a finished recording, which needs no more work than reading
    // its record. Anything else goes on to the recovery checks.
    if (meta.isActive === false) {
      upsertHistoryEntry(fromMeta(id, meta));
      return;
    }
    if (givenUp.has(id)) return;
    const { found, now } = await list(`${ROOT}/${id}`);
    // The 0 keeps an empty folder from giving minus infinity.
    const latest = Math.max(0, ...found.map(({ mtime }) => mtime));
    // Without segments there is nothing to join. With the newest file 10 s old, 10,000 is below
    // 30,000 and the folder is left alone, as another window may still be recording into it.
    if (!found.some(({ name }) => name.startsWith('seg_')) || now - latest < ABANDONED_MS) return;
    const finished = {
      id,
      title: asText(meta.title) || id,
      startedAt: Number(meta.startedAt) || latest,
      mimeType: asText(meta.mimeType) || 'video/webm',
      durationSec: Number(meta.durationSec) || 0,
    };
    // Nothing to prepare: the segments are in the folder already.
    await save(finished, async () => {}, 'recovered');
  }

  /** Whether the folder is gone. */
  async function deletePath(path: string): Promise<boolean> {
    const response = await fetch(os.fileUrl(path), { method: 'DELETE' }).catch(() => null);
    // A folder that was already missing counts as deleted; a request that got no answer does not.
    return response !== null && (response.ok || response.status === 404);
  }

  // Goes on after a failure, so one stubborn folder doesn't keep the others. Its entry stays in
  // the list, and the result is then false.
  async function removeAll(unwanted: readonly Recording[]): Promise<boolean> {
    let areGone = true;
    for (const { id, videoPath, thumbPath, sheetPath } of unwanted) {
      // Previews are opened with the file's path as their `dedupe` key, so the same path finds the
      // window to close before its file goes.
      for (const dedupe of [videoPath, thumbPath, sheetPath]) {
        if (dedupe) os.closeWindow({ appId: 'preview', dedupe });
      }
      if (await deletePath(`${ROOT}/${id}`)) entries.value = entries.value.filter((entry) => entry.id !== id);
      else areGone = false;
    }
    await persistHistory();
    return areGone;
  }

  // The extension comes from the video's path, or from the MIME type when there is none. The title
  // “Demo” with a path ending in `.mp4` gives `Demo.mp4`.
  const fileName = ({ title, id, videoPath, mimeType }: Recording): string =>
    (title || id) + (/\.[a-z0-9]+$/i.exec(videoPath ?? '')?.[0] ?? (mimeType.includes('mp4') ? '.mp4' : '.webm'));

  return {
    entries,
    isFinalizing: computed(() => saving.value.size > 0),
    save,

    async load(): Promise<void> {
      try {
        const stored = await os.storage.get('history', []);
        // Entries that arrived while storage was being read are newer than their stored versions,
        // so they win and stay in front.
        const known = new Set(entries.value.map(({ id }) => id));
        const older = asList(stored)
          .map(asRecord)
          // What was being saved when the list was stored is found by its folder.
          .filter(({ id, status }) => id && status !== 'finalizing' && !known.has(asText(id)));
        entries.value = [...entries.value, ...(older as unknown as Recording[])];
        // Reached only after a successful read; until then `persistHistory` writes nothing.
        isLoaded = true;
      } catch {
        // The folders still tell what there is.
      }
    },

    async recover({ again = false } = {}): Promise<void> {
      if (again) givenUp.clear();
      const before = entries.value;
      const folders = await list(ROOT).catch(() => null);
      // A failed listing must not pass for an empty workspace, or the next step would drop the
      // whole list.
      if (!folders) return;
      const ids = folders.found.filter(({ dir }) => dir).map(({ name }) => name);
      // Deleted elsewhere, or in the workspace of before. With its folder, a recording comes back.
      const present = entries.value.filter(({ id }) => ids.includes(id) || saving.value.has(id));
      // Assigning only when something was dropped keeps the array the same, so an unchanged list
      // isn't written again below.
      if (present.length < entries.value.length) entries.value = present;
      // One at a time, in ascending order of id. Each adopted entry goes to the front, so the
      // highest id ends up first. A folder that fails doesn't stop the rest.
      for (const id of ids.toSorted()) if (!isGone) await adopt(id).catch(() => undefined);
      if (entries.value !== before) await persistHistory();
    },

    /** The id, or the next that neither the list nor a folder has. */
    async freeId(id: string): Promise<string> {
      const folders = (await list(ROOT).catch(() => null))?.found ?? [];
      // If `rec` and `rec-2` are taken, the result is `rec-3`. When the folders can't be listed,
      // only the list itself is consulted.
      const taken = new Set([...entries.value.map((entry) => entry.id), ...folders.map(({ name }) => name)]);
      let free = id;
      for (let count = 2; taken.has(free); count++) free = `${id}-${count}`;
      return free;
    },

    playRecording(entry: Recording): void {
      const { status, error, videoPath } = entry;
      if (status === 'error') toast(t('toastFinalizeFail', { msg: error || t('statusError') }));
      else if (status === 'finalizing' || !videoPath) toast(t('pendingPlay'));
      else os.open('preview', { path: videoPath, name: fileName(entry), dedupe: videoPath });
    },
    openSheet({ sheetPath, title, id }: Recording): void {
      if (sheetPath) os.open('preview', { path: sheetPath, name: `${title || id}-sheet.jpg`, dedupe: sheetPath });
    },
    downloadRecording(entry: Recording): void {
      // Each run of characters that file systems may refuse becomes one underscore: `a: b/c.webm`
      // is offered as `a_ b_c.webm`.
      if (entry.videoPath) os.download(entry.videoPath, fileName(entry).replace(/[\\/:*?"<>|]+/g, '_'));
    },
    async deleteRecording(entry: Recording): Promise<void> {
      if (!(await os.confirm(t('confirmDelete')))) return;
      toast(t((await removeAll([entry])) ? 'toastDeleted' : 'toastNotDeleted'));
    },
    async clearHistory(): Promise<void> {
      // Recordings that are being saved are left out, since the service still works in their
      // folders. The choice is made before the question, so a recording that is added while the
      // dialog is open is kept.
      const finished = entries.value.filter(({ id }) => !saving.value.has(id));
      if (finished.length === 0 || !(await os.confirm(t('confirmClear')))) return;
      toast(t((await removeAll(finished)) ? 'toastCleared' : 'toastNotDeleted'));
    },
  };
}

/**
 * Builds an entry from a folder's own record. Missing numbers become 0 and empty paths null, so
 * play, sheet and download can test for them. Each status other than `recovered` is taken as
 * `done`, because only finished records get here.
 */
function fromMeta(id: string, meta: JsonObject): Recording {
  const pathOf = (value: unknown) => asText(value) || null;
  return {
    id,
    title: asText(meta.title) || id,
    createdAt: Number(meta.startedAt) || 0,
    durationSec: Number(meta.durationSec) || 0,
    size: Number(meta.size) || 0,
    videoPath: pathOf(meta.videoPath),
    thumbPath: pathOf(meta.thumbPath),
    sheetPath: pathOf(meta.sheetPath),
    mimeType: asText(meta.mimeType),
    status: meta.status === 'recovered' ? 'recovered' : 'done',
    phase: '',
  };
}
