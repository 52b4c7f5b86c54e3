import type { ExportStyleSheet } from './style-sheet.ts';

/**
 * Shares a width out to columns, which all get the least that they need. By its share alone, a short column beside a
 * long one would break after every character.
 */
export function fitExportTableColumns(shares: readonly number[], total: number, least: number): number[] {
  const count = shares.length;
  if (count === 0 || total <= 0) return [];
  const floor = Math.max(0, Math.round(least));
  const isTight = floor * count >= total;
  const base = isTight ? Math.floor(total / count) : floor;
  const rest = isTight ? 0 : total - floor * count;
  const weights = shares.map((share) => (share > 0 ? share : 0));
  const sum = weights.reduce((all, weight) => all + weight, 0);
  const widths = weights.map((weight) => base + Math.floor(rest * (sum > 0 ? weight / sum : 1 / count)));
  const given = widths.reduce((all, width) => all + width, 0);
  return widths.map((width, at) => (at === count - 1 ? width + total - given : width));
}

/** Room for two characters. */
export function tableMinColumn({ roles, table }: ExportStyleSheet): number {
  const { left, right } = table.cellMargin;
  return Math.max(roles.cell.size, roles.cellHeader.size) * 20 + left + right;
}
