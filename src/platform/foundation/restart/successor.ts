import { type ChildProcess, spawn } from 'node:child_process';
import { Socket } from 'node:net';
import { entryFile } from '../install-tree.ts';
import {
  clearSuccessorManifest,
  runFile,
  type RunPaths,
  type SuccessorManifest,
  writeSuccessorManifest,
} from './run-files.ts';

export interface SuccessorOptions {
  paths: RunPaths;
  execPath?: string;
  /** `LAUNCHER_FILE`, "web" and the web arguments: the watcher starts nothing else. */
  argv: string[];
  cwd?: string;
  reason?: string;
  /** For the successor's `takeHandedSecret`. */
  secret?: string;
}

/**
 * Arranges for a successor to start once this process has exited. Throws when it could not, and then the caller
 * must stay up. Only the web host itself may call this, since the watcher learns of its exit from the end of a pipe.
 */
export function scheduleSuccessor({
  paths,
  execPath = process.execPath,
  argv,
  cwd = process.cwd(),
  reason = '',
  secret,
}: SuccessorOptions): { watcher: ChildProcess; manifest: SuccessorManifest } {
  if (argv.length === 0) throw new Error('successor argv required');
  const file = runFile(paths, 'successor');
  const manifest = { execPath, argv, cwd, reason, parentPid: process.pid, ts: Date.now() };
  if (!writeSuccessorManifest(paths, manifest)) throw new Error(`cannot write ${file}`);

  const watcher = spawn(execPath, [entryFile('restart-watcher'), file], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
  });
  // A failed start shows at once in the missing pid; the event would come too late to keep the host up.
  watcher.on('error', () => {});
  if (watcher.pid === undefined) {
    clearSuccessorManifest(paths);
    throw new Error(`cannot start the restart watcher with ${execPath}`);
  }
  // A watcher that has died cannot be helped from here.
  if (secret) watcher.stdin.on('error', () => {}).write(secret);
  watcher.unref();
  if (watcher.stdin instanceof Socket) watcher.stdin.unref();
  return { watcher, manifest };
}
