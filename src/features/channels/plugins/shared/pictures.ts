import { extname } from 'node:path';
import { asRecord } from '../../../../common/json.ts';

const IMAGE_EXTS = new Set(['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp']);

export const isPicture = (name: string): boolean => IMAGE_EXTS.has(extname(name).toLowerCase());

/** Sends a picture as a file where the platform refuses it as a picture: a long screenshot, say. */
export async function asPictureOrFile(
  asPicture: () => Promise<unknown>,
  asFile: () => Promise<unknown>,
): Promise<void> {
  try {
    await asPicture();
  } catch (error) {
    if (asRecord(error).retryable === true) throw error;
    await asFile();
  }
}
