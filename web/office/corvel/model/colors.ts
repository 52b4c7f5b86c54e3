import { hexToRgb, hslToRgb, rgbToHex, rgbToHsl } from '../../suite/core/color.ts';
import { schemeHex } from '../../suite/drawing/read/colors.ts';
import type { Color } from './style.ts';
import type { Workbook } from './workbook.ts';

/** The theme's colours in the order in which cells number them. */
export const THEME_COLORS = [
  'lt1',
  'dk1',
  'lt2',
  'dk2',
  'accent1',
  'accent2',
  'accent3',
  'accent4',
  'accent5',
  'accent6',
  'hlink',
  'folHlink',
];

/** The palette of files that bring none. The first eight are there twice. */
const BASE = 'FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF'.split(' ');
const PALETTE = [
  '000000',
  ...BASE,
  '000000',
  ...BASE,
  ...(
    '800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF ' +
    '000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 ' +
    '3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333'
  ).split(' '),
].map((digits) => `#${digits}`);

const SYSTEM_TEXT = 64;

function tinted(hex: string, tint: number | undefined): string {
  if (!tint) return hex;
  const [h, s, l] = rgbToHsl(...hexToRgb(hex));
  return rgbToHex(...hslToRgb(h, s, tint < 0 ? l * (1 + tint) : l + (1 - l) * tint));
}

/** "#" and six digits, or nothing for a colour that is left to the system. */
export function hexOf(wb: Pick<Workbook, 'theme' | 'palette'>, color: Color | undefined): string | undefined {
  if (!color || color.auto) return undefined;
  if (color.theme !== undefined) {
    const theme = wb.theme ?? undefined;
    return tinted(schemeHex(THEME_COLORS[color.theme] ?? 'dk1', { ...(theme && { theme }) }), color.tint);
  }
  if (color.rgb) return tinted(color.rgb, color.tint);
  const { indexed } = color;
  if (indexed === undefined || indexed >= SYSTEM_TEXT) return undefined;
  return wb.palette[indexed] ?? PALETTE[indexed];
}
