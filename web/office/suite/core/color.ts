/*
 * Reads colour strings into red, green and blue, changes them there or by way of HSL or linear
 * light, and writes them back as "#RRGGBB". `applyMods` runs a list of modifiers through the
 * `MODIFIERS` table, each step working on the last one's result. Channels stay unrounded fractions
 * between steps; `rgbToHex` rounds and clamps them at the end.
 */
import { clamp } from '../../../../src/common/clamp.ts';

type Triple = [number, number, number];

/** A change to a colour by the name of its DrawingML element, with the value as the file has it. */
export interface ColorModifier {
  /**
   * A key of `MODIFIERS`; a name that has no entry there leaves the channels as they are.
   */
  name: string;
  /**
   * Shares count 100,000 as 100 %, so 75,000 is 0.75; `hue` and `hueOff` count 21,600,000 as a
   * full turn.
   */
  val: number;
}

/** Red, green and blue, 0 to 255. Takes three digits too, and reads no more than six. */
export function hexToRgb(hex: string | null | undefined): Triple {
  // Null, undefined and the empty string become black.
  const digits = (hex || '#000').replace('#', '').trim();
  // "abc" becomes "aabbcc"; of eight digits the last two are dropped.
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.slice(0, 6);
  // Text that does not start with a hex digit parses to NaN, which becomes 0 and so black.
  const value = Number.parseInt(six, 16) || 0;
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

export function rgbToHex(r: number, g: number, b: number): string {
  const digits = [r, g, b].map((channel) => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0'));
  return `#${digits.join('').toUpperCase()}`;
}

/** Hue, saturation and lightness, each 0 to 1. */
export function rgbToHsl(r: number, g: number, b: number): Triple {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const l = (max + min) / 2;
  const d = max - min;
  // Greys leave here with hue 0, which also keeps `d` and the divisors below from being zero.
  if (d === 0) return [0, 0, l];
  const s = l > 0.5 ? d / (2 - max - min) : d / (max + min);
  // With blue above green the quotient is negative, and the 6 brings it round: (255, 0, 128) gives
  // about 5.5 / 6 = 0.92.
  if (max === red) return [((green - blue) / d + (green < blue ? 6 : 0)) / 6, s, l];
  if (max === green) return [(2 + (blue - red) / d) / 6, s, l];
  return [(4 + (red - green) / d) / 6, s, l];
}

export function hslToRgb(h: number, s: number, l: number): Triple {
  if (s === 0) return [l * 255, l * 255, l * 255];
  // `q` is the largest channel and `p` the smallest; their mean is `l`.
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s;
  const p = 2 * l - q;
  const channel = (offset: number) => {
    // Wraps by one turn at most, so `h` has to come in between 0 and 1.
    const t = offset < 0 ? offset + 1 : offset > 1 ? offset - 1 : offset;
    if (t < 1 / 6) return p + (q - p) * 6 * t;
    if (t < 1 / 2) return q;
    return t < 2 / 3 ? p + (q - p) * (2 / 3 - t) * 6 : p;
  };
  return [channel(h + 1 / 3) * 255, channel(h) * 255, channel(h - 1 / 3) * 255];
}

export function mix(a: string, b: string, t: number): string {
  const to = hexToRgb(b);
  // `t` of 0 gives `a` and 1 gives `b`; black and white at 0.5 give 127.5, written as 80.
  const [red, green, blue] = hexToRgb(a).map((from, i) => from + ((to[i] ?? 0) - from) * t);
  return rgbToHex(red ?? 0, green ?? 0, blue ?? 0);
}

export const lighten = (color: string, t: number): string => mix(color, '#FFFFFF', t);
export const darken = (color: string, t: number): string => mix(color, '#000000', t);

/** How bright the eye finds a colour, 0 to 1. */
export function luma(color: string): number {
  return brightness(hexToRgb(color)) / 255;
}

function brightness([r, g, b]: Triple): number {
  return 0.299 * r + 0.587 * g + 0.114 * b;
}

export function rgba(color: string, alpha?: number | null): string {
  // An opaque colour goes back exactly as it was written, not as "rgba(...)".
  if (alpha === null || alpha === undefined || alpha >= 1) return color;
  return `rgba(${hexToRgb(color).join(',')},${Math.round(alpha * 1000) / 1000})`;
}

function toLinear(channel: number): number {
  const v = channel / 255;
  return v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4;
}

function fromLinear(linear: number): number {
  // A negative base under the fractional power would give NaN, hence the clamp first.
  const v = clamp(linear, 0, 1);
  return 255 * (v <= 0.0031308 ? 12.92 * v : 1.055 * v ** (1 / 2.4) - 0.055);
}

const inLinearLight = (change: (linear: number) => number) => (rgb: Triple) =>
  rgb.map((channel) => fromLinear(change(toLinear(channel)))) as Triple;

const inHsl = (change: (hsl: Triple) => Triple) => (rgb: Triple) => hslToRgb(...change(rgbToHsl(...rgb)));
const unit = (value: number) => clamp(value, 0, 1);
const FULL_TURN = 21_600_000;

/** `share` is the value as a fraction of 100 %. */
const MODIFIERS: Record<string, (share: number, val: number) => (rgb: Triple) => Triple> = {
  lumMod: (share) => inHsl(([h, s, l]) => [h, s, unit(l * share)]),
  lumOff: (share) => inHsl(([h, s, l]) => [h, s, unit(l + share)]),
  lum: (share) => inHsl(([h, s]) => [h, s, unit(share)]),
  satMod: (share) => inHsl(([h, s, l]) => [h, unit(s * share), l]),
  satOff: (share) => inHsl(([h, s, l]) => [h, unit(s + share), l]),
  sat: (share) => inHsl(([h, , l]) => [h, unit(share), l]),
  hueMod: (share) => inHsl(([h, s, l]) => [(h * share) % 1, s, l]),
  // The remainder keeps its sign in JavaScript, so 1 is added for offsets below zero. 5,400,000 is
  // a quarter turn, which takes red to #80FF00.
  hueOff: (_, val) => inHsl(([h, s, l]) => [(h + val / FULL_TURN + 1) % 1, s, l]),
  hue: (_, val) => inHsl(([, s, l]) => [(val / FULL_TURN) % 1, s, l]),
  // A share of 1 keeps the colour and 0 gives white.
  tint: (share) => inLinearLight((linear) => linear * share + (1 - share)),
  shade: (share) => inLinearLight((linear) => linear * share),
  comp: () => inHsl(([h, s, l]) => [(h + 0.5) % 1, s, l]),
  inv: () => (rgb) => rgb.map((channel) => 255 - channel) as Triple,
  gray: () => (rgb) => {
    const level = brightness(rgb);
    return [level, level, level];
  },
};

/** Applies a document's colour changes in their order. Those of transparency are the reader's business. */
export function applyMods(color: string, modifiers?: readonly ColorModifier[] | null): string {
  // Without modifiers the string comes back untouched; with some, even unknown ones, it is
  // rewritten in capitals with six digits.
  if (!modifiers?.length) return color;
  // Order counts: a lightness of 0.52 under lumMod 60 % and then lumOff 40 % becomes 0.71, the
  // other way round 0.55.
  const rgb = modifiers.reduce<Triple>(
    (now, { name, val }) => MODIFIERS[name]?.(val / 100_000, val)(now) ?? now,
    hexToRgb(color),
  );
  return rgbToHex(...rgb);
}

/** The 40 colours that every colour menu offers, eight to a row. */
export const STANDARD: readonly string[] = `
  000000 993300 333300 003300 003366 000080 333399 333333
  800000 FF6600 808000 008000 008080 0000FF 666699 808080
  FF0000 FF9900 99CC00 339966 33CCCC 3366FF 800080 969696
  FF00FF FFCC00 FFFF00 00FF00 00FFFF 00CCFF 993366 C0C0C0
  FF99CC FFCC99 FFFF99 CCFFCC CCFFFF 99CCFF CC99FF FFFFFF
`
  .trim()
  .split(/\s+/)
  .map((digits) => `#${digits}`);
