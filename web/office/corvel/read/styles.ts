/*
 * Resolves the styles part into complete cell styles, partial overlays and a colour palette.
 * Number formats, fonts, fills and borders are read into lists first, because the formats refer to
 * them by id or position. Named styles come next, since each cell format takes the name of its
 * base from them. Overlays go another way: they hold just what their element states, so that the
 * cell's own style shows through elsewhere.
 */
import { parse } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import {
  type Alignment,
  type Border,
  type Edge,
  type Fill,
  type Font,
  type NamedStyle,
  type Overlay,
  PLAIN,
  type Style,
  StyleTable,
} from '../model/style.ts';
import { childOf, childrenOf, colorOf, flagOf, fontOf, numberOf } from './fonts.ts';

/**
 * The palette holds "#RRGGBB" strings and is empty when the file defines no indexed colours of its
 * own.
 */
export interface ReadStyles {
  styles: StyleTable;
  /** What rules, tables and filters lay over cells, by the file's numbers. */
  overlays: Overlay[];
  palette: string[];
}

export function readStyles(part: string | null, builtIn: Readonly<Record<number, string>>): ReadStyles {
  if (part === null) return { styles: new StyleTable(), overlays: [], palette: [] };
  const root = parse(part);
  const listOf = (name: string) => childOf(root, name)?.children ?? [];
  const codes = new Map(
    listOf('numFmts').map((format) => [numberOf(format, 'numFmtId'), format.getAttribute('formatCode') ?? 'General']),
  );
  // A code from the file wins over the built-in one with the same id, and an unknown id falls back
  // to General.
  const codeOf = (id: number) => codes.get(id) ?? builtIn[id] ?? 'General';
  const fonts = listOf('fonts').map(fontOf);
  const fills = listOf('fills').map(fillOf);
  const borders = listOf('borders').map(borderOf);

  // Takes every property from the xf itself; the base is kept as a name and nothing is merged in
  // from it. A missing index means entry 0, and an index outside its list gives the plain value.
  function styleOf(xf: XmlElement, base: string): Style {
    // Without a protection element a cell counts as locked but not hidden.
    const protection = childOf(xf, 'protection');
    return {
      font: fonts[numberOf(xf, 'fontId') ?? 0] ?? PLAIN.font,
      fill: fills[numberOf(xf, 'fillId') ?? 0] ?? PLAIN.fill,
      border: borders[numberOf(xf, 'borderId') ?? 0] ?? {},
      code: codeOf(numberOf(xf, 'numFmtId') ?? 0),
      align: alignmentOf(childOf(xf, 'alignment')),
      locked: flagOf(protection, 'locked', true),
      hidden: flagOf(protection, 'hidden'),
      quoted: flagOf(xf, 'quotePrefix'),
      base,
    };
  }

  const bases = listOf('cellStyleXfs');
  // The xfId is a position in cellStyleXfs. Entries without a name or a matching format are
  // dropped, and the id is kept so that nameOf can find the style again.
  const named = listOf('cellStyles').flatMap((entry): (NamedStyle & { id: number })[] => {
    const id = numberOf(entry, 'xfId') ?? 0;
    const [name, xf] = [entry.getAttribute('name') ?? '', bases[id]];
    return xf && name ? [{ id, name, style: styleOf(xf, name) }] : [];
  });
  const nameOf = (id: number) => named.find((entry) => entry.id === id)?.name ?? 'Normal';
  // The order and number of entries must stay as in the file, because cells refer to these formats
  // by position.
  const xfs = listOf('cellXfs').map((xf) => styleOf(xf, nameOf(numberOf(xf, 'xfId') ?? 0)));
  // Palette colours may carry alpha digits in front, so the last six are used: "ff00cc66" becomes
  // "#00CC66".
  return {
    styles: new StyleTable(xfs, { stored: xfs.length, named }),
    overlays: listOf('dxfs').map(overlayOf),
    palette: childrenOf(childOf(childOf(root, 'colors'), 'indexedColors'), 'rgbColor').map(
      (color) => `#${(color.getAttribute('rgb') ?? '').slice(-6).toUpperCase()}`,
    ),
  };
}

function fillOf(element: XmlElement): Fill {
  const gradient = childOf(element, 'gradientFill');
  if (gradient) {
    const side = (name: string) => numberOf(gradient, name) ?? 0;
    return {
      gradient: gradient.getAttribute('type') === 'path' ? 'path' : 'linear',
      degree: side('degree'),
      box: { l: side('left'), t: side('top'), r: side('right'), b: side('bottom') },
      stops: childrenOf(gradient, 'stop').flatMap((stop) => {
        // A stop whose colour cannot be read is left out instead of getting a substitute.
        const color = colorOf(childOf(stop, 'color'));
        return color ? [{ at: numberOf(stop, 'position') ?? 0, color }] : [];
      }),
    };
  }
  const pattern = childOf(element, 'patternFill');
  const [fg, bg] = [colorOf(childOf(pattern, 'fgColor')), colorOf(childOf(pattern, 'bgColor'))];
  return { pattern: pattern?.getAttribute('patternType') ?? 'none', ...(fg && { fg }), ...(bg && { bg }) };
}

function edgeOf(element: XmlElement | undefined): Edge | undefined {
  const style = element?.getAttribute('style');
  // An edge that is missing and one set to "none" both give undefined, which borderOf then
  // removes.
  if (!style || style === 'none') return undefined;
  const color = colorOf(childOf(element, 'color'));
  return { style, ...(color && { color }) };
}

function borderOf(element: XmlElement): Border {
  // The second name is tried when the first is absent, so files that write start and end instead
  // of left and right are read too.
  const edge = (name: string, other = name) => edgeOf(childOf(element, name) ?? childOf(element, other));
  const edges = {
    left: edge('left', 'start'),
    right: edge('right', 'end'),
    top: edge('top'),
    bottom: edge('bottom'),
    diagonal: edge('diagonal'),
    // Rules write the lines between the cells of their range here.
    diagonalUp: flagOf(element, 'diagonalUp') || undefined,
    diagonalDown: flagOf(element, 'diagonalDown') || undefined,
  };
  // Removes keys without a value, so a border with no lines is an empty object. Diagonal switches
  // that are off were turned into undefined above for the same reason.
  return Object.fromEntries(Object.entries(edges).filter(([, value]) => value !== undefined));
}

function alignmentOf(element: XmlElement | undefined): Alignment {
  if (!element) return {};
  const [h, v] = [element.getAttribute('horizontal'), element.getAttribute('vertical')];
  const [turn, indent, reading] = ['textRotation', 'indent', 'readingOrder'].map(
    (name) => numberOf(element, name) ?? 0,
  );
  // Defaults are left out, so "general", "bottom" and zeros read the same as missing attributes.
  // For the rotation, 45 stays 45, 135 becomes -45 and 180 becomes -90, while 255 passes
  // unchanged.
  return {
    ...(h && h !== 'general' && { h: h as NonNullable<Alignment['h']> }),
    ...(v && v !== 'bottom' && { v: v as NonNullable<Alignment['v']> }),
    ...(flagOf(element, 'wrapText') && { wrap: true }),
    ...(flagOf(element, 'shrinkToFit') && { shrink: true }),
    ...(indent && { indent }),
    // Files count downward turns from 90 on.
    ...(turn && { rotation: turn > 90 && turn !== 255 ? 90 - turn : turn }),
    ...(reading && { reading }),
  };
}

/**
 * A key is present just when its element is, which tells "leave the cell's own" apart from "set
 * this".
 */
export function overlayOf(element: XmlElement): Overlay {
  const [font, fill, border, format] = ['font', 'fill', 'border', 'numFmt'].map((name) => childOf(element, name));
  const own: Font | undefined = font && fontOf(font);
  return {
    ...(own && { font: switchedOff(own, font) }),
    ...(fill && { fill: overlayFill(fillOf(fill)) }),
    ...(border && { border: borderOf(border) }),
    ...(format && { code: format.getAttribute('formatCode') ?? 'General' }),
  };
}

/** Here a switch that is off takes the cell's own one away. */
function switchedOff(font: Font, element: XmlElement | undefined): Font {
  // An element that is present but did not switch its property on gets an explicit false: <b
  // val="0"/> gives b: false, while no <b> at all adds nothing.
  const off = (['b', 'i', 'strike'] as const).filter((name) => childOf(element, name) && !font[name]);
  return { ...font, ...Object.fromEntries(off.map((name) => [name, false])) };
}

/** Of these fills alone, a solid one has its colour in the background. */
function overlayFill(fill: Fill): Fill {
  // Fills without a pattern arrive here as "none" and count as solid when they have a colour. The
  // colour moves to fg, where cell fills keep it, so a lone bgColor becomes a solid fg. Gradients
  // and other patterns stay as they are.
  if ('gradient' in fill || !['none', 'solid'].includes(fill.pattern)) return fill;
  const color = fill.bg ?? fill.fg;
  return color ? { pattern: 'solid', fg: color } : fill;
}
