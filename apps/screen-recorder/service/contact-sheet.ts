import { mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { runFfmpeg } from './ffmpeg.ts';

const TILE = 'scale=320:-1:flags=fast_bilinear';
const FRAMES = '_sheet_frames';

/** The times of the sheet's pictures: each in the middle of its share of the film, and never at its very end. */
export function planContactSheet(durationSec: number): number[] {
  const duration = Math.max(0.5, durationSec || 1);
  const count = Math.min(16, Math.max(2, Math.round(duration / 30)));
  const latest = Math.max(0.05, duration - 0.05);
  return Array.from({ length: count }, (_, at) => Math.min(latest, Math.max(0.05, ((at + 0.5) / count) * duration)));
}

/** Columns and rows without an empty tile, as square as can be and rather wide than tall. */
export function contactSheetGrid(count: number): [columns: number, rows: number] {
  let best: [number, number] = [count, 1];
  let lowest = Infinity;
  for (let columns = 1; columns <= count; columns++) {
    if (count % columns !== 0) continue;
    const rows = count / columns;
    const score = Math.abs(columns - rows) + (columns < rows ? 2 : 0);
    if (score >= lowest) continue;
    lowest = score;
    best = [columns, rows];
  }
  return best;
}

const isFilled = (file: string): boolean => (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > 0;

/** Writes "thumb.jpg". Gives whether there is one. */
export async function makeThumbnail(dir: string, video: string, durationSec: number, signal: AbortSignal) {
  const file = join(dir, 'thumb.jpg');
  const time = Math.min(1, Math.max(0.1, (durationSec || 1) * 0.05));
  const args = ['-y', '-ss', String(time), '-i', video, '-frames:v', '1', '-vf', TILE, '-q:v', '3', file];
  await runFfmpeg(args, dir, signal).catch(() => rmSync(file, { force: true }));
  return isFilled(file);
}

/** Writes "sheet.jpg". Gives whether there is one: fewer than two pictures make no sheet. */
export async function makeContactSheet(dir: string, video: string, durationSec: number, signal: AbortSignal) {
  const file = join(dir, 'sheet.jpg');
  const frames = join(dir, FRAMES);
  rmSync(frames, { recursive: true, force: true });
  try {
    mkdirSync(frames);
    let taken = 0;
    for (const time of planContactSheet(durationSec)) {
      const frame = join(frames, 'f.jpg');
      // With the time first, ffmpeg goes there at once instead of decoding all that lies before.
      const args = ['-y', '-ss', String(time), '-i', video, '-an', '-frames:v', '1', '-q:v', '4', frame];
      await runFfmpeg(args, dir, signal).catch(() => rmSync(frame, { force: true }));
      if (isFilled(frame)) renameSync(frame, join(frames, `s${String(taken++).padStart(3, '0')}.jpg`));
    }
    if (taken < 2) throw new Error('too few pictures');
    const tiles = `${TILE},tile=${contactSheetGrid(taken).join('x')}`;
    const pictures = join(frames, 's%03d.jpg');
    await runFfmpeg(
      ['-y', '-framerate', '1', '-i', pictures, '-vf', tiles, '-frames:v', '1', '-q:v', '4', file],
      dir,
      signal,
    );
  } catch {
    rmSync(file, { force: true });
  }
  rmSync(frames, { recursive: true, force: true });
  return isFilled(file);
}
