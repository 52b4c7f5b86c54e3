import { relsPath, resolve } from '../../package/part-names.ts';
import { color, colorEl, colorOf, DEFAULT_THEME, schemeHex } from './colors.ts';
import { at, bool, desc, descAll, emu, kid, kids, num, path, rid } from './elements.ts';
import { fill, fillIn, line, shadow, styleRefs } from './fills.ts';
import { geometry, xfrm } from './geometry.ts';
import { parse, resolveAC } from './parse.ts';

/** Reading DrawingML as the pages offer it to whoever embeds them. The suite's own code imports the modules. */
export const dml = {
  emu,
  parse,
  resolveAC,
  kids,
  kid,
  path,
  desc,
  descAll,
  at,
  num,
  rid,
  bool,
  resolvePath: (base: string, target: string) => resolve(base, target).part,
  relsPath,
  colorEl,
  schemeHex,
  DEFAULT_THEME,
  color,
  colorOf,
  fill,
  fillIn,
  line,
  shadow,
  styleRefs,
  geometry,
  xfrm,
};
