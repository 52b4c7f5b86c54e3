/*
 * Turns XML elements into the model's colours and fonts, on top of a few lookups that other
 * readers import too. The lookups accept a missing element and answer with undefined, an empty
 * list or a fallback, so callers can chain them without checks. They compare local names of direct
 * children, so a namespace prefix makes no difference.
 */
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { Color, Font } from '../model/style.ts';

export const childOf = (element: XmlElement | null | undefined, name: string): XmlElement | undefined =>
  element?.children.find(({ localName }) => localName === name);

export const childrenOf = (element: XmlElement | null | undefined, name: string): XmlElement[] =>
  element?.children.filter(({ localName }) => localName === name) ?? [];

/**
 * `Number('')` is 0, so an empty or missing attribute has to be caught by its text, or it would
 * pass for a real zero.
 */
export function numberOf(element: XmlElement | null | undefined, name: string): number | undefined {
  const text = element?.getAttribute(name) ?? '';
  const value = Number(text);
  return text === '' || Number.isNaN(value) ? undefined : value;
}

/** A switch; `fallback` is what it means when it isn't there. */
export function flagOf(element: XmlElement | null | undefined, name: string, fallback = false): boolean {
  // The fallback stands in only for a missing attribute; one with unknown text, such as "on",
  // counts as false.
  const value = element?.getAttribute(name) ?? null;
  return value === null ? fallback : value === '1' || value === 'true';
}

/**
 * The first form found wins: theme, then rgb, indexed and auto. A tint of 0 is left out.
 */
export function colorOf(element: XmlElement | null | undefined): Color | undefined {
  if (!element) return undefined;
  const tint = numberOf(element, 'tint');
  const tinted = tint ? { tint } : {};
  const theme = numberOf(element, 'theme');
  // Theme 0 is a valid number, hence the comparison with undefined.
  if (theme !== undefined) return { theme, ...tinted };
  const rgb = element.getAttribute('rgb');
  // The first two of eight digits are an opacity that nobody honours.
  if (rgb) return { rgb: `#${rgb.slice(-6).toUpperCase()}`, ...tinted };
  const indexed = numberOf(element, 'indexed');
  if (indexed !== undefined) return { indexed, ...tinted };
  return flagOf(element, 'auto') ? { auto: true } : undefined;
}

/** A font as styles and the runs of a text have it. */
export function fontOf(element: XmlElement): Font {
  const value = (name: string) => childOf(element, name)?.getAttribute('val') ?? undefined;
  // The bare element switches on: `<b/>` is bold, `<b val="0"/>` and no element at all are not.
  const isOn = (name: string) => {
    const child = childOf(element, name);
    return child !== undefined && flagOf(child, 'val', true);
  };
  const name = value('name') ?? value('rFont');
  const color = colorOf(childOf(element, 'color'));
  // A bare `<u/>` means a single line; "none" is dropped below.
  const underline = childOf(element, 'u') && (value('u') ?? 'single');
  const position = value('vertAlign');
  const scheme = value('scheme');
  const number = (field: string) => numberOf(childOf(element, field), 'val');
  const [sz, family, charset] = [number('sz'), number('family'), number('charset')];
  return {
    ...(name && { name }),
    ...(sz && { sz }),
    ...(isOn('b') && { b: true }),
    ...(isOn('i') && { i: true }),
    ...(isOn('strike') && { strike: true }),
    ...(underline && underline !== 'none' && { u: underline as NonNullable<Font['u']> }),
    ...((position === 'superscript' || position === 'subscript') && { va: position }),
    ...(color && { color }),
    ...((scheme === 'major' || scheme === 'minor') && { scheme }),
    ...(family !== undefined && { family }),
    ...(charset !== undefined && { charset }),
  };
}
