import { luma } from '../../suite/core/color.ts';
import { hexOf } from '../model/colors.ts';
import type { Border, Edge, Fill, Font, Overlay, Style } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';
import { fontCss, fontFamily } from './fonts.ts';

/** An edge as it is drawn. */
export interface Line {
  color: string;
  style: string;
  /** 1 is a hair's breadth, 3 a thick or a double line. */
  width: number;
}

/** A cell's format with everything looked up that painting needs. */
export interface Look {
  style: Style;
  family: string;
  font: Font;
  color: string;
  code: string;
  fill: Fill | null;
  /** Of a plain fill. */
  background: string | null;
  left: Line | null;
  right: Line | null;
  top: Line | null;
  bottom: Line | null;
  diagonal: Line | null;
  /** The font's CSS for the scale that it was last asked for. */
  css?: { scale: number; text: string };
}

/** The CSS of a look's font, which is put together once. */
export function cssOf(look: Look, scale: number): string {
  if (look.css?.scale !== scale) look.css = { scale, text: fontCss(look.family, look.font, scale) };
  return look.css.text;
}

const WIDTHS: Readonly<Record<string, number>> = {
  medium: 2,
  mediumDashed: 2,
  mediumDashDot: 2,
  mediumDashDotDot: 2,
  slantDashDot: 2,
  thick: 3,
  double: 3,
};

/** The formats of a workbook as they are painted, each worked out once. */
export class Looks {
  private readonly wb: Workbook;
  private readonly plain: (Look | undefined)[] = [];
  private readonly overlaid = new Map<string, Look>();
  private readonly overlays = new Map<Overlay, number>();

  constructor(wb: Workbook) {
    this.wb = wb;
  }

  of(number: number): Look {
    const known = this.plain[number];
    if (known) return known;
    const look = this.lookOf(this.wb.styles.get(number), []);
    this.plain[number] = look;
    return look;
  }

  /** With what tables and rules lay over it; the last one wins. */
  with(number: number, overlays: readonly Overlay[]): Look {
    if (overlays.length === 0) return this.of(number);
    const key = [number, ...overlays.map((overlay) => this.numberOf(overlay))].join();
    const known = this.overlaid.get(key);
    if (known) return known;
    const look = this.lookOf(this.wb.styles.get(number), overlays);
    this.overlaid.set(key, look);
    return look;
  }

  private numberOf(overlay: Overlay): number {
    const known = this.overlays.get(overlay) ?? this.overlays.size;
    this.overlays.set(overlay, known);
    return known;
  }

  private lookOf(style: Style, overlays: readonly Overlay[]): Look {
    const { wb } = this;
    const font: Font = Object.assign({}, style.font, ...overlays.map((overlay) => overlay.font));
    const border: Border = Object.assign({}, style.border, ...overlays.map((overlay) => overlay.border));
    const fill = overlays.findLast((overlay) => overlay.fill)?.fill ?? style.fill;
    const code = overlays.findLast((overlay) => overlay.code !== undefined)?.code ?? style.code;
    const isFilled = !('pattern' in fill) || fill.pattern !== 'none';
    const background = 'pattern' in fill && fill.pattern === 'solid' ? (hexOf(wb, fill.fg) ?? '#FFFFFF') : null;
    const line = (edge: Edge | undefined): Line | null =>
      (edge && { color: hexOf(wb, edge.color) ?? '#000000', style: edge.style, width: WIDTHS[edge.style] ?? 1 }) ||
      null;
    return {
      style,
      family: fontFamily(wb, font),
      font,
      // A colour left to the system shows on whatever lies behind it.
      color:
        hexOf(wb, font.color) ?? (background && luma(background) < 0.35 && font.color?.auto ? '#FFFFFF' : '#000000'),
      code,
      fill: isFilled ? fill : null,
      background,
      left: line(border.left),
      right: line(border.right),
      top: line(border.top),
      bottom: line(border.bottom),
      diagonal: border.diagonalUp || border.diagonalDown ? line(border.diagonal) : null,
    };
  }
}
