import { runOnce } from './launch.ts';

const CAPTURE_FORMATS = new Set(['avfoundation', 'x11grab', 'gdigrab', 'dshow', 'v4l2', 'video4linux2']);

const DEVICE_QUERIES: Partial<Record<NodeJS.Platform, { format: string; input: string }>> = {
  darwin: { format: 'avfoundation', input: '' },
  win32: { format: 'dshow', input: 'dummy' },
};

export interface Capture {
  format?: string;
  input: string;
  fps: number;
  scale: string;
  quality: number;
}

/** The caller chooses only the input: what comes out is always MJPEG on standard output. */
export function buildArgs({ format = '', input, fps, scale, quality }: Capture): string[] {
  return [
    ['-hide_banner', '-loglevel', 'error'],
    format ? ['-f', format] : [],
    CAPTURE_FORMATS.has(format) ? ['-framerate', String(fps)] : [],
    ['-i', input],
    ['-an', '-vf', `fps=${fps},scale=${scale}`, '-f', 'mjpeg', '-q:v', String(quality), 'pipe:1'],
  ].flat();
}

/** Null when ffmpeg cannot be started. */
const runFfmpeg = (args: string[], timeoutMs: number) =>
  runOnce({ command: 'ffmpeg', args }, AbortSignal.timeout(timeoutMs)).catch(() => null);

/** Asked anew each time, so that installing ffmpeg takes effect at once. */
export async function defaultFfmpegProbe(): Promise<boolean> {
  return (await runFfmpeg(['-version'], 3000))?.code === 0;
}

/** ffmpeg's own list of capture devices, which it prints as an error. */
export async function listDevices(platform: NodeJS.Platform): Promise<{ supported: boolean; text: string }> {
  const query = DEVICE_QUERIES[platform];
  const listed =
    query && (await runFfmpeg(['-hide_banner', '-f', query.format, '-list_devices', 'true', '-i', query.input], 4000));
  return { supported: query !== undefined, text: listed?.errorText(4000) ?? '' };
}
