/** Colours of the small full-colour icons. */
export const PALETTE = {
  B: '#1d4f9e',
  B2: '#3a74d6',
  LB: '#cfe0fb',
  Y: '#f5c842',
  YD: '#9a7a12',
  R: '#d33a2c',
  G: '#2f9a3a',
  K: '#333',
  GR: '#6b6b6b',
} as const;

const { B, K } = PALETTE;
/**
 * Shared by pages and, as the default, by the frames of grids, so that both look alike.
 */
const PAGE_EDGE = '#5a6f8f';

/** A page with a folded corner. */
function page(x: number, y: number, w: number, h: number, fill = '#fff'): string {
  // The half unit centres a stroke one unit wide inside a grid square, which keeps straight edges
  // sharp at 16 pixels. The corner takes 3 units, so `w` and `h` have to be larger than 3.
  const outline = `M${x + 0.5} ${y + 0.5}h${w - 3}l3 3v${h - 3}h${-w}z`;
  // Starts where the top edge stops, at x + 0.5 + w - 3, and ends on the right edge.
  const fold = `M${x + w - 2.5} ${y + 0.5}v3h3`;
  return `<path d="${outline}" fill="${fill}" stroke="${PAGE_EDGE}"/><path d="${fold}" fill="#dfe8f5" stroke="${PAGE_EDGE}"/>`;
}

/**
 * `y` is the baseline. `text` enters the markup as it stands, so special characters have to come
 * as entities.
 */
function txt(x: number, y: number, text: string, size: number, fill: string = K, weight = 'bold', style = ''): string {
  const slant = style && ` font-style="${style}"`;
  return `<text x="${x}" y="${y}" font-size="${size}" font-family="Arial,Helvetica,sans-serif" font-weight="${weight}"${slant} fill="${fill}">${text}</text>`;
}

/** Strokes below one another, each as long as `length` says. */
function lines(
  x: number,
  y: number,
  length: number | ((i: number) => number),
  count: number,
  gap: number,
  color: string = K,
): string {
  const strokes = Array.from({ length: count }, (_, i) => {
    const across = typeof length === 'function' ? length(i) : length;
    // With `y` 5 and a gap of 2 the strokes lie at 5.5, 7.5 and 9.5.
    return `M${x} ${y + i * gap + 0.5}h${across}`;
  });
  return `<path d="${strokes.join('')}" stroke="${color}" fill="none"/>`;
}

/**
 * No head is added: `d` has to draw it too.
 */
function arrow(d: string, color: string = B): string {
  return `<path d="${d}" fill="none" stroke="${color}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"/>`;
}

function cellGrid(x: number, y: number, w: number, h: number, rows: number, cols: number, stroke = PAGE_EDGE): string {
  // One divider fewer than rows: for `y` 2, `h` 11 and 3 rows they lie at about 6.17 and 9.83.
  const across = Array.from({ length: rows - 1 }, (_, i) => `M${x + 0.5} ${y + 0.5 + (h * (i + 1)) / rows}h${w}`);
  const down = Array.from({ length: cols - 1 }, (_, i) => `M${x + 0.5 + (w * (i + 1)) / cols} ${y + 0.5}v${h}`);
  const frame = `<rect x="${x + 0.5}" y="${y + 0.5}" width="${w}" height="${h}" fill="#fff" stroke="${stroke}"/>`;
  // The frame is filled with white, so it has to come before the dividers.
  return `${frame}<path d="${[...across, ...down].join('')}" stroke="#9fb0cc" fill="none"/>`;
}

/** What the colour icons are drawn with, on a grid of 16 units. */
export const kit = {
  ...PALETTE,
  page,
  txt,
  lines,
  arrow,
  cellGrid,
  /** A page with something on it. */
  pg: (inner = ''): string => page(2, 1, 12, 14) + inner,
  /** Lines of text. */
  tl: (x: number, y: number, length: number | ((i: number) => number), count: number, gap: number): string =>
    lines(x, y, length, count, gap, '#7a8aa6'),
};
