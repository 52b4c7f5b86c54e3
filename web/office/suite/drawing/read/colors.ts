/*
 * Turns DrawingML colour elements into a hex string and an opacity, and keeps a theme colour's
 * name and changes beside them. `colorOf` finds the colour element inside its parent and `color`
 * reads it: `base` gives the starting colour, then the element's children alter it. The stored
 * `ref` lets `shownColor` work the colour out again under another theme, so `c` and `ref` must
 * describe the same result.
 */
import { clamp } from '../../../../../src/common/clamp.ts';
import { applyMods, type ColorModifier, hslToRgb, rgbToHex } from '../../core/color.ts';
import { PRESET } from '../../core/preset-colors.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import type { Color, ColorRef, DrawingContext } from '../model.ts';
import { at, kidOf, num, SHARE } from './elements.ts';

/** The colours of documents without a theme. */
export const DEFAULT_THEME: Readonly<Record<string, string>> = {
  dk1: '#000000',
  lt1: '#FFFFFF',
  dk2: '#1F497D',
  lt2: '#EEECE1',
  accent1: '#4F81BD',
  accent2: '#C0504D',
  accent3: '#9BBB59',
  accent4: '#8064A2',
  accent5: '#4BACC6',
  accent6: '#F79646',
  hlink: '#0000FF',
  folHlink: '#800080',
};

/**
 * `schemeHex` tries a name as it stands before it looks here, so a theme with its own `tx1` entry
 * wins over `dk1`.
 */
const ALIASES: Readonly<Record<string, string>> = {
  tx1: 'dk1',
  dark1: 'dk1',
  text1: 'dk1',
  bg1: 'lt1',
  light1: 'lt1',
  background1: 'lt1',
  tx2: 'dk2',
  dark2: 'dk2',
  text2: 'dk2',
  bg2: 'lt2',
  light2: 'lt2',
  background2: 'lt2',
  hyperlink: 'hlink',
  followedHyperlink: 'folHlink',
};

const SYSTEM: Readonly<Record<string, string>> = {
  window: '#FFFFFF',
  btnFace: '#ECE9D8',
  highlight: '#316AC5',
  highlightText: '#FFFFFF',
  grayText: '#808080',
  menu: '#FFFFFF',
};

/**
 * Keep these names in step with the cases of `base`: `colorEl` passes over an element that is
 * missing here.
 */
const COLORS = new Set(['srgbClr', 'schemeClr', 'sysClr', 'prstClr', 'scrgbClr', 'hslClr']);
const OPACITY = new Set(['alpha', 'alphaMod', 'alphaOff']);

export const colorEl = (element: XmlElement | null | undefined): XmlElement | null => kidOf(element, COLORS);

/** A theme's colour by its name. A page that maps names for itself has them among its colours. */
export function schemeHex(name: string, context?: Pick<DrawingContext, 'theme'>): string {
  const key = ALIASES[name] ?? name;
  const colors = context?.theme?.colors;
  return colors?.[name] ?? colors?.[key] ?? DEFAULT_THEME[key] ?? '#000000';
}

/** A stored colour as it shows under a theme, which may have changed since it was read. */
export function shownColor({ c, ref }: { c: string; ref?: ColorRef }, context?: Pick<DrawingContext, 'theme'>): string {
  return ref ? applyMods(schemeHex(ref.scheme, context), ref.mods) : c;
}

/**
 * Takes linear light in 100,000ths to the sRGB scale of 0 to 255: 50000 gives about 187.5.
 * Negative values stay on the straight branch, since a fractional power of them would be NaN.
 */
function linear(value: number): number {
  const share = value / SHARE;
  return 255 * (share <= 0.0031308 ? 12.92 * share : 1.055 * share ** (1 / 2.4) - 0.055);
}

/** The colour before its changes; a theme's colour also by its name. */
function base(element: XmlElement, context?: DrawingContext): { c: string; ref?: ColorRef } | null {
  const val = at(element, 'val') ?? '';
  switch (element.localName) {
    case 'srgbClr':
      return { c: `#${(val || '000000').toUpperCase()}` };
    case 'schemeClr':
      // A placeholder takes the colour that `styleRefs` put into the context, along with its theme
      // reference if it has one.
      if (val !== 'phClr') return { c: schemeHex(val, context), ref: { scheme: val } };
      return { c: context?.phClr ?? '#000000', ...(context?.phRef && { ref: context.phRef }) };
    case 'sysClr': {
      // The colour last saved in the file goes before the table; a name in neither becomes black.
      const last = at(element, 'lastClr');
      return { c: last ? `#${last.toUpperCase()}` : (SYSTEM[val] ?? '#000000') };
    }
    case 'prstClr':
      return { c: PRESET[val] ?? '#000000' };
    case 'scrgbClr':
      return {
        c: rgbToHex(...(['r', 'g', 'b'].map((name) => linear(num(element, name, 0))) as [number, number, number])),
      };
    case 'hslClr': {
      const [hue, sat, lum] = [num(element, 'hue', 0), num(element, 'sat', 0), num(element, 'lum', 0)];
      return { c: rgbToHex(...hslToRgb(hue / (360 * 60_000), sat / SHARE, lum / SHARE)) };
    }
    default:
      return null;
  }
}

/** A colour element's colour and opacity; null for any other element. */
export function color(element: XmlElement | null | undefined, context?: DrawingContext): Color | null {
  const start = element && base(element, context);
  if (!start) return null;
  const mods: ColorModifier[] = [];
  let a = 1;
  // Opacity changes apply in document order: `alpha` 50000 and then `alphaMod` 50000 give 0.25,
  // the other way round 0.5.
  for (const change of element.children) {
    const val = num(change, 'val', 0);
    const { localName: name } = change;
    if (name === 'alpha') a = val / SHARE;
    else if (name === 'alphaMod') a *= val / SHARE;
    else if (name === 'alphaOff') a += val / SHARE;
    if (!OPACITY.has(name)) mods.push({ name, val });
  }
  const { ref } = start;
  // A placeholder's `c` already contains the changes of its `ref`, so only the new ones are
  // applied to it. The stored list needs both, inherited ones first, because `shownColor` starts
  // again from the bare theme colour.
  const allMods = [...(ref?.mods ?? []), ...mods];
  return {
    c: applyMods(start.c, mods),
    a: clamp(a, 0, 1),
    ...(ref && { ref: { scheme: ref.scheme, ...(allMods.length > 0 && { mods: allMods }) } }),
  };
}

export function colorOf(element: XmlElement | null | undefined, context?: DrawingContext): Color | null {
  return color(colorEl(element), context);
}
