import type { Box } from '../model/records.ts';

export const EXPORT_SCALES = { large: 3, medium: 2, small: 1 };

/** The part of the board that an export shows, and its size in pixels. */
export interface ExportPlan extends Box {
  scale: number;
  /** Empty for none. */
  background: string;
  pixelWidth: number;
  pixelHeight: number;
}

export function exportPlan(bounds: Box, { size = 'medium', transparent = false, pad = 32 } = {}): ExportPlan {
  const scale = EXPORT_SCALES[size === 'large' || size === 'small' ? size : 'medium'];
  const padded = (length: number) => Math.max(1, Math.ceil((length || 1) + 2 * pad));
  const [width, height] = [padded(bounds.width), padded(bounds.height)];
  const background = transparent ? '' : '#ffffff';
  return {
    scale,
    background,
    x: bounds.x - pad,
    y: bounds.y - pad,
    width,
    height,
    pixelWidth: width * scale,
    pixelHeight: height * scale,
  };
}
