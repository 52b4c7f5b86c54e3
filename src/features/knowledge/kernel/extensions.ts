import { createBatch } from '../curation/batch.ts';
import { createEnrich } from '../curation/enrich.ts';
import { createIngest } from '../ingest/ingest.ts';
import type { ExtensionSetup } from '../ingest/operation.ts';

/** The operations that fill and tidy bases. Most kernels never need them, so they load apart. */
export function createExtensions(setup: ExtensionSetup) {
  return { ...createIngest(setup), ...createEnrich(setup), ...createBatch(setup) };
}
