import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { parseAssetWritten } from '../base-files.ts';
import { extOf } from '../extractors/file-types.ts';
import type { ExtractJob, ExtractOutcome, KbRuntime } from '../kernel-api.ts';
import { assetNamed, removeEmptyFolders, statOf } from '../kernel/asset-folder.ts';
import type { Runtimes } from '../kernel/runtimes.ts';
import type { KernelSetup } from '../kernel/setup.ts';
import type { Indexing } from './indexing.ts';
import type { IndexJob, IndexQueue } from './queue.ts';
import { type ExtractOptions, prepareExtract, takesTextFrom } from './stale-text.ts';

interface ExtractionParts {
  runtimes: Runtimes;
  queue: IndexQueue;
  indexing: Indexing;
  /** Turns the source into the entry's text. Gives nothing when the entry is gone. */
  finishExtract: (job: ExtractJob) => Promise<ExtractOutcome | null | undefined>;
}

export type Extraction = ReturnType<typeof createExtraction>;

/** Has an entry's text extracted from its file, at once or in the background, and indexed. */
export function createExtraction(
  { root, logger }: KernelSetup,
  { runtimes, queue, indexing, finishExtract }: ExtractionParts,
) {
  const enqueueExtract = (job: ExtractJob) => void queue.enqueue({ ...job, phase: 'extract' });

  function queueExtractEntry(rt: KbRuntime, id: string, options?: ExtractOptions): ExtractJob | null {
    const job = prepareExtract(rt, id, options);
    if (job) enqueueExtract(job);
    return job;
  }

  /** The new text brings the entry into the indexes. One whose source cannot be read is found by its title and tags. */
  async function runExtract({ kb, id, title, extract }: IndexJob): Promise<void> {
    if (!extract) return;
    try {
      await finishExtract({ kb, id, title, extract });
    } catch (error) {
      for (const rt of await runtimes.openAvailable([kb])) indexing.enqueueIds(rt, [id]);
      throw error;
    }
  }

  /** Gives nothing when there was nothing to extract. */
  async function extractEntryNow(rt: KbRuntime, id: string, options?: ExtractOptions) {
    const job = prepareExtract(rt, id, options);
    return job && finishExtract(job);
  }

  /** For one of many steps: its failure is logged, and the others go on. */
  async function attempt({ meta }: KbRuntime, id: string, step: () => unknown): Promise<void> {
    try {
      await step();
    } catch (error) {
      logger.warn(EVENTS.knowledge.indexError, { kb: meta.id, id, phase: 'extract', error: errorMessage(error) });
    }
  }

  /** Takes in a file that was written to an attachment's address. Gives the extraction that this queued, if any. */
  async function noteAssetWritten(path: string): Promise<ExtractJob | null> {
    const written = parseAssetWritten(root, path);
    const [rt] = written ? await runtimes.openAvailable([written.kb]) : [];
    if (!written || !rt || rt.meta.visibility === 'readonly') return null;
    const { id } = written;
    const entry = rt.store.getEntry(id);
    if (!entry) return null;

    const assets = rt.store.listAssets(id);
    // An open editor may still write under the name that the entry's own file had before a rename.
    const ownFiles =
      extOf(written.name) === entry.format ? assets.filter(({ name }) => extOf(name) === entry.format) : [];
    const asset = assetNamed(assets, written.name) ?? (ownFiles.length === 1 ? ownFiles[0] : undefined);
    const { name } = asset ?? written;
    // Opening the base may have taken the file in already.
    if (statOf(path)?.isFile()) {
      if (!asset) logger.warn(EVENTS.knowledge.ingestEnd, { ...written, phase: 'extract', reason: 'asset-not-listed' });
      rt.store.putAsset(id, name, { path });
      rmSync(path, { force: true });
      removeEmptyFolders(dirname(path));
    }
    return takesTextFrom(entry, name) ? queueExtractEntry(rt, id, { name }) : null;
  }

  return { enqueueExtract, queueExtractEntry, runExtract, extractEntryNow, attempt, noteAssetWritten };
}
