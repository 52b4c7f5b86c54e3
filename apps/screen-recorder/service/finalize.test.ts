/*
 * The tests run finalizeSession on real files in a temporary workspace, and check the plan of the
 * contact sheet by its numbers alone. The first one films a test pattern with ffmpeg, cuts the
 * file into slices and has them joined, so both ffmpeg and ffprobe must be installed. The refused
 * cases show that each error comes before a slice is removed.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { contactSheetGrid, planContactSheet } from './contact-sheet.ts';
import { finalizeSession } from './finalize.ts';

const DIR = 'generated/screen-recorder/20270101-120000';

test('the slices of a film become one film of the set frame rate, with its pictures', async () => {
  const workspace = tempDir();
  const film = join(workspace, 'film.webm');
  const source = ['-f', 'lavfi', '-i', 'testsrc=size=320x240:rate=15:duration=4'];
  execFileSync('ffmpeg', ['-v', 'error', ...source, '-c:v', 'libvpx', film]);
  const bytes = readFileSync(film);
  writeTree(workspace, { [`${DIR}/meta.json`]: JSON.stringify({ title: 'Kept', config: { frameRate: 15 } }) });
  // The cuts fall at arbitrary bytes, and the middle slice is just three bytes long, so no slice
  // but the first can be read as a film by itself.
  const cuts = [0, 5000, 5003, bytes.length];
  for (const index of [0, 1, 2]) {
    writeFileSync(join(workspace, DIR, `seg_000${index}.webm`), bytes.subarray(cuts[index], cuts[index + 1]));
  }
  const phases: string[] = [];
  const report = (phase: string) => void phases.push(phase);
  // It broke off a while after its length had last been noted.
  const args = { dir: DIR, durationSec: 1, status: 'recovered' };
  const result = await finalizeSession(args, workspace, report, AbortSignal.timeout(60_000));
  expect(result).toMatchObject({ videoPath: `${DIR}/recording.mp4`, thumbPath: `${DIR}/thumb.jpg`, ffmpeg: true });
  // The slices, the joined webm, the draft and the folder of single frames must all be gone.
  expect(readdirSync(join(workspace, DIR)).toSorted()).toEqual([
    'meta.json',
    'recording.mp4',
    'sheet.jpg',
    'thumb.jpg',
  ]);
  expect(JSON.parse(readFileSync(join(workspace, DIR, 'meta.json'), 'utf8'))).toMatchObject({
    title: 'Kept',
    isActive: false,
    durationSec: expect.closeTo(4, 0),
  });
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_name,r_frame_rate,nb_frames', '-of', 'csv=p=0'];
  // Four seconds at 15 pictures a second make 60 frames.
  expect(execFileSync('ffprobe', [...probe, join(workspace, result.videoPath)], { encoding: 'utf8' })).toMatch(
    /^h264,15\/1,60\b/,
  );
  // The set drops repeats, as "merge" is reported twice.
  expect([...new Set(phases)]).toEqual(['merge', 'compress', 'thumb', 'sheet', 'cleanup']);
});

// The first path passes the pattern, since dots are allowed in a name, and is stopped by the check
// for names of dots alone.
test.each([
  [{ dir: 'generated/screen-recorder/..' }, 'path escape denied'],
  [{ dir: '../x' }, 'invalid session dir'],
  [{ dir: 'generated/screen-recorder/none' }, 'session dir missing'],
  [{ dir: DIR }, 'the first segment is missing'],
])('%j is refused, and nothing is deleted', async (args, message) => {
  const workspace = tempDir();
  writeTree(workspace, { [`${DIR}/seg_0001.webm`]: 'x' });
  const finalized = finalizeSession(args, workspace, () => {}, AbortSignal.timeout(5000));
  await expect(finalized).rejects.toThrow(message);
  expect(existsSync(join(workspace, DIR, 'seg_0001.webm'))).toBe(true);
});

test('the contact sheet has no empty tile', () => {
  // 10 / 30 rounds to 0 and is raised to 2, 100 / 30 gives 3, and 1200 / 30 = 40 is cut to 16.
  expect([10, 100, 1200].map((seconds) => planContactSheet(seconds).length)).toEqual([2, 3, 16]);
  expect(planContactSheet(10)).toEqual([2.5, 7.5]);
  expect([2, 4, 5, 6, 8, 12, 14, 16].map((count) => contactSheetGrid(count).join('x'))).toEqual([
    '2x1',
    '2x2',
    '5x1',
    '3x2',
    '4x2',
    '4x3',
    '7x2',
    '4x4',
  ]);
});
