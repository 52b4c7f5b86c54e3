/*
 * Turns the paths given to a media action into files with a MIME type, a size and, where asked
 * for, base64 content. A path is checked first, then the extension and file type, then the size,
 * and only after that is the content read. KINDS ties each kind of file to its extensions, its
 * limit and its error text. Refusals are thrown as ActionFailure, whereas file system errors pass
 * through as they are.
 */
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { humanSize } from '../../../common/human-size.ts';
import { checkPathSupplied } from '../../workspace/supplied-path.ts';
import { ActionFailure } from './call.ts';

const LLM_MAX_ATTACHMENTS = 4;
const LLM_MAX_IMAGE_BYTES = 10 * 1024 * 1024;
/**
 * findAttachment does not apply this limit, so a caller that uses it directly has to compare the
 * size itself.
 */
export const LLM_MAX_AUDIO_BYTES = 20 * 1024 * 1024;

const IMG_MIME = { png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', webp: 'image/webp', gif: 'image/gif' };

const AUDIO_MIME = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  pcm: 'audio/pcm',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  mp4: 'audio/mp4',
  webm: 'audio/webm',
};

const KINDS = {
  image: { types: IMG_MIME, maxBytes: LLM_MAX_IMAGE_BYTES, unsupported: 'builtin.llmAttachUnsupported' },
  audio: { types: AUDIO_MIME, maxBytes: LLM_MAX_AUDIO_BYTES, unsupported: 'builtin.llmAudioAttachUnsupported' },
} as const;

export interface Attachment {
  abs: string;
  /** The extension, in lower case. */
  format: string;
  mimeType: string;
  size: number;
}

/** Finds a file that may be read and is of the right kind, of any size. */
export async function findAttachment(kind: keyof typeof KINDS, path: string, ctx: ToolContext): Promise<Attachment> {
  const { types, unsupported } = KINDS[kind];
  const abs = await checkAttachmentPath(path, ctx);
  const format = extname(abs).slice(1).toLowerCase();
  // 'photo.PNG' arrives here as 'png', and a name without an extension as an empty format that
  // matches nothing. Searching the entries instead of indexing the object keeps inherited keys
  // such as 'constructor' from matching.
  const [, mimeType] = Object.entries(types).find(([extension]) => extension === format) ?? [];
  const stats = await stat(abs);
  if (!mimeType || !stats.isFile())
    throw new ActionFailure(ctx.t(unsupported, { path, types: Object.keys(types).join('/') }));
  return { abs, format, mimeType, size: stats.size };
}

/** The file with its content in base64, if it is small enough to send. */
export async function readAttachment(
  kind: keyof typeof KINDS,
  path: string,
  ctx: ToolContext,
): Promise<Attachment & { data: string }> {
  const file = await findAttachment(kind, path, ctx);
  const { maxBytes } = KINDS[kind];
  // The size comes from stat, so an oversized file is refused before its content is loaded. A file
  // of exactly maxBytes passes.
  if (file.size > maxBytes) {
    throw new ActionFailure(
      ctx.t('builtin.llmAttachTooLarge', { path, size: humanSize(file.size), max: humanSize(maxBytes) }),
    );
  }
  return { ...file, data: await readFile(file.abs, 'base64') };
}

/**
 * Reads the files one after another in the given order, and the first failure ends the batch. The
 * count is checked before a file is touched: 4 paths pass, 5 fail. No paths give an empty list.
 */
export async function readImageAttachments(paths: readonly string[] = [], ctx: ToolContext) {
  if (paths.length > LLM_MAX_ATTACHMENTS) {
    throw new ActionFailure(ctx.t('builtin.llmTooManyAttachments', { max: LLM_MAX_ATTACHMENTS }));
  }
  const images = [];
  for (const path of paths) images.push(await readAttachment('image', path, ctx));
  return images;
}

/** A path that names no file may be the address of a knowledge entry's attachment; then both must be readable. */
async function checkAttachmentPath(path: string, ctx: ToolContext): Promise<string> {
  const { security, getPaths } = ctx;
  let check = await checkPathSupplied(path, ctx);
  // A path that the check refused skips this lookup and keeps its first reason.
  if (check.ok && !existsSync(check.abs)) {
    const { resolveAssetPath } = await import('../../knowledge/base-files.ts');
    const blob = resolveAssetPath(getPaths?.().knowledge ?? join(security.ostrelHome, 'knowledge'), check.abs);
    // The resolved file is a different path from the one approved above, so it needs a check of
    // its own. Without a match the given path is checked again, this time with the demand that it
    // exists.
    check = security.checkPath(blob ?? path, { mustExist: true });
  }
  if (!check.ok) throw new ActionFailure(check.reason);
  return check.abs;
}
