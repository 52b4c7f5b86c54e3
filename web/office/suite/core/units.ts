/** English Metric Units in a point. */
export const EMU = 12700;
export const PX_PER_PT = 96 / 72;

export function pt2emu(points: number | null | undefined): number {
  return Math.round((points ?? 0) * EMU);
}

export function emu2pt(emu: unknown): number {
  return (Number(emu) || 0) / EMU;
}

export function round(value: number, digits = 2): number {
  return Math.round(value * 10 ** digits) / 10 ** digits;
}

/** Points as inches: 90 is 1.25". */
export function fmtIn(points: number): string {
  return `${round(points / 72)}"`;
}
