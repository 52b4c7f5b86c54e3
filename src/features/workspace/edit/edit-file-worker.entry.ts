import { parentPort, workerData } from 'node:worker_threads';
import { errorMessage } from '../../../common/errors.ts';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import { claimFile, prepareEdit, type EditJob } from './prepare.ts';

const { absPath, args, latch }: EditJob = workerData;
let report = prepareEdit(absPath, args);
try {
  // Losing the claim means that the host has given up on this edit and no longer listens.
  if (report.type === 'done' && claimFile(latch)) writeNoFollow(absPath, report.text);
} catch (error) {
  report = { type: 'error', message: errorMessage(error) };
}
parentPort?.postMessage(report);
