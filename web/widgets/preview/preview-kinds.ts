import { MIB } from '../../../src/common/human-size.ts';
import { PREVIEW_RIGHTS } from '../../../src/common/preview-rights.ts';

const PV_KINDS = [
  [/\.(png|jpe?g|gif|webp|avif|bmp|svg|ico)$/i, 'image'],
  [/\.(mp4|webm|mov)$/i, 'video'],
  [/\.(mp3|wav|ogg|m4a|flac|aac)$/i, 'audio'],
  [/\.pdf$/i, 'pdf'],
  [/\.html?$/i, 'html'],
  [/\.(md|markdown)$/i, 'md'],
  [/\.(glb|gltf|obj|stl)$/i, 'model'],
  [/\.docx$/i, 'docx'],
  [/\.(xlsx|xlsm|csv)$/i, 'xlsx'],
  [/\.(pptx|pptm)$/i, 'pptx'],
  [/\.doc$/i, 'legacyDoc'],
  [/\.ppt$/i, 'legacyPpt'],
  [/\.xls$/i, 'legacyXls'],
  // Documents without NUL bytes, which would otherwise be spread out as plain text.
  [/\.(rtf|xml)$/i, 'officeText'],
] as const;

export type PreviewKind = (typeof PV_KINDS)[number][1] | 'text';

const PV_TEXT_MAX = 2 * MIB;
/** Highlighting a larger file would block the page. */
const PV_HIGHLIGHT_MAX = MIB;
const PV_OFFICE_MAX = 40 * MIB;

/** Scripts run, but in an origin of their own, out of reach of the shell's token and storage. */
export const PV_SANDBOX_BASE = PREVIEW_RIGHTS;
export const PV_SANDBOX_TRUSTED = `${PV_SANDBOX_BASE} allow-same-origin`;

const LANG_ALIASES = new Map(Object.entries({ vue: 'xml', svelte: 'xml', conf: 'ini', env: 'bash', mdx: 'markdown' }));

const baseName = (path: string) => path.split(/[/\\]/).at(-1) ?? '';

export function previewKind(name: string, path = ''): PreviewKind {
  return PV_KINDS.find(([ending]) => ending.test(name || path))?.[1] ?? 'text';
}

/** In lower case; a name that only starts with a dot has none. */
export function previewExt(name: string, path = ''): string {
  const base = baseName(name || path);
  const dot = base.lastIndexOf('.');
  return dot > 0 ? base.slice(dot + 1).toLowerCase() : '';
}

/** In bytes. What is streamed has no limit; what is read whole into memory has. */
export function previewOpenLimit(kind: PreviewKind): number {
  if (kind === 'video' || kind === 'audio' || kind === 'pdf') return Infinity;
  return kind === 'text' || kind === 'md' ? PV_TEXT_MAX : PV_OFFICE_MAX;
}

export function previewTooLarge(kind: PreviewKind, size: number): 'tooLarge' | '' {
  return Number.isFinite(size) && size > previewOpenLimit(kind) ? 'tooLarge' : '';
}

/** Why a file that was taken for text cannot be shown, judged by its size and its beginning. */
export function previewTextRefusal(size: number, sample: string): 'unsupported' | 'tooLarge' | '' {
  return sample.includes('\0') ? 'unsupported' : previewTooLarge('text', size);
}

/** The highlighter's name for a text file's language, or nothing when the file is to stay plain. */
export function highlightLanguage(name: string, size: number): string {
  const ending = baseName(name).split('.').at(-1)?.toLowerCase() ?? '';
  const language = LANG_ALIASES.get(ending) ?? ending;
  return size <= PV_HIGHLIGHT_MAX && /^[a-z0-9+#-]{1,20}$/.test(language) ? language : '';
}

export function fmtSize(bytes: number): string {
  if (!bytes) return '';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < MIB ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / MIB).toFixed(1)} MB`;
}
