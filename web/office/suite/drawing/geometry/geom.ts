import { adj, handles, isLine, lineBetween, lineEnds, parts, preview, textRect } from './geometry.ts';
import { MENU } from './menu.ts';
import { PATTERN_NAMES, patternPath, PATTERNS } from './patterns.ts';
import { getPreset, PRESET_NAMES } from './presets.ts';
import type { ShapeDescriptor } from './types.ts';

type Ends = ReturnType<typeof lineEnds>;

/** The way of a line or connector within its own box, mirrored as the shape is. */
function linePath(shape: ShapeDescriptor): string {
  const { w, h, flipH, flipV } = shape;
  const d = parts(shape, w, h)[0]?.d ?? '';
  return d.replace(/(-?[\d.]+),(-?[\d.]+)/g, (_, x: string, y: string) => {
    return `${flipH ? w - Number(x) : x},${flipV ? h - Number(y) : y}`;
  });
}

/** Lays a line between two points of its page, in place. */
function setLineEnds(shape: ShapeDescriptor, from: Ends[0], to: Ends[1]): void {
  Object.assign(shape, lineBetween([from, to]));
}

/** The shapes as the pages offer them to whoever embeds them. The suite's own code imports the modules. */
export const geom = {
  get presets() {
    return Object.fromEntries(PRESET_NAMES.map((name) => [name, getPreset(name)]));
  },
  get: getPreset,
  isLine,
  adj,
  parts,
  textRect,
  handles,
  linePath,
  lineEnds,
  setLineEnds,
  MENU,
  preview,
  PATTERNS,
  PATTERN_NAMES,
  patternPath,
};
