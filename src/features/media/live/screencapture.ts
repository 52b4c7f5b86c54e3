/*
 * Builds a polling recipe that takes the screen into one temporary file, shrinks it into a second
 * and returns the scaled bytes, or the first file's if scaling failed. Both names stay the same
 * for the whole stream and are overwritten by each frame, so two fetches must not overlap.
 */
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { genId } from '../../../common/ids.ts';
import { runOnce } from './launch.ts';
import type { Polling } from './poll-source.ts';

export interface ScreenCapture {
  /** Counted from 1. */
  display?: number;
  fps: number;
  scale: string;
}

/** The screen of a Mac, through the two programs that come with the system. */
export function screencapturePolling({ display, fps, scale }: ScreenCapture): Polling & { command: string } {
  // "1920:-2" gives 1920, and "100:-2" is raised to 160. `sips -Z` applies the number to the
  // longer side, so on an upright screen it limits the height.
  const width = String(Math.max(160, Number.parseInt(scale) || 1280));
  const options = ['-x', '-t', 'jpg', ...(display ? ['-D', String(display)] : [])];
  const stem = join(tmpdir(), `ostrel-live-${genId('scap')}`);
  const [raw, scaled] = [`${stem}.raw.jpg`, `${stem}.jpg`];

  return {
    fps,
    command: `screencapture ${options.join(' ')} | sips -Z ${width} (loop ${fps}fps)`,
    async fetchFrame(signal) {
      const { code, errorText } = await runOnce({ command: 'screencapture', args: [...options, raw] }, signal);
      if (code !== 0) throw new Error(errorText(300) || `screencapture exit ${code}`);
      // Without scaling the frame is merely larger.
      const scaling = await runOnce({ command: 'sips', args: ['-Z', width, raw, '--out', scaled] }, signal).catch(
        () => null,
      );
      return { data: await readFile(scaling?.code === 0 ? scaled : raw), mime: 'image/jpeg' };
    },
    onCleanup: () => Promise.all([raw, scaled].map((file) => rm(file, { force: true }))),
  };
}
