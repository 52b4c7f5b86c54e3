// A model that takes no images is sent a note in place of each, naming a file that a tool can look at later.

import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ContentPart, ImagePart, RequestMessage } from '../../common/message/record.ts';
import { sha256Hex } from '../foundation/digest.ts';
import type { Translate } from '../foundation/i18n/i18n.ts';
import { errorMessage } from '../../common/errors.ts';
import type { LLMLogger } from './types.ts';

export interface DowngradeOptions {
  /** Where the images are saved; without it they are left out. */
  dir?: string;
  t: Translate;
  logger?: Pick<LLMLogger, 'warn'>;
}

const EXTENSIONS = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['image/bmp', 'bmp'],
  ['image/svg+xml', 'svg'],
]);

const isImage = (part: ContentPart): part is ImagePart => part.type === 'image';

export function messagesHaveImages(messages: readonly RequestMessage[] = []): boolean {
  return messages.some(
    ({ content, meta }) => (Array.isArray(content) && content.some(isImage)) || meta?.media?.some(isImage),
  );
}

/** A copy of the conversation without images. The given records are not changed. */
export function downgradeImageMessages<M extends RequestMessage>(
  messages: readonly M[],
  options: DowngradeOptions,
): M[] {
  function note(image: ImagePart): string {
    const path = saveImage(image, options);
    return path ? options.t('llm.imageSavedLocally', { path }) : options.t('llm.imageOmitted');
  }

  return messages.map((message) => {
    const { content } = message;
    if (Array.isArray(content) && content.some(isImage)) {
      return {
        ...message,
        content: content.map((part) => (isImage(part) ? { type: 'text', text: note(part) } : part)),
      };
    }
    const { media = [], ...meta } = message.meta ?? {};
    const notes = media.filter(isImage).map(note);
    if (notes.length === 0) return message;
    const lines = typeof content === 'string' && content ? [content, ...notes] : notes;
    return { ...message, meta, content: lines.join('\n') };
  });
}

/** Files are named by their content, so a picture is stored once however often it is sent. */
function saveImage({ mimeType, data }: ImagePart, { dir, logger }: DowngradeOptions): string | null {
  if (!dir || !data) return null;
  try {
    const bytes = Buffer.from(data, 'base64');
    if (bytes.length === 0) return null;
    const digest = sha256Hex(bytes).slice(0, 16);
    const file = join(dir, `img-${digest}.${EXTENSIONS.get(mimeType.toLowerCase()) ?? 'bin'}`);
    if (!existsSync(file)) {
      mkdirSync(dir, { recursive: true });
      // Exclusive, so that a dangling link planted in the workspace is not followed out of it.
      writeFileSync(file, bytes, { flag: 'wx' });
    }
    return file;
  } catch (error) {
    logger?.warn('llm.image_downgrade_save', { error: errorMessage(error) });
    return null;
  }
}
