import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { CheckProblem } from '../../common/app-check.ts';
import { entryFile } from '../../platform/foundation/install-tree.ts';
import type { appDigests } from './consent.ts';
import type { OpxPackage } from './opx.ts';

export interface OpxInstall {
  appsDir: string;
  id: string;
  /** Replaces an app that is there already, whole. */
  force: boolean;
}

export type OpxJob = { id: string } | OpxInstall;

export interface InstalledOpx {
  dir: string;
  /** For the user's consent, which covers the app as it is. */
  digests: ReturnType<typeof appDigests>;
}

export interface OpenOpx extends Pick<OpxPackage, 'manifest' | 'frontmatter'> {
  check(id: string): Promise<CheckProblem[]>;
  install(job: OpxInstall): Promise<InstalledOpx>;
}

/** Opens a package in a thread of its own, as a small file may take many seconds to unpack, check and write. */
export async function withOpx<T>(path: string, use: (opx: OpenOpx) => Promise<T>): Promise<T> {
  const worker = new Worker(entryFile('opx-worker'), { workerData: path });
  const answer = async () => (await once(worker, 'message'))[0];
  const ask = (job: OpxJob) => {
    worker.postMessage(job);
    return answer();
  };
  try {
    const { manifest, frontmatter }: OpxPackage = await answer();
    return await use({
      manifest,
      frontmatter,
      check: (id) => ask({ id }),
      install: ask,
    });
  } finally {
    await worker.terminate();
  }
}
