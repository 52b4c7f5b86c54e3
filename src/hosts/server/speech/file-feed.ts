import { spawn } from 'node:child_process';
import { extname } from 'node:path';
import { sleep } from '../../../common/time.ts';
import { ASR_SAMPLE_RATE, type AsrSession } from './upstream.ts';

const ASR_FILE_EXTS = new Set(['mp3', 'wav', 'm4a', 'ogg', 'oga', 'opus', 'flac', 'webm', 'aac', 'amr', 'mp4', 'weba']);
const ASR_PCM_BYTES_PER_SEC = ASR_SAMPLE_RATE * 2;
const PACKET_MS = 200;
const ASR_FILE_CHUNK_BYTES = (ASR_PCM_BYTES_PER_SEC * PACKET_MS) / 1000;
/** Times real time. The gateway's recogniser is stable at 16 and drops the stream at 32. */
const ASR_FILE_PACE = 8;
const STDERR_CHARS = 2000;

interface Feed {
  abs: string;
  session: AsrSession;
  signal: AbortSignal;
  /** Seconds fed so far: at the start, at the end, and with every whole second between. */
  onProgress(at: number): void;
}

export const isAsrAudioFile = (path: string) => ASR_FILE_EXTS.has(extname(path).slice(1).toLowerCase());

function pcmDecodeArgs(path: string): string[] {
  return [
    '-nostdin',
    '-v',
    'error',
    '-i',
    path,
    '-vn',
    '-ac',
    '1',
    '-ar',
    `${ASR_SAMPLE_RATE}`,
    '-f',
    's16le',
    'pipe:1',
  ];
}

/**
 * Plays a file into a session, and at its end asks for the last results. Rejects only when ffmpeg yields no audio at
 * all; a file that is damaged further on is recognised up to there.
 */
export async function streamFileToAsr({
  abs,
  session,
  signal,
  onProgress,
}: Feed): Promise<'eof' | 'aborted' | 'closed'> {
  if (signal.aborted) return 'aborted';
  const ffmpeg = spawn('ffmpeg', pcmDecodeArgs(abs), { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
  let stderr = '';
  ffmpeg.stderr.setEncoding('utf8').on('data', (text: string) => (stderr = (stderr + text).slice(-STDERR_CHARS)));
  const failure = new Promise<string>((resolve) => {
    ffmpeg.on('error', ({ message }) => resolve(message));
    ffmpeg.on('close', (code) => resolve(code === 0 ? '' : lastLine(stderr) || `ffmpeg exited ${code}`));
  });
  const kill = () => void ffmpeg.kill('SIGKILL');
  signal.addEventListener('abort', kill);

  let sent = 0;
  const seconds = () => sent / ASR_PCM_BYTES_PER_SEC;
  try {
    onProgress(0);
    // Reading no faster than packets leave makes ffmpeg wait at the pipe, so a file of any length needs little memory.
    for await (const packet of paced(packets(ffmpeg.stdout), PACKET_MS / ASR_FILE_PACE)) {
      if (signal.aborted) return 'aborted';
      if (!session.sendAudio(packet.toString('base64'))) return 'closed';
      const before = Math.floor(seconds());
      sent += packet.length;
      if (Math.floor(seconds()) > before) onProgress(seconds());
    }
    const problem = await failure;
    if (signal.aborted) return 'aborted';
    if (problem && sent === 0) throw new Error(problem);
    if (!Number.isInteger(seconds())) onProgress(seconds());
    session.stop();
    return 'eof';
  } finally {
    signal.removeEventListener('abort', kill);
    kill();
  }
}

const lastLine = (text: string) => text.trim().split('\n').at(-1)?.trim();

async function* packets(pcm: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let rest: Buffer = Buffer.alloc(0);
  for await (const chunk of pcm) {
    rest = Buffer.concat([rest, chunk]);
    for (; rest.length >= ASR_FILE_CHUNK_BYTES; rest = rest.subarray(ASR_FILE_CHUNK_BYTES)) {
      yield rest.subarray(0, ASR_FILE_CHUNK_BYTES);
    }
  }
  if (rest.length > 0) yield rest;
}

/** Time that was lost is not made up for with a burst, which the recogniser would not stand. */
async function* paced<Item>(items: AsyncIterable<Item>, intervalMs: number): AsyncGenerator<Item> {
  for await (const item of items) {
    const turn = sleep(intervalMs);
    yield item;
    await turn;
  }
}
