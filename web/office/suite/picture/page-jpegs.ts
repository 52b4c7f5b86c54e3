import type { PdfPage } from '../contract.ts';
import { PX_PER_PT } from '../core/units.ts';
import { pagePicture } from './page-picture.ts';

export interface PaperPage {
  el: HTMLElement;
  /** Points. */
  pw: number;
  ph: number;
}

/** Sharp enough for paper, and small enough for a long document. */
const PIXELS_PER_POINT = 200 / 72;

export async function jpegOf(canvas: HTMLCanvasElement, quality = 0.9): Promise<Uint8Array> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!blob) throw new Error('The page could not be drawn');
  return new Uint8Array(await blob.arrayBuffer());
}

/** Pictures of all pages for a PDF or for print. One after another, so that the window stays alive. */
export async function pageJpegs(pages: Iterable<PaperPage>, onPage?: (done: number) => void): Promise<PdfPage[]> {
  const made: PdfPage[] = [];
  for (const { el, pw, ph } of pages) {
    const size = { width: pw * PX_PER_PT, height: ph * PX_PER_PT };
    const canvas = await pagePicture(el, { ...size, scale: PIXELS_PER_POINT / PX_PER_PT });
    made.push({ pw, ph, iw: canvas.width, ih: canvas.height, jpeg: await jpegOf(canvas) });
    onPage?.(made.length);
    await new Promise((resolve) => setTimeout(resolve));
  }
  return made;
}
