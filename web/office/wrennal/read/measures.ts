import { mix } from '../../suite/core/color.ts';
import { at, kid } from '../../suite/drawing/read/elements.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { Border, Color } from '../model/props.ts';

type Maybe = XmlElement | null | undefined;

const UNITS: Record<string, number> = { pt: 1, in: 72, cm: 72 / 2.54, mm: 72 / 25.4, pc: 12, pi: 12 };

/** Twentieths of a point, or a number with its unit, in points. */
export function twips(value: string | null | undefined): number | undefined {
  if (value === null || value === undefined) return undefined;
  const number = Number.parseFloat(value);
  if (Number.isNaN(number)) return undefined;
  const unit = /[a-z]+$/.exec(value)?.[0];
  return unit === undefined ? number / 20 : number * (UNITS[unit] ?? 0);
}

export const points = (element: Maybe, name: string): number | undefined => twips(at(element, name));

export function whole(element: Maybe, name: string): number | undefined {
  const number = Number.parseInt(at(element, name) ?? '', 10);
  return Number.isNaN(number) ? undefined : number;
}

const OFF = new Set(['0', 'false', 'off', 'none']);

/** An element that stands for "yes" unless its value says otherwise; undefined when it is missing. */
export function flag(parent: Maybe, name: string): boolean | undefined {
  const element = kid(parent, name);
  return element ? isOn(element) : undefined;
}

export const isOn = (element: XmlElement): boolean => !OFF.has(at(element, 'val') ?? '');

export const valueOf = (parent: Maybe, name: string): string | undefined => at(kid(parent, name), 'val') ?? undefined;

const HEX = /^[0-9a-f]{6}$/i;

/** Names of theme colours in text documents. */
const THEME_NAMES: Record<string, string> = {
  dark1: 'dk1',
  text1: 'dk1',
  light1: 'lt1',
  background1: 'lt1',
  dark2: 'dk2',
  text2: 'dk2',
  light2: 'lt2',
  background2: 'lt2',
  hyperlink: 'hlink',
  followedHyperlink: 'folHlink',
};

/** A colour as the file spells it out, or else its theme's. */
export function colorAt(element: Maybe, name: string, theme?: Theme): Color | undefined {
  const value = at(element, name);
  if (value === 'auto') return value;
  if (value && HEX.test(value)) return value.toUpperCase();
  const themed = at(element, name === 'val' || name === 'color' ? 'themeColor' : 'themeFill');
  return themed ? theme?.colors[THEME_NAMES[themed] ?? themed]?.slice(1) : undefined;
}

/** The colour behind text, a paragraph or a cell. Patterns become the mixture that they look like. */
export function shade(element: Maybe, theme?: Theme): Color | undefined {
  if (!element) return undefined;
  const [pattern, fill] = [at(element, 'val') ?? 'clear', colorAt(element, 'fill', theme) ?? 'auto'];
  if (pattern === 'clear' || pattern === 'nil') return fill;
  const front = colorAt(element, 'color', theme) ?? 'auto';
  const ink = front === 'auto' ? '000000' : front;
  if (pattern === 'solid') return ink;
  const share = Number(/^pct(\d+)/.exec(pattern)?.[1] ?? 25) / 100;
  return mix(`#${fill === 'auto' ? 'FFFFFF' : fill}`, `#${ink}`, share).slice(1);
}

export function border(element: Maybe, theme?: Theme): Border | undefined {
  const type = at(element, 'val');
  if (!element || !type) return undefined;
  if (type === 'nil' || type === 'none') return { type: 'none', width: 0, color: 'auto' };
  return {
    type,
    width: (whole(element, 'sz') ?? 4) / 8,
    color: colorAt(element, 'color', theme) ?? 'auto',
    space: whole(element, 'space') ?? 0,
  };
}

/** The borders that an element lists by side, under the names that both writing directions share. */
export function bordersOf<Side extends string>(
  element: Maybe,
  sides: readonly Side[],
  theme?: Theme,
): Partial<Record<Side, Border>> | undefined {
  if (!element) return undefined;
  const names: Record<string, string> = { left: 'start', right: 'end' };
  const found = sides.flatMap((side) => {
    const read = border(kid(element, side) ?? kid(element, names[side] ?? side), theme);
    return read ? [[side, read] as const] : [];
  });
  return found.length > 0 ? (Object.fromEntries(found) as Partial<Record<Side, Border>>) : undefined;
}
