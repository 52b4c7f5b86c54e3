const TWIPS_PER_PX = 15;

export interface Size {
  width: number;
  height: number;
}

export const pxToTwip = (px: number) => px * TWIPS_PER_PX;
export const pxToHalfPoints = (px: number) => px * 1.5;

/** A picture's size in pixels, scaled down to what it has to fit in, in twips. Null for one without a size. */
export function fitExportImage({ width, height }: Size, room: Size): Size | null {
  if (!(width > 0 && height > 0)) return null;
  const [widest, highest] = [room.width, room.height].map((twips) => Math.floor(twips / TWIPS_PER_PX)) as [
    number,
    number,
  ];
  const scale = Math.min(1, widest / width, highest / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}
