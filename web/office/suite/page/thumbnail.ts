/*
 * Asks the attached app for an image through its thumb hook, shrinks it to fit 320 by 320 pixels
 * and encodes it as JPEG. The answer is null when there is no app, hook, image or drawing context.
 */
import { attachedApp } from './attached.ts';

const LARGEST_SIDE = 320;

function sizeOf(image: CanvasImageSource): { width: number; height: number } {
  const { width, height } = image as { width: number; height: number };
  return { width: Number(width), height: Number(height) };
}

/** A small JPEG of what the app shows, on white. */
export async function thumbnail(): Promise<Blob | null> {
  const image = await attachedApp()?.hooks.thumb?.();
  if (!image) return null;
  const { width, height } = sizeOf(image);
  // The 1 keeps small images from being enlarged. An image of 1600 by 1200 gets the scale 0.2 and
  // becomes 320 by 240.
  const scale = Math.min(1, LARGEST_SIDE / width, LARGEST_SIDE / height);
  const canvas = document.createElement('canvas');
  // A strip of 4000 by 5 would round to a height of 0, so each side is at least 1.
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) return null;
  // JPEG has no transparency, so the white must be there before the image is drawn.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.88));
}
