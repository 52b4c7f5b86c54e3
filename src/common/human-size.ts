export const KIB = 1024;
export const MIB = KIB * KIB;

/** A byte count as tools show it: 512B, 1.5KB, 32.0MB. */
export function humanSize(bytes: number): string {
  if (bytes < KIB) return `${bytes}B`;
  return bytes < MIB ? `${(bytes / KIB).toFixed(1)}KB` : `${(bytes / MIB).toFixed(1)}MB`;
}
