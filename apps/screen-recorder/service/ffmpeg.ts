import { spawn } from 'node:child_process';

const FFMPEG_PROBE_MS = 3000;
const KEPT_OUTPUT = 4000;

/** Runs ffmpeg in a folder. Settles with the end of what it said, as an error when it fails. */
export function runFfmpeg(args: readonly string[], cwd: string, signal: AbortSignal): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const child = spawn('ffmpeg', args, { cwd, signal, windowsHide: true, stdio: ['ignore', 'ignore', 'pipe'] });
  let said = '';
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    said += text;
    if (said.length > 2 * KEPT_OUTPUT) said = said.slice(-KEPT_OUTPUT);
  });
  child.on('error', reject);
  child.on('close', (code) =>
    code === 0 ? resolve(said) : reject(new Error(said.trim() || `ffmpeg exited (${code})`)),
  );
  return promise;
}

/** How many seconds of film a run has written, by its last report; 0 when it gave none. */
export function writtenSeconds(said: string): number {
  const [hours = 0, minutes = 0, seconds = 0] =
    said
      .match(/time=([\d:.]+)(?!.*time=)/s)?.[1]
      ?.split(':')
      .map(Number) ?? [];
  return hours * 3600 + minutes * 60 + seconds;
}

export function hasFfmpeg(cwd: string, signal: AbortSignal): Promise<boolean> {
  return runFfmpeg(['-version'], cwd, AbortSignal.any([signal, AbortSignal.timeout(FFMPEG_PROBE_MS)])).then(
    () => true,
    () => false,
  );
}
