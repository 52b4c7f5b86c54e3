import { computed, type InjectionKey, reactive, shallowRef, watch } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { genId } from '../../../src/common/ids.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { whenConnected } from '../../../web/app-kit/when-connected.ts';
import type { DraggedEntry } from '../../../web/chat/entry/drag-payloads.ts';
import { invokeDeltaText, type KnowledgeApi, LONG_CALL } from '../data/knowledge-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import {
  type Collected,
  type CollectedFile,
  collectPickedFiles,
  dropDirPath,
  fileStem,
  uniqueUploadDest,
  uploadFolder,
} from '../tree/collect-files.ts';
import { draggedEntryFolder } from '../tree/dropping.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { importFinishText, type ImportJob, newImportJob, noteAnswer, noteFailure } from './import-job.ts';
import { pickLocalFiles } from './pick-files.ts';
import { supplyMount } from './supply-mount.ts';

/** How long the base may take for one file. Its text is extracted afterwards. */
const FILE_MS = 60_000;

const byName = new Intl.Collator(undefined, { numeric: true });

export type ImportApi = ReturnType<typeof createImportApi>;
export const IMPORTING: InjectionKey<ImportApi> = Symbol('import controller');

interface Context {
  shell: Pick<Shell, 'os' | 'notifyFailure'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'parentId'>;
  api: Pick<KnowledgeApi, 'inv'>;
  status: Status;
  refreshTree(): Promise<unknown>;
}

/**
 * Brings files into a base: those of the user's computer one by one, and those of the workspace where they lie. The
 * window runs one import at a time.
 */
export function createImportApi({ shell, tr, state, api, status, refreshTree }: Context) {
  const { os, notifyFailure } = shell;
  const importJob = shallowRef<ImportJob | null>(null);
  const importBusy = computed(() => ['running', 'paused'].includes(importJob.value?.phase ?? ''));
  /** Also while the last file of a cancelled import is under way. */
  let isActive = false;
  let gate: PromiseWithResolvers<void> | null = null;

  const isReadonly = () => !state.kbId.value || state.kbMeta.value?.visibility === 'readonly';

  function openGate(): void {
    gate?.resolve();
    gate = null;
  }

  const isCancelled = (job: ImportJob) => job.phase === 'cancel';

  /** Between two files: false when no more are wanted. */
  async function mayGoOn(job: ImportJob): Promise<boolean> {
    if (job.phase === 'paused') {
      gate ??= Promise.withResolvers();
      await gate.promise;
    }
    return !isCancelled(job);
  }

  function tellEnd(job: ImportJob): void {
    const isShort = isCancelled(job) || job.failed + job.omitted > 0;
    const outcome = isCancelled(job) && job.done === 0 ? '' : importFinishText(tr, job);
    const body = isCancelled(job) ? [tr('importCancelled'), outcome].filter(Boolean).join(' · ') : outcome;
    os.notify(tr('import'), body, { type: isShort ? 'warn' : 'success' });
  }

  /** Keeps the window to one import, and cleans up after it. */
  async function runJob(first: ImportJob, work: (job: ImportJob) => Promise<unknown>): Promise<void> {
    if (isReadonly() || isActive) return;
    isActive = true;
    const job = reactive(first);
    importJob.value = job;
    status.set('import', tr('importing'));
    try {
      await work(job);
      await refreshTree();
      if (!job.silent) tellEnd(job);
    } catch (error) {
      notifyFailure(error);
    } finally {
      isActive = false;
      if (importJob.value === job) importJob.value = null;
      status.set('import', '');
      openGate();
    }
  }

  /** A file that was cut off by a lost connection goes once more when there is one again. */
  async function upload(read: CollectedFile['read'], dest: string): Promise<string> {
    // Its copy in the workspace is the base's to read, and nobody else waits for it.
    const send = async () => (await os.upload(await read(), dest, { silent: true })).path;
    return send().catch(async () => {
      await whenConnected(os, () => api.inv({ action: 'list', target: 'kb' }, { reportError: false }));
      return send();
    });
  }

  async function importFile(
    job: ImportJob,
    { rel, read }: CollectedFile,
    { kb, parent, place }: { kb: string; parent: string; place(rel: string): string },
  ): Promise<void> {
    job.name = fileNameOf(rel);
    try {
      const path = await upload(read, place(rel));
      const title = fileStem(rel);
      const call = { action: 'ingest', kb, parent, dirPath: dropDirPath(rel), path, ...(title && { title }) } as const;
      const ingest = () => api.inv(call, { timeoutMs: FILE_MS, reportError: false });
      noteAnswer(job, await whenConnected(os, ingest));
    } catch (error) {
      job.failed++;
      noteFailure(job, job.name, errorMessage(error));
    }
    job.done++;
  }

  /**
   * Imports files of the user's computer below an entry, each into the folders that it lay in. Everything goes into the
   * base that is open now.
   */
  function ingestLocalFiles(collect: () => Collected | Promise<Collected>, parent = ''): Promise<void> {
    const kb = state.kbId.value;
    return runJob(newImportJob(0), async (job) => {
      const { files, omitted } = await collect();
      Object.assign(job, { total: files.length, omitted });
      // Nothing was chosen, or nothing but hidden files.
      if (files.length === 0) job.silent = true;
      // In a folder of its own, where it meets no older file of the workspace.
      const folder = `uploads/${genId('import')}`;
      const taken = new Set<string>();
      const place = (rel: string) => uniqueUploadDest(rel, taken, uploadFolder(folder, rel));
      // The tree keeps the order in which they come.
      for (const file of files.toSorted((a, b) => byName.compare(a.rel, b.rel))) {
        if (!(await mayGoOn(job))) return;
        await importFile(job, file, { kb, parent, place });
      }
    });
  }

  /** The folder of this name below an entry, which is made when there is none. */
  async function folderBelow(kb: string, parent: string, title: string): Promise<{ id: string; isNew: boolean }> {
    const call = { action: 'list', target: 'entry', kb, depth: 1, ...(parent && { parent }) } as const;
    const { tree } = await api.inv(call);
    const known = tree?.children.find((child) => child.modality === 'folder' && child.title === title);
    if (known) return { id: known.id, isNew: false };
    const made = { action: 'create', target: 'entry', kb, title, modality: 'folder', parent } as const;
    return { id: (await api.inv(made)).entry.id, isNew: true };
  }

  /** Takes away a folder that was made for an import of which nothing came. */
  async function dropEmptyFolder(kb: string, id: string): Promise<void> {
    const { tree } = await api.inv(
      { action: 'list', target: 'entry', kb, depth: 1, parent: id },
      { reportError: false },
    );
    if (tree?.children.length !== 0) return;
    await api.inv({ action: 'remove', target: 'entry', kb, id }, { reportError: false });
  }

  async function ingestWorkspaceItem(job: ImportJob, item: DraggedEntry, kb: string, parent: string): Promise<void> {
    const path = item.path.trim();
    job.name = fileNameOf(path);
    let made = '';
    try {
      await supplyMount(item, os.mounts);
      const folder = draggedEntryFolder(item);
      const below = folder ? await folderBelow(kb, parent, folder) : null;
      const target = below?.id ?? parent;
      if (below?.isNew) made = target;
      const title = folder ? '' : fileStem(path);
      const call = { action: 'ingest', kb, parent: target, path, ...(title && { title }) } as const;
      // A folder's files are told of one by one, which keeps the call alive.
      const onDelta = (event: unknown) => (job.name = invokeDeltaText(event).trim() || job.name);
      noteAnswer(job, await api.inv(call, { ...LONG_CALL, onDelta, reportError: false }));
    } catch (error) {
      job.failed++;
      noteFailure(job, job.name, errorMessage(error));
      // The failure itself has been noted.
      if (made) await dropEmptyFolder(kb, made).catch(() => {});
    }
    job.done++;
  }

  async function pickAndImport(parent: string | undefined, options?: { folder: boolean }): Promise<void> {
    if (isReadonly()) return;
    const dest = parent ?? state.parentId.value;
    const files = await pickLocalFiles(options);
    if (files.length > 0) await ingestLocalFiles(() => collectPickedFiles(files), dest);
  }

  /** A file that is under way is finished all the same. */
  function requestImportCancel({ silent = false } = {}): void {
    const job = importJob.value;
    if (!job) return;
    job.phase = 'cancel';
    job.silent ||= silent;
    openGate();
    if (!silent) return;
    importJob.value = null;
    status.set('import', '');
  }
  const endQuietly = () => requestImportCancel({ silent: true });
  watch(state.kbId, endQuietly, { flush: 'sync' });

  return {
    importJob,
    importBusy,
    ingestLocalFiles,

    /** Must be called while the click that asked for it is being handled. Without a place it is the folder on show. */
    openImport: (parent?: string) => pickAndImport(parent),
    openImportFolder: (parent?: string) => pickAndImport(parent, { folder: true }),

    /** Imports files and folders of the workspace, which stay where they are. */
    ingestWorkspaceItems(items: readonly DraggedEntry[], parent = ''): Promise<void> {
      const kb = state.kbId.value;
      return runJob(newImportJob(items.length), async (job) => {
        for (const item of items) {
          if (!(await mayGoOn(job))) return;
          await ingestWorkspaceItem(job, item, kb, parent);
        }
      });
    },

    pauseImport(): void {
      if (importJob.value?.phase !== 'running') return;
      importJob.value.phase = 'paused';
      status.set('import', '');
    },

    resumeImport(): void {
      if (importJob.value?.phase !== 'paused') return;
      importJob.value.phase = 'running';
      status.set('import', tr('importing'));
      openGate();
    },

    cancelImport: () => requestImportCancel(),
    endQuietly,
    /** Those that a running import has still to bring in. */
    filesLeft: (): number => Math.max(1, (importJob.value?.total ?? 0) - (importJob.value?.done ?? 0)),
  };
}
