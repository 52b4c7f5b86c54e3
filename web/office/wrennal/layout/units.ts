/** Layout counts in CSS pixels at 100 %, documents in points. */
export const px = (points: number): number => (points * 4) / 3;
export const pt = (pixels: number): number => (pixels * 3) / 4;
