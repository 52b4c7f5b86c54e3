/*
 * Composes coloured glyphs as SVG strings on a 20-unit grid. A symbol helper makes the white
 * shapes, then `page` or `tile` sets them after its coloured ground, since later shapes paint over
 * earlier ones. `mark` gives the root no fill or stroke, so each shape has to bring its own.
 */
import { mark } from './svg.ts';

/**
 * Has to be passed to every `mark` call here, because the default of 24 would shrink the drawing
 * into the upper left corner.
 */
const GRID = 20;

/**
 * The body's corner is cut from (12, 1.5) to (17, 6.5), and the fold is drawn into that gap.
 * Symbols belong below it, centred on x 10.
 */
const page = (colour: string, fold: string, symbol: string) =>
  mark(
    `<path d="M5 1.5h7l5 5v10a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-13a2 2 0 0 1 2-2z" fill="${colour}"/>` +
      `<path d="m12 1.5 5 5h-3.6A1.4 1.4 0 0 1 12 5.1z" fill="${fold}"/>${symbol}`,
    GRID,
  );

const tile = (colour: string, symbol: string) =>
  mark(`<rect x="2.1" y="2.1" width="15.8" height="15.8" rx="4.2" fill="${colour}"/>${symbol}`, GRID);

/**
 * Centred across by the anchor, but `baseline` is where the letters stand, so a larger size needs
 * a lower baseline. The text is inserted unescaped and must hold no markup.
 */
const letters = (text: string, size: number, baseline: number, spacing = 0) =>
  `<text x="10" y="${baseline}" fill="#fff" font-family="system-ui,sans-serif" font-size="${size}" font-weight="700" letter-spacing="${spacing}" text-anchor="middle">${text}</text>`;

/**
 * Without the explicit `fill="none"` SVG would fill the shape with black.
 */
const outline = (d: string, width = 1.1) =>
  `<path d="${d}" fill="none" stroke="#fff" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

const solid = (d: string) => `<path d="${d}" fill="#fff"/>`;

/**
 * A radius of half the height rounds the ends fully: 1.4 high with 0.7 is a pill, 2.6 square with
 * 1.3 a circle.
 */
const block = (x: number, y: number, width: number, height: number, radius: number) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="#fff"/>`;

const BRACKETS = outline('M8.3 9.6 6 12l2.3 2.4M11.7 9.6 14 12l-2.3 2.4', 1.3);

/** The coloured glyphs of knowledge entries and office documents. */
export const TYPE_GLYPHS = {
  typeMd: tile('#2CC8AE', letters('M', 11, 14)),
  typePdf: page('#F04438', '#F7A39A', letters('PDF', 6.2, 14.4, -0.15)),
  typeDoc: page('#2B579A', '#7EADD6', letters('W', 10.5, 15.6)),
  typeXls: page(
    '#21A366',
    '#8ED4B3',
    outline('M5.8 8.7h8.4v6.9H5.8zM5.8 11h8.4M5.8 13.3h8.4M8.6 8.7v6.9M11.4 8.7v6.9', 0.9),
  ),
  typePpt: page('#E06A2C', '#F3B08A', outline('M6 8.7h8v5H6zM10 13.7v2.2M8 15.9h4')),
  typeTxt: page(
    '#5C6BC0',
    '#C5CAE9',
    block(6, 8.6, 8, 1.4, 0.7) + block(6, 11.3, 8, 1.4, 0.7) + block(6, 14, 5, 1.4, 0.7),
  ),
  typeHtml: page('#E34F26', '#F4B09A', BRACKETS),
  typeZip: page('#8A8178', '#C9C2BA', [7.8, 10.7, 13.6].map((y) => block(8.6, y, 2.8, 2, 0.5)).join('')),
  typeCode: page('#12A36A', '#8ED4B4', BRACKETS),
  typeImg: page('#3B9EFF', '#A9D0FF', block(6, 7.6, 2.6, 2.6, 1.3) + solid('m5.3 15.8 3-3.8 1.7 1.9 2-3.1 2.9 5z')),
  typeAudio: tile('#E255A1', block(6.4, 10.6, 4.2, 3.8, 1.9) + outline('M10 12.4V5.9l3 1.3', 1.3)),
  typeVideo: tile('#7C3AED', solid('M8 6.5v7l5.8-3.5z')),
  typeLink: page(
    '#3B9EFF',
    '#A9D0FF',
    outline('M9 9.8H7.7a2.2 2.2 0 0 0 0 4.4H9M11 9.8h1.3a2.2 2.2 0 0 1 0 4.4H11M8.3 12h3.4'),
  ),
  typeGongwen: page('#D14343', '#EFA3A3', outline('M6.5 9.3h7M6.5 12h7M6.5 14.7h4', 1.25)),
  typeFolder: mark(
    '<path d="M1.5 5a2 2 0 0 1 2-2h3.9l2 2h7.1a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2z" fill="#4C9AFF"/>' +
      '<path d="M1.5 7h17v1.5h-17z" fill="#7CB6FF"/>',
    GRID,
  ),
  typeCanvas: tile('#4C86C9', block(5.6, 6.6, 8.8, 6.8, 1.6)),
};
