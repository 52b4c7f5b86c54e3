import { type GenMode, MEMO_COLORS, type Size } from '../model/records.ts';

const EXTENSIONS = [
  ['image', 'png jpg jpeg gif webp svg avif'],
  ['audio', 'mp3 wav m4a ogg oga opus flac aac amr webm weba'],
  ['video', 'mp4 mov mkv m4v avi'],
  ['canvas', 'canvas'],
  ['outline', 'mm opml'],
  ['drawing', 'excalidraw'],
] as const;

export type FileKind = (typeof EXTENSIONS)[number][0] | 'drawio' | 'file';

const CARD_SIZES: Partial<Record<FileKind, Size>> = {
  image: { width: 280, height: 210 },
  video: { width: 360, height: 240 },
  audio: { width: 320, height: 240 },
  drawing: { width: 360, height: 240 },
};

/** The colour of the `index`-th new memo. */
export const memoColor = (index: number): string => MEMO_COLORS[Math.abs(index) % MEMO_COLORS.length] ?? '1';

export function fileKind(name: string): FileKind {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  const [kind] = EXTENSIONS.find(([, list]) => list.split(' ').includes(extension)) ?? [];
  return kind ?? (/\.drawio(\.xml)?$/i.test(name) ? 'drawio' : 'file');
}

/** How a dropped file is handled: as a picture, as a card, or as a board file of some format to import. */
export function dropBucket(name: string): Exclude<FileKind, 'audio' | 'video'> {
  const kind = fileKind(name);
  return kind === 'audio' || kind === 'video' ? 'file' : kind;
}

export function genUploadFits(mode: GenMode, name: string): boolean {
  if (mode === 'text') return /\.(md|markdown|txt)$/i.test(name);
  return fileKind(name) === (mode === 'music' || mode === 'speech' ? 'audio' : mode);
}

/** The size of the card for a dropped file; a picture whose natural size is known keeps its shape. */
export function dropCardSize(kind: FileKind, { width = 0, height = 0 } = {}): Size {
  if (kind !== 'image' || !(width > 0 && height > 0)) return { width: 240, height: 120, ...CARD_SIZES[kind] };
  const scaled = (side: number) => Math.max(120, Math.round((side * 300) / Math.max(width, height)));
  return { width: scaled(width), height: scaled(height) };
}
