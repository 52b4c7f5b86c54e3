import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import { isAbortError } from '../../../common/errors.ts';

/** The default length of one slice, in seconds: about 5.8 MB of WAV, well below the gateway's upload limit of 25 MB. */
export const TRANSCRIBE_SPAN = 180;

interface Abortable {
  signal?: AbortSignal;
}

const durations = new Map<string, number>();
let availability: Promise<boolean> | undefined;

async function run(program: 'ffmpeg' | 'ffprobe', args: string[], signal?: AbortSignal) {
  const child = spawn(program, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    signal,
    killSignal: 'SIGKILL',
    windowsHide: true,
  });
  const stdout: Buffer[] = [];
  const stderr: Buffer[] = [];
  child.stdout.on('data', (chunk: Buffer) => stdout.push(chunk));
  child.stderr.on('data', (chunk: Buffer) => stderr.push(chunk));
  await once(child, 'close');
  return { code: child.exitCode, stdout: Buffer.concat(stdout), stderr: Buffer.concat(stderr).toString() };
}

/** Asked of the system once; the answer holds for the life of the process. */
export function ffmpegAvailable(): Promise<boolean> {
  availability ??= run('ffmpeg', ['-version']).then(
    ({ code }) => code === 0,
    () => false,
  );
  return availability;
}

/** The length of a recording in seconds; 0 when it cannot be found out. */
export async function probeAudioSeconds(file: string, { signal }: Abortable = {}): Promise<number> {
  const { size, mtimeMs } = await stat(file);
  const version = `${file}:${size}:${mtimeMs}`;
  const seconds =
    durations.get(version) ?? ((await declaredSeconds(file, signal)) || (await decodedSeconds(file, signal)));
  if (seconds > 0) durations.set(version, seconds);
  return seconds;
}

async function declaredSeconds(file: string, signal?: AbortSignal): Promise<number> {
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file];
  try {
    const seconds = Number((await run('ffprobe', args, signal)).stdout.toString());
    return Number.isFinite(seconds) && seconds > 0 ? seconds : 0;
  } catch (error) {
    if (isAbortError(error)) throw error;
    // Decoding finds the length without ffprobe too.
    return 0;
  }
}

/** For containers without a duration, such as a browser's WebM. Decoding runs far faster than real time. */
async function decodedSeconds(file: string, signal?: AbortSignal): Promise<number> {
  const args = ['-nostdin', '-v', 'quiet', '-stats', '-i', file, '-map', '0:a:0', '-f', 'null', '-'];
  return parseStatsTime((await run('ffmpeg', args, signal)).stderr);
}

/** The last time stamp of ffmpeg's progress output, in seconds. */
export function parseStatsTime(text: string): number {
  const [, hours = 0, minutes = 0, seconds = 0] =
    [...text.matchAll(/time=(\d+):(\d\d):(\d\d(?:\.\d+)?)/g)].at(-1) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** ffmpeg does not read exponents. */
const decimal = (seconds: number) => seconds.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 6 });

/** `span` seconds from `start` as 16 kHz mono WAV, made in memory. Past the end there is only a header. */
export async function sliceAudioWav(
  file: string,
  start: number,
  span: number,
  { signal }: Abortable = {},
): Promise<Buffer> {
  const range = [...(start > 0 ? ['-ss', decimal(start)] : []), '-t', decimal(span)];
  const output = ['-vn', '-ac', '1', '-ar', '16000', '-f', 'wav', 'pipe:1'];
  const args = ['-nostdin', '-v', 'error', ...range, '-i', file, ...output];
  const { code, stdout, stderr } = await run('ffmpeg', args, signal);
  if (code !== 0 && stdout.length === 0) throw new Error(stderr.trim().split('\n').at(-1) || `ffmpeg exited ${code}`);
  return fixWavSizes(stdout);
}

/** Fills in, in place, the size fields that a WAV written to a pipe has to leave open. */
export function fixWavSizes(wav: Buffer): Buffer {
  if (wav.length < 44 || wav.toString('latin1', 0, 4) !== 'RIFF') return wav;
  wav.writeUInt32LE(wav.length - 8, 4);
  const data = dataChunkOffset(wav);
  if (data >= 0 && data + 8 <= wav.length) wav.writeUInt32LE(wav.length - data - 8, data + 4);
  return wav;
}

/** Goes from chunk to chunk, since a title copied from the recording may itself contain the word "data". */
function dataChunkOffset(wav: Buffer): number {
  for (let offset = 12; offset + 8 <= wav.length;) {
    if (wav.toString('latin1', offset, offset + 4) === 'data') return offset;
    const size = wav.readUInt32LE(offset + 4);
    offset += 8 + size + (size % 2);
  }
  return wav.indexOf('data', 12);
}

/** The header alone is about 80 bytes, so anything this short holds nothing worth transcribing. */
export function wavHasAudio(wav: Buffer): boolean {
  return wav.length > 2048;
}
