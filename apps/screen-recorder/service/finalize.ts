import {
  createReadStream,
  createWriteStream,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { asRecord, asText, type JsonObject, parseJson } from '../../../src/common/json.ts';
import { makeContactSheet, makeThumbnail } from './contact-sheet.ts';
import { hasFfmpeg, runFfmpeg, writtenSeconds } from './ffmpeg.ts';

const DIR_RE = /^generated\/screen-recorder\/[\w.-]+$/;
const DRAFT = 'encoding.mp4';
const SEG_RE = /^seg_(\d+)\.webm$/i;

export type Phase = 'merge' | 'compress' | 'thumb' | 'sheet' | 'cleanup';
export type Report = (phase: Phase, message: string, percent?: number) => void;

interface Video {
  name: string;
  mimeType: string;
  seconds: number;
}

/** The session's folder below the workspace, by its relative path. */
export function sessionFolder(given: unknown, workspace = ''): { relative: string; dir: string } {
  if (!workspace.trim()) throw new Error('OSTREL_WORKSPACE not set');
  const relative = asText(given)
    .replaceAll('\\', '/')
    .replace(/^\/+|\/+$/g, '');
  if (!DIR_RE.test(relative)) throw new Error(`invalid session dir: ${relative}`);
  if (/^\.+$/.test(basename(relative))) throw new Error('path escape denied');
  const dir = join(workspace.trim(), relative);
  if (!statSync(dir, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`session dir missing: ${relative}`);
  return { relative, dir };
}

/** The stored slices in their order. Only the first has the film's header, so without it there is no film. */
function listSegments(dir: string): string[] {
  const segments = readdirSync(dir)
    .map((name) => ({ name, index: Number(SEG_RE.exec(name)?.[1] ?? NaN) }))
    .filter(({ name, index }) => index >= 0 && statSync(join(dir, name)).size > 0)
    .toSorted((a, b) => a.index - b.index);
  if (segments.length === 0) throw new Error('no segments found');
  if (segments[0]?.index !== 0) throw new Error('the first segment is missing');
  return segments.map(({ name }) => name);
}

/** The slices are one stream that was cut anywhere, so they are joined byte by byte. */
async function concatenate(
  dir: string,
  segments: readonly string[],
  target: string,
  signal: AbortSignal,
): Promise<void> {
  const parts = async function* parts() {
    for (const name of segments) yield* createReadStream(join(dir, name));
  };
  await pipeline(parts, createWriteStream(join(dir, target)), { signal });
}

async function convert(dir: string, frameRate: number, report: Report, signal: AbortSignal): Promise<Video> {
  report('compress', 'Encoding recording.mp4', 40);
  // The browser's file names no frame rate, which ffmpeg would take for a thousand pictures a second.
  const rate = frameRate > 0 ? ['-r', String(frameRate)] : [];
  const video = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23'];
  const args = ['-y', '-i', 'recording.webm', ...rate, ...video, '-c:a', 'aac', '-movflags', '+faststart'];
  try {
    const said = await runFfmpeg([...args, DRAFT], dir, signal);
    // Until the film is whole, nobody can open it.
    renameSync(join(dir, DRAFT), join(dir, 'recording.mp4'));
    rmSync(join(dir, 'recording.webm'));
    return { name: 'recording.mp4', mimeType: 'video/mp4', seconds: writtenSeconds(said) };
  } catch {
    signal.throwIfAborted();
    report('merge', 'ffmpeg encode failed, keeping webm', 50);
    rmSync(join(dir, DRAFT), { force: true });
    return { name: 'recording.webm', mimeType: 'video/webm', seconds: 0 };
  }
}

function readMeta(dir: string): JsonObject {
  try {
    return asRecord(parseJson(readFileSync(join(dir, 'meta.json'), 'utf8')));
  } catch {
    return {};
  }
}

/** Makes one film of a session's slices, with a thumbnail and a contact sheet, and then removes the slices. */
export async function finalizeSession(args: JsonObject, workspace: string, report: Report, signal: AbortSignal) {
  const { relative, dir } = sessionFolder(args.dir, workspace);
  report('merge', 'Listing segments', 5);
  const segments = listSegments(dir);
  const meta = readMeta(dir);
  let durationSec = Math.max(0, Number(args.durationSec) || Number(meta.durationSec) || 0);
  const ffmpeg = await hasFfmpeg(dir, signal);
  report('merge', 'Concatenating segments', 15);
  await concatenate(dir, segments, 'recording.webm', signal);

  let video: Video = { name: 'recording.webm', mimeType: 'video/webm', seconds: 0 };
  let [thumb, sheet] = [false, false];
  if (ffmpeg) {
    video = await convert(dir, Number(asRecord(meta.config).frameRate), report, signal);
    // Of a recording that broke off, only the film knows how long it is.
    if (args.status === 'recovered') durationSec = video.seconds || durationSec;
    report('thumb', 'Generating thumbnail');
    thumb = await makeThumbnail(dir, video.name, durationSec, signal);
    report('sheet', 'Generating contact sheet');
    sheet = await makeContactSheet(dir, video.name, durationSec, signal);
  }
  signal.throwIfAborted();

  const result = {
    videoPath: `${relative}/${video.name}`,
    thumbPath: thumb ? `${relative}/thumb.jpg` : null,
    sheetPath: sheet ? `${relative}/sheet.jpg` : null,
    mimeType: video.mimeType,
    size: statSync(join(dir, video.name)).size,
    durationSec,
  };
  const record = {
    ...meta,
    v: 1,
    id: meta.id || basename(relative),
    title: args.title || meta.title || basename(relative),
    ...result,
    endedAt: Date.now(),
    status: asText(args.status) || 'done',
    segmentCount: segments.length,
    isActive: false,
  };
  writeFileSync(join(dir, 'meta.json'), JSON.stringify(record, null, 2));
  report('cleanup', 'Removing segments', 90);
  // The film is whole: what stays behind only takes room.
  for (const name of segments) rmSync(join(dir, name), { force: true });
  return { ...result, ffmpeg };
}
