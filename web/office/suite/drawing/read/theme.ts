/*
 * Reads a theme's colours, fonts and format lists, and can rename the colours for a page with its
 * own colour map. The format lists stay XML elements in their order, while colours are resolved at
 * once and filed under their element names.
 */
import type { XmlElement } from '../../package/xml-tree.ts';
import type { Theme, ThemeFonts } from '../model.ts';
import { colorOf } from './colors.ts';
import { at, kid, path } from './elements.ts';

function fonts(element: XmlElement | null): ThemeFonts {
  // An empty typeface counts as missing, so Latin fonts then fall back to Calibri and East Asian
  // ones are left out.
  const face = (set: string, script: string) => at(path(element, set, script), 'typeface') || undefined;
  const [majorEA, minorEA] = [face('majorFont', 'ea'), face('minorFont', 'ea')];
  return {
    major: face('majorFont', 'latin') ?? 'Calibri',
    minor: face('minorFont', 'latin') ?? 'Calibri',
    ...(majorEA && { majorEA }),
    ...(minorEA && { minorEA }),
  };
}

/** A document's theme, from the root of its part. */
export function readTheme(root: XmlElement): Theme {
  const elements = kid(root, 'themeElements') ?? root;
  const formats = kid(elements, 'fmtScheme');
  const list = (name: string) => kid(formats, name)?.children ?? [];
  const colors = (kid(elements, 'clrScheme')?.children ?? []).flatMap((entry) => {
    const color = colorOf(entry);
    return color ? [[entry.localName, color.c] as const] : [];
  });
  return {
    colors: Object.fromEntries(colors),
    fonts: fonts(kid(elements, 'fontScheme')),
    styles: {
      fills: list('fillStyleLst'),
      backgrounds: list('bgFillStyleLst'),
      lines: list('lnStyleLst'),
      effects: list('effectStyleLst'),
    },
  };
}

/** The theme as a page sees it that maps names for itself: a dark master's "bg1" may be the theme's "dk1". */
export function mapTheme(theme: Theme, clrMap: XmlElement | null | undefined): Theme {
  const mapped = (clrMap?.attributes ?? []).flatMap(({ localName, value }) => {
    // The lookup goes to the unmapped theme, so entries can't chain: bg1="dk1" and tx1="lt1" swap
    // cleanly. Names without a colour are skipped.
    const color = theme.colors[value];
    return color ? [[localName, color] as const] : [];
  });
  return mapped.length > 0 ? { ...theme, colors: { ...theme.colors, ...Object.fromEntries(mapped) } } : theme;
}
