/*
 * Turns paper names and zoom requests into values that can be drawn: widths and heights in CSS
 * pixels, and zooms held between 0.5 and 2. Input that makes no sense falls back to A4 or to a
 * zoom of 1 and doesn't throw.
 */
import { clamp } from '../../../src/common/clamp.ts';
import type { PreviewStyle } from '../../../src/common/knowledge/official-doc.ts';

/**
 * CSS counts 96 pixels to an inch of 25.4 mm, so the 210 mm of A4 come to about 793.7.
 */
const PX_PER_MM = 96 / 25.4;

export const PAPER_SIZES = [
  { id: 'a4', label: 'paperA4', width: 210 * PX_PER_MM, height: 297 * PX_PER_MM },
  { id: 'a3', label: 'paperA3', width: 297 * PX_PER_MM, height: 420 * PX_PER_MM },
  { id: 'a5', label: 'paperA5', width: 148 * PX_PER_MM, height: 210 * PX_PER_MM },
] as const;

export type PaperSize = (typeof PAPER_SIZES)[number]['id'];

export const A4_WIDTH_PX = PAPER_SIZES[0].width;
export const A4_HEIGHT_PX = PAPER_SIZES[0].height;

/**
 * Case is ignored, so "A3" finds a3, while null finds nothing and gives A4.
 */
const sizeOf = (value: unknown) => PAPER_SIZES.find(({ id }) => id === String(value).toLowerCase()) ?? PAPER_SIZES[0];

export const normalizePaperSize = (value: unknown): PaperSize => sizeOf(value).id;
export const paperWidthPx = (size: PaperSize) => sizeOf(size).width;

/** Top, right, bottom, left. */
export const pageMargins = (style: PreviewStyle) =>
  style === 'journal' ? '22mm 20mm 24mm 22mm' : '37mm 26mm 35mm 28mm';

const [MIN_ZOOM, MAX_ZOOM] = [0.5, 2];
const ZOOM_STEP = 0.25;

export const clampPaperZoomRange = (zoom: number) => (Number.isFinite(zoom) ? clamp(zoom, MIN_ZOOM, MAX_ZOOM) : 1);

/** On the grid that the steps go by. */
export const clampPaperZoom = (zoom: number) => clampPaperZoomRange(Math.round(zoom / ZOOM_STEP) * ZOOM_STEP);

/** The zoom at which the paper is as wide as its host. */
export function computeFitPaperZoom(hostWidth: number, paperWidth: number): number {
  // A host of 1000 px gives A4 about 1.26; one of 300 px would give 0.38 and is raised to 0.5.
  return hostWidth >= 1 && paperWidth >= 1 ? clampPaperZoomRange(hostWidth / paperWidth) : 1;
}
