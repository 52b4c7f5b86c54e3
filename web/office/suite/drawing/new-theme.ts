/*
 * Assembles a new document's theme as one XML string from fixed templates, with the caller's
 * colours laid over the defaults. The fill, line and effect templates name no colour of the theme
 * but the placeholder `phClr`, so one list of styles serves whatever colour a style is applied
 * with.
 */
import { NS } from '../package/namespaces.ts';
import { XML_DECLARATION } from '../package/relationships.ts';

/** The colours and fonts of a document that was made from nothing, shared by all three apps. */
const COLORS = {
  dk1: '1F2933',
  lt1: 'FFFFFF',
  dk2: '24425C',
  lt2: 'EEF2F6',
  accent1: '2F6FB0',
  accent2: 'E07A3F',
  accent3: '3E9B7C',
  accent4: 'D9A441',
  accent5: '7B68B5',
  accent6: 'C2556B',
  hlink: '2563B0',
  folHlink: '7B5AA6',
};

const FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
const FLAT = '<a:effectStyle><a:effectLst/></a:effectStyle>';
/**
 * Lengths are in EMU, 12700 to a point: a blur of 4.5 pt, 1.5 pt straight down, in black at 45%
 * opacity.
 */
const RAISED =
  '<a:effectStyle><a:effectLst><a:outerShdw blurRad="57150" dist="19050" dir="5400000" algn="ctr" rotWithShape="0"><a:srgbClr val="000000"><a:alpha val="45000"/></a:srgbClr></a:outerShdw></a:effectLst></a:effectStyle>';

/**
 * Shares are in 1/1000 of a percent, so 80000 is 80%; the angle 5400000 is 90 degrees, from top to
 * bottom.
 */
const soft = (light: number, dark: number): string =>
  `<a:gradFill rotWithShape="1"><a:gsLst><a:gs pos="0"><a:schemeClr val="phClr"><a:tint val="${light}"/></a:schemeClr></a:gs><a:gs pos="100000"><a:schemeClr val="phClr"><a:shade val="${dark}"/></a:schemeClr></a:gs></a:gsLst><a:lin ang="5400000" scaled="0"/></a:gradFill>`;

/**
 * Width in EMU: 9525 is 0.75 pt.
 */
const line = (width: number): string =>
  `<a:ln w="${width}" cap="flat" cmpd="sng" algn="ctr">${FILL}<a:prstDash val="solid"/></a:ln>`;

const face = (name: string): string =>
  `<a:${name}><a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/></a:${name}>`;

/** The theme part of a new document. `colors` are six digits by name, where it has others. */
export function themeXml(colors: Partial<typeof COLORS> = {}): string {
  // Overridden names keep their place from `COLORS`, and the scheme's elements must stand in that
  // order.
  const scheme = Object.entries({ ...COLORS, ...colors }).map(
    ([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`,
  );
  // Styles pick entries by position, so reordering a list changes how objects look.
  const styles = [
    `<a:fillStyleLst>${FILL}${soft(80000, 96000)}${soft(94000, 88000)}</a:fillStyleLst>`,
    `<a:lnStyleLst>${line(9525)}${line(15875)}${line(22225)}</a:lnStyleLst>`,
    `<a:effectStyleLst>${FLAT}${FLAT}${RAISED}</a:effectStyleLst>`,
    `<a:bgFillStyleLst>${FILL}${soft(94000, 96000)}${soft(88000, 90000)}</a:bgFillStyleLst>`,
  ];
  return `${XML_DECLARATION}<a:theme xmlns:a="${NS.a}" name="Clear"><a:themeElements><a:clrScheme name="Clear">${scheme.join('')}</a:clrScheme><a:fontScheme name="Clear">${face('majorFont')}${face('minorFont')}</a:fontScheme><a:fmtScheme name="Clear">${styles.join('')}</a:fmtScheme></a:themeElements></a:theme>`;
}
