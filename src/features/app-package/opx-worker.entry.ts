import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { appDigests } from './consent.ts';
import type { InstalledOpx, OpxInstall, OpxJob } from './open-opx.ts';
import { checkOpxFiles, installOpxFiles, readOpx } from './opx.ts';

// Whatever fails ends the thread, and its message reaches the caller.
const { files, manifest, frontmatter } = readOpx(readFileSync(workerData));

function install({ appsDir, id, force }: OpxInstall): InstalledOpx {
  const dir = installOpxFiles(files, appsDir, id, { force });
  return { dir, digests: appDigests(dir) };
}

parentPort?.on('message', (job: OpxJob) => {
  parentPort?.postMessage('appsDir' in job ? install(job) : checkOpxFiles(files, job.id));
});
parentPort?.postMessage({ manifest, frontmatter });
