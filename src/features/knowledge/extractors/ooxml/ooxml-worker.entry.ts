import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { ooxmlPackageTextInfo, type PackageText } from './package-text.ts';

function read({ path, ext }: { path: string; ext: string }): PackageText {
  try {
    return ooxmlPackageTextInfo(readFileSync(path), ext);
  } catch {
    // The caller goes on to the outside converters, which may do better.
    return { text: '', skipped: false };
  }
}

parentPort?.postMessage(read(workerData));
