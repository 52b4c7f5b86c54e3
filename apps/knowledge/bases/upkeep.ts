/*
 * Runs the long jobs on a base: syncing it with its source, rebuilding its indexes and recognizing
 * text in one document. A sync streams its progress into `sync`, while rebuilding and recognition
 * both go through `reindex`, which holds the shared `reindexBusy` flag and the status line for as
 * long as the work lasts. Changes of `indexQueue` meanwhile update that status line, and its
 * failed jobs are added to the final account of a rebuild.
 */
import { type InjectionKey, shallowRef, watch } from 'vue';
import { asRecord, asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { invokeDeltaText, type KnowledgeApi, LONG_CALL } from '../data/knowledge-api.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import { refreshDocument } from '../documents/saving.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { labelKbRetriever } from './capabilities.ts';
import { ocrOutcome } from './ocr-outcome.ts';
import { formatSyncErrors, summarizeSyncReport } from './sync-report.ts';

export type Upkeep = ReturnType<typeof createUpkeep>;
export const UPKEEP: InjectionKey<Upkeep> = Symbol('upkeep of the bases');

const SHOWN_FAILURES = 5;

/** The last sync, of which there is one at a time. */
export interface SyncOutput {
  /**
   * The base that the sync was started for, which need not be the one selected now.
   */
  kb: string;
  running: boolean;
  /** What was done, line by line, and then what went wrong. */
  log: string;
  /** Empty until it has ended. */
  summary: string;
  open: boolean;
}

interface Context {
  shell: Pick<Shell, 'os' | 'notifySuccess'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'reindexBusy' | 'indexQueue'>;
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  run: Running['run'];
  status: Status;
  refreshAll(): Promise<unknown>;
}

/** Keeps a base in step with its folder, and its indexes in step with its documents. */
export function createUpkeep({ shell, tr, state, api, run, status, refreshAll }: Context) {
  const { os } = shell;
  const { kbId, kbMeta, reindexBusy, indexQueue } = state;
  const sync = shallowRef<SyncOutput | null>(null);

  async function syncNow(): Promise<void> {
    const kb = kbId.value;
    // A finished output does not block the next sync, which replaces it.
    if (!kb || sync.value?.running) return;
    let output: SyncOutput = { kb, running: true, log: '', summary: '', open: false };
    // Replaces the whole object each time, because a shallowRef does not notice changes inside its
    // value. `output` keeps the latest copy for the next change to build on.
    const show = (change: Partial<SyncOutput>) => (sync.value = output = { ...output, ...change });
    show({});
    status.set('sync', tr('syncing'));
    await run(async () => {
      const onDelta = (event: unknown) => show({ log: output.log + invokeDeltaText(event) });
      const { report } = await api.inv({ action: 'sync', kb }, { ...LONG_CALL, onDelta });
      const totals = summarizeSyncReport(report);
      const errors = formatSyncErrors(report);
      // Empty parts are dropped before joining: a log of "a\n" with one error "b" becomes "a\nb",
      // and without a log the errors stand alone. Any error also opens the log.
      const log = [output.log.trimEnd(), ...errors].filter(Boolean).join('\n');
      show({ log, summary: tr('syncSummary', totals), open: output.open || errors.length > 0 });
      await refreshAll();
    });
    // When the call itself fails, `summary` is still empty here, as only a report fills it.
    show({ running: false });
    status.set('sync', '');
  }

  /** Whoever shows what indexes have found looks again when `reindexBusy` ends. */
  async function reindex<Answer>(title: string, work: () => Promise<Answer>): Promise<Answer | undefined> {
    reindexBusy.value = true;
    status.set('reindex', title);
    try {
      return await run(work);
    } finally {
      // In `finally`, so that the flag and the status line are released even if the work throws.
      // Otherwise no later rebuild or recognition could start.
      reindexBusy.value = false;
      status.set('reindex', '');
    }
  }
  // Replaces the title that `reindex` has set with real progress, such as 3 of 12. Queue changes
  // are ignored while nothing runs from here.
  watch(indexQueue, (queue) => {
    const job = reindexBusy.value && queue?.items.find(({ phase }) => phase === 'reindex');
    if (job) status.set('reindex', tr('reindexing', { done: job.done ?? 0, total: job.total ?? 0 }));
  });

  /** What went wrong with an index, or with the text of single documents since the work began. */
  function failuresOf(result: object, since: string): string[] {
    // An index without an error yields an empty text and is filtered out below. For example, `{
    // bm25: {}, vector: { error: 'timeout' } }` gives one line, the label of the vector index
    // followed by ": timeout".
    const indexes = Object.entries(result).map(([type, outcome]) => {
      const label = labelKbRetriever(type);
      return [label ? tr(label) : type, asText(asRecord(outcome).error)] as const;
    });
    // Compares strings, which follows time only as long as `queuedAt` has the same ISO form as
    // `since`. Without a queue there are simply no documents to name.
    const jobs = indexQueue.value?.items.filter(
      ({ state: phase, queuedAt }) => phase === 'failed' && queuedAt >= since,
    );
    const documents = (jobs ?? []).map(({ title, error }) => [title, error] as const);
    return [...indexes, ...documents].filter(([, error]) => error).map(([name, error]) => `${name}: ${error}`);
  }

  return {
    sync,
    syncNow,
    reindexBusy,

    toggleSyncLog(): void {
      if (sync.value) sync.value = { ...sync.value, open: !sync.value.open };
    },

    /** Builds the base's indexes anew. */
    async reindexNow({ extractSheets = false } = {}): Promise<void> {
      const { value: kb } = kbId;
      const { title = '', entries = 0 } = kbMeta.value ?? {};
      if (!kb || reindexBusy.value || !(await os.confirm(tr('reindexConfirm', { title: title || kb, n: entries }))))
        return;
      // The option is left out of the call altogether unless it is on.
      const call = { action: 'reindex', kb, ...(extractSheets && { extractSheets }) } as const;
      // Taken before the call, so that documents queued by this rebuild count and failures from
      // earlier work do not.
      const since = new Date().toISOString();
      const done = await reindex(tr('reindexing', { done: 0, total: entries }), () => api.inv(call, LONG_CALL));
      if (!done) return;
      // An index can fail although the call succeeds, so the answer is searched for errors before
      // success is announced. The warning lists the first five at most.
      const failures = failuresOf(done.result ?? {}, since);
      if (failures.length === 0) shell.notifySuccess(tr('reindexed'));
      else os.notify(tr('reindexedPartly'), failures.slice(0, SHOWN_FAILURES).join('\n'), { type: 'warn' });
    },

    /** Looks for text in the scanned pages of a document. */
    async recognize(document: OpenedDocument): Promise<void> {
      // Shares the flag with `reindexNow`, so recognition does not start during a rebuild.
      if (reindexBusy.value) return;
      const { kb, id } = document;
      // Notice and refresh belong to the work: the flag stays set until the document has been
      // refreshed, and a failed call shows no outcome.
      await reindex(tr('ocrRunning'), async () => {
        const { result } = await api.inv({ action: 'reindex', kb, id, ocr: true }, LONG_CALL);
        const { title, body = '', type } = ocrOutcome(tr, result?.ocr);
        os.notify(title, body, { type });
        await refreshDocument(document, api);
      });
    },

    // Bypasses `reindex` on purpose of the flag: it must work while that is set, and leaves
    // clearing it to the job that set it.
    stopRelated: () => run(() => api.inv({ action: 'reindex', kb: kbId.value, stop: true })),
  };
}
