import { spawn } from 'node:child_process';

const FFMPEG_PROBE_MS = 3000;
const KEPT_OUTPUT = 4000;

/** Runs ffmpeg in a folder. Rejects with the end of what it said when it fails. */
export function runFfmpeg(args: readonly string[], cwd: string, signal: AbortSignal): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const child = spawn('ffmpeg', args, { cwd, signal, windowsHide: true, stdio: ['ignore', 'ignore', 'pipe'] });
  let said = '';
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    said += text;
    if (said.length > 2 * KEPT_OUTPUT) said = said.slice(-KEPT_OUTPUT);
  });
  child.on('error', reject);
  child.on('close', (code) => (code === 0 ? resolve() : reject(new Error(said.trim() || `ffmpeg exited (${code})`))));
  return promise;
}

export function hasFfmpeg(cwd: string, signal: AbortSignal): Promise<boolean> {
  return runFfmpeg(['-version'], cwd, AbortSignal.any([signal, AbortSignal.timeout(FFMPEG_PROBE_MS)])).then(
    () => true,
    () => false,
  );
}
