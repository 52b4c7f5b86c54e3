import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { type CollectedFile, dropDirPath, fileStem } from '../../tree/collect-files.ts';
import { createUploads } from './uploads.ts';

const INGEST_TIMEOUT_MS = 120_000;

export interface FillingContext {
  os: Pick<Os, 'upload'>;
  api: Pick<KnowledgeApi, 'inv'>;
}

/**
 * Files documents below another, each into the folders that it lay in. Gives the names of the files that could not be
 * taken in.
 */
export async function fillDocument(
  kb: string,
  parent: string,
  files: readonly CollectedFile[],
  { os, api }: FillingContext,
): Promise<string[]> {
  const upload = createUploads(os);
  const failed: string[] = [];
  for (const { rel, read } of files) {
    try {
      const path = await upload(await read());
      const call = { action: 'ingest', kb, parent, path, dirPath: dropDirPath(rel), title: fileStem(rel) } as const;
      const { results } = await api.inv(call, { reportError: false, timeoutMs: INGEST_TIMEOUT_MS });
      if (!results.some(({ id }) => id)) throw new Error(rel);
    } catch {
      failed.push(rel);
    }
  }
  return failed;
}
