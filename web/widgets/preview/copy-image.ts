/*
 * Fetches the shown image, converts it to PNG and hands it to `copyImage`, whose outcome or error
 * becomes one notification.
 */
import { clipboardFailKey, copyImage } from '../clipboard.ts';
import { blobToPngBlob } from '../png-blob.ts';
import type { PreviewLookup } from './preview-messages.ts';
import type { PreviewHost } from './preview-types.ts';

/** Copies the previewed image as PNG, and tells the user how it went. */
export async function copyShownImage(src: string, path: string, os: PreviewHost, tr: PreviewLookup): Promise<void> {
  const shellText = (key: string) => os.t?.(key) ?? key;
  if (!src) {
    os.notify(tr('copyFailed'), tr('nothing'), { type: 'error' });
    return;
  }
  try {
    // The promise goes in unawaited, so `copyImage` is called before the image has arrived.
    const outcome = await copyImage(fetchAsPng(src), globalThis, { filename: path || src });
    os.notify(outcome === 'download' ? shellText('clipboardImageDownloaded') : tr('copied'), '', { type: 'success' });
  } catch (error) {
    os.notify(tr('copyFailed'), shellText(clipboardFailKey(error)), { type: 'error' });
  }
}

async function fetchAsPng(src: string): Promise<Blob> {
  const response = await fetch(src);
  // `fetch` also resolves for an error status; without this check the body of an error answer
  // would be decoded as the image.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return blobToPngBlob(await response.blob());
}
