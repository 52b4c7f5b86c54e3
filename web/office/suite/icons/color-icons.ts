/*
 * Builds the small full-colour drawings for commands as strings of SVG elements, put together once
 * when the module loads. The shapes come from kit and from three helpers here, and larger ones,
 * such as the grid or the letter, are constants that several icons reuse. SVG paints in document
 * order, so later parts of a string cover earlier ones. The strings have no svg element of their
 * own: `icons.get` wraps them in one whose viewBox is 16 units wide and high. The fill of
 * `tabColor` is left to the CSS variable --icon-swatch, with a blue where that is not set.
 */
import { kit } from './kit.ts';

const { B, B2, LB, Y, YD, R, G, K, GR, pg, tl, txt, lines, arrow, cellGrid, page } = kit;

/**
 * Takes coordinates as they are, while kit's `page` and `cellGrid` add half a unit. A fill that
 * has to sit inside such a frame therefore starts one unit further in than the number given to the
 * grid.
 */
const box = (x: number, y: number, w: number, h: number, fill: string, stroke = 'none') =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" fill="${fill}" stroke="${stroke}"/>`;
/**
 * `d` may hold several separate strokes. Without a fill, open shapes such as the chart's axes stay
 * plain lines.
 */
const line = (d: string, color: string, width = 1) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${width}"/>`;
const dot = (x: number, y: number, r: number, fill: string) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/>`;

/**
 * The frame runs from 1.5 to 14.5 across and from 2.5 to 13.5 down; icons that mark a cell place
 * their boxes by these numbers.
 */
const sheet = cellGrid(1, 2, 13, 11, 3, 3);
/**
 * The callback gets the line's number from 0, so the strokes at 5.5, 7.5 and 9.5 are 6, 6 and 4
 * long, and the last looks like the end of a paragraph.
 */
const letter = page(1, 1, 10, 12) + tl(3, 5, (i) => (i === 2 ? 4 : 6), 3, 2);
/**
 * The first divider lies at 2.5 + 11 / 4 = 5.25, so the band from 3 to 5 stays in the top row. It
 * has to follow the grid, whose white frame would hide it.
 */
const table = cellGrid(1, 2, 13, 11, 4, 3) + box(2, 3, 12, 2, LB);
/**
 * The top and height of each bar add up to 13 (8 + 5, 5 + 8, 3 + 10), the upper edge of the axis
 * stroke centred on 13.5. Change both numbers together.
 */
const chart = `${line('M2.5 1.5v12h12', '#556')}${box(4, 8, 2, 5, B2)}${box(7.5, 5, 2, 8, G)}${box(11, 3, 2, 10, Y)}`;
/**
 * The `caption` icon cuts this frame short by replacing its height of 11 in the finished string.
 * With another height here the replacement finds nothing and the frame keeps its full size.
 */
const picture = `${box(1.5, 2.5, 13, 11, '#dff0ff', '#556')}${dot(5, 6, 1.4, Y)}<path d="m2 13 4.5-5 3 3 2-2 3 4z" fill="${G}"/>`;
const person = `${dot(8, 4.5, 2.5, Y)}<path d="M3 14c0-6 10-6 10 0z" fill="${B2}"/>`;
/**
 * The connectors meet the boxes at their edges: down from 4.5, the bottom of the upper box, to a
 * bar at 7.5 that runs from x 4 to 12, the middles of the lower boxes.
 */
const diagram = `${box(5.5, 1.5, 5, 3, LB, B)}${box(1.5, 10.5, 5, 3, LB, B)}${box(9.5, 10.5, 5, 3, LB, B)}${line('M8 4.5v3M4 10.5v-3h8v3', B)}`;
/**
 * Each strip is a single stroke, at 4.5 and at 11.5, so the gap of 1 has no effect.
 */
const movie = `${box(1.5, 3.5, 13, 9, '#445', '#223')}${lines(3, 4, 10, 1, 1, '#fff')}${lines(3, 11, 10, 1, 1, '#fff')}<path d="m6.5 6 4 2-4 2z" fill="#fff"/>`;
/**
 * `back` turns the arrow and nothing else. The caller gives the numbers as before and after, so
 * `incDecimal` passes .0 and then .00.
 */
const decimals = (from: string, to: string, back: boolean) =>
  txt(1, 6.5, from, 6.5) + txt(5, 14.5, to, 6.5) + arrow(back ? 'M14 4H9m2-2L9 4l2 2' : 'M9 4h5m-2-2 2 2-2 2');

/** The sides of a cell that a border command draws, on the faint outline of the others. */
function borders(d: string): string {
  // Runs from 2.5 to 13.5 with its cross at 8; callers use the same box for their strokes. A thick
  // bottom, 2 wide and centred on 13, covers 12 to 14 and so hides the dashes there.
  const rest = `<path d="M2.5 2.5h11v11h-11zM8 2.5v11M2.5 8h11" fill="none" stroke="#b8c2d2" stroke-dasharray="1 1"/>`;
  // The outline goes first so that the solid strokes paint over it.
  return rest + d;
}

/** Icons for the commands that no line icon serves. */
export const COLOR_ICONS: Record<string, string> = {
  showDocText: pg(tl(4, 5, 8, 4, 2) + line('M3 10.5h10', B2)),
  footnote: pg(
    txt(4, 7, 'ab', 5.5, GR, 'normal') + txt(10, 5.5, '1', 4.5, B) + line('M4 10.5h5', K) + txt(4, 14, '1', 3.5, B),
  ),
  tableAutoFormat: `${table}${arrow('m8 14 5-6', YD)}<path d="m12 6 .8 1.7 1.7.8-1.7.8L12 11l-.8-1.7-1.7-.8 1.7-.8z" fill="${Y}" stroke="${YD}" stroke-width=".5"/>`,
  labels: `${box(1.5, 2.5, 6, 4, '#fff', '#556')}${box(8.5, 2.5, 6, 4, '#fff', '#556')}${box(1.5, 8.5, 6, 4, '#fff', '#556')}${box(8.5, 8.5, 6, 4, LB, '#556')}`,
  mmAddress: letter + box(3, 4, 5, 3, LB, B),
  mmGreeting: letter + txt(6, 14, 'Hi', 7, B),
  mmField: letter + txt(4, 14.5, '«»', 9, B),
  mmView: letter + txt(6, 14.5, 'AB', 6.5, G),
  mmMergeNew: `${page(1, 1, 8, 10)}${page(6, 4, 8, 10)}${arrow('M2 13h3m-1.5-1.5L5 13l-1.5 1.5', G)}`,
  mmMergePrint: `${page(3, 1, 8, 6)}${box(1.5, 7.5, 13, 5, '#dde3ec', '#556')}${box(4.5, 10.5, 7, 4, '#fff', '#556')}${dot(12.5, 9.2, 0.8, G)}`,
  sample: pg(box(4, 5, 8, 3, LB) + tl(4, 9, 8, 2, 2)),
  onePage: pg(tl(5, 5, 6, 4, 2)),
  multiPage: `${box(1.5, 2.5, 5, 5, '#fff', '#556')}${box(9.5, 2.5, 5, 5, '#fff', '#556')}${box(1.5, 9.5, 5, 5, '#fff', '#556')}${box(9.5, 9.5, 5, 5, '#fff', '#556')}`,
  currency: `${dot(8, 8, 6.5, Y)}${txt(5.6, 11.6, '$', 9.5, '#6a4f00')}`,
  comma: txt(1, 11, '000', 8) + txt(12, 13, ',', 11, B),
  incDecimal: decimals('.0', '.00', false),
  decDecimal: decimals('.00', '.0', true),
  formatCells: `${sheet}${box(5.5, 6, 4, 3.6, Y)}${line('m8 14 5-5 1.5 1.5-5 5H8z', B)}`,
  tracePrec: `${sheet}${dot(3.5, 4, 1.3, B2)}${arrow('m4.5 5 6 5m-2.8 0h2.8V7')}`,
  traceDep: `${sheet}${dot(11.5, 11, 1.3, B2)}${arrow('m10.5 10-6-5m2.8 0H4.5v3')}`,
  traceError: `${sheet}<path d="m8 5 5 9H3z" fill="${Y}" stroke="${YD}"/>${txt(7, 13, '!', 7, '#333')}`,
  textToCols: txt(1, 7, 'a,b', 7) + cellGrid(1, 9, 13, 5, 1, 2) + arrow('M12 3v4m-1.5-1.5L12 7l1.5-1.5'),
  subtotal: `${sheet}${box(2, 10, 12, 3, LB)}${txt(5.5, 13.5, 'Σ', 7, B)}`,
  nameBox: `${box(1.5, 4.5, 13, 7, '#fff', '#556')}${txt(3, 10.3, 'A1', 6.5, B)}${line('m10.5 7 1.5 1.8L13.5 7', K)}`,
  tabColor: `${line('M1 10.5h14', '#556')}<path d="M3.5 10.5 5 14.5h6l1.5-4z" fill="var(--icon-swatch,#3a6ad6)" stroke="#556"/>${cellGrid(1, 1, 13, 8, 2, 3)}`,
  bordersBottomDouble: borders(line('M2.5 11.5h11M2.5 13.5h11', K)),
  bordersThickBottom: borders(line('M2.5 13h11', K, 2)),
  bordersTopBottom: borders(line('M2.5 2.5h11M2.5 13.5h11', K)),
  bordersTopThickBottom: borders(line('M2.5 2.5h11', K) + line('M2.5 13h11', K, 2)),
  bordersTopDoubleBottom: borders(line('M2.5 2.5h11M2.5 11.5h11M2.5 13.5h11', K)),
  bordersThickBox: borders(line('M3 3h10v10H3z', K, 2)),
  drawBorder: `${line('M1.5 1.5h9v9h-9z', K)}${line('m7 13 6-6 1.5 1.5-6 6H7z', B)}`,
  orientation: `<g transform="rotate(-45 7 10)">${txt(1, 12, 'ab', 8)}</g>${arrow('M6 14.5h7m-2-2 2 2-2 1', B2)}`,
  crossRef: pg(box(4, 4, 8, 2, LB) + tl(4, 8, 8, 1, 2)) + arrow('M12 12c0 2-5 2-5-1m-1.6 1.4L7 11l1.4 1.6'),
  field: txt(0.5, 11, '{a}', 10, B),
  object: `${box(1.5, 4.5, 8, 8, LB, B)}${dot(10.5, 5.5, 4, Y)}`,
  watermark: pg(`<g transform="rotate(-45 8 9)">${txt(2.6, 11, 'ABC', 5, '#b9c6dd')}</g>`),
  hyphenation: txt(0, 7, 'ab-', 7.5) + txt(0, 15, 'cd', 7.5),
  tabStops: `${line('M1 12.5h14M2.5 12.5v-2M5.5 12.5v-1M8.5 12.5v-2M11.5 12.5v-1M14 12.5v-2', '#556')}${line('M6 3v5h5', B, 1.6)}`,
  endnote: pg(tl(4, 4, 8, 2, 2) + txt(4, 14, 'i', 6, B) + tl(7, 12, 5, 1, 2)),
  caption: `${picture.replace('height="11"', 'height="7"')}${box(1, 10, 14, 5, '#fff')}${tl(3, 12, 10, 1, 2)}`,
  thesaurus: `<path d="M2 2.5h10a1.5 1.5 0 0 1 1.5 1.5v10H3.5A1.5 1.5 0 0 1 2 12.5z" fill="${B2}" stroke="${B}"/>${txt(4, 10.5, 'Aa', 6, '#fff')}`,
  headingRows: `${cellGrid(1, 2, 13, 11, 4, 3)}${box(2, 3, 12, 2.3, B2)}`,
  splitTable: `${cellGrid(1, 1, 13, 5, 2, 3)}${cellGrid(1, 9, 13, 5, 2, 3)}${line('M0 7.5h16', R)}`,
  autofit: `${cellGrid(3, 2, 9, 11, 3, 2)}${arrow('M2.5 7.5H.8m0 0L2 6.3M.8 7.5 2 8.7M13.5 7.5h1.7m0 0L14 6.3m1.2 1.2L14 8.7')}`,
  condFormat: `${sheet}${box(2, 3, 4, 3, '#f6b3ab')}${box(6, 6.6, 4, 3, '#fbe39a')}${box(10, 10.3, 4, 3, '#a9dcae')}`,
  tableToText:
    cellGrid(1, 1, 8, 6, 2, 2) + arrow('M11 3v5m-1.6-1.6L11 8l1.6-1.6') + tl(2, 10, (i) => (i ? 8 : 12), 2, 3),
  ct_table: table,
  ct_chart: chart,
  ct_clipart: person,
  ct_picture: picture,
  ct_diagram: diagram,
  ct_media: movie,
};
