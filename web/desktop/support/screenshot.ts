import type { FeedbackDraft } from '../../core/records/desktop.ts';

export const SCREENSHOT_TYPES = ['image/png', 'image/jpeg', 'image/webp'];

const MAX_SOURCE_BYTES = 10 * 1024 * 1024;
const LONG_SIDE = 1600;
const QUALITIES = [0.85, 0.7, 0.5, 0.3];
/** The length of a data URL that holds about 256 KiB. */
const ENCODED_BOUND = 349_500;

/** Draws an image afresh as a small JPEG, so that nothing but its pixels leaves the page. */
export async function encodeScreenshot(file: File): Promise<FeedbackDraft['images'][number]> {
  if (!SCREENSHOT_TYPES.includes(file.type) || file.size > MAX_SOURCE_BYTES) throw new Error('Not a screenshot');

  const bitmap = await createImageBitmap(file);
  const canvas = document.createElement('canvas');
  try {
    const scale = Math.min(1, LONG_SIDE / Math.max(bitmap.width, bitmap.height));
    canvas.width = Math.max(1, Math.round(bitmap.width * scale));
    canvas.height = Math.max(1, Math.round(bitmap.height * scale));
    canvas.getContext('2d', { alpha: false })?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  } finally {
    bitmap.close();
  }

  for (const quality of QUALITIES) {
    const url = canvas.toDataURL('image/jpeg', quality);
    if (url.length < ENCODED_BOUND) return { mime: 'image/jpeg', data: url.slice(url.indexOf(',') + 1) };
  }
  throw new Error('The screenshot is too large');
}
