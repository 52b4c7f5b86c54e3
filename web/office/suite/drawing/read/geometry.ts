/*
 * Reads the outline and the place of a drawing object from its property elements. `geometry` gives
 * a preset's name with its adjustments, or a path worked out from guides, and falls back to a
 * plain rectangle. Guides are evaluated in the file's own units against the shape's size, and only
 * their results go through `emu`, so the two scales must not be mixed. `xfrm` reads position, size
 * and rotation by itself and needs no guides.
 */
import { round } from '../../core/units.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import { evaluate, type GuideFormula, type Guides, shapeGuides, valueOf } from '../geometry/guides.ts';
import type { Adjustments, CustomGeometry, CustomPath, PathCommand } from '../geometry/types.ts';
import { ANGLE, at, bool, emu, kid, kids, num, path } from './elements.ts';

export interface GeometryRecord {
  geom: string;
  adj?: Adjustments;
  path?: CustomGeometry;
}

/** How many points a command needs. */
const POINTS: Record<string, ['M' | 'L' | 'C' | 'Q', number]> = {
  moveTo: ['M', 1],
  lnTo: ['L', 1],
  cubicBezTo: ['C', 3],
  quadBezTo: ['Q', 2],
};

const SMALLEST = 0.01;

function guidesOf(custom: XmlElement, w: number, h: number): Guides {
  const guides = shapeGuides(w, h);
  for (const list of ['avLst', 'gdLst']) {
    const formulas = kids(kid(custom, list), 'gd').map(
      (guide) => [at(guide, 'name') ?? '', ...(at(guide, 'fmla') ?? '').trim().split(/\s+/)] as unknown as GuideFormula,
    );
    evaluate(guides, formulas);
  }
  return guides;
}

type Measure = (operand: string | null) => number;

function commandOf(element: XmlElement, length: Measure, angle: Measure): PathCommand | null {
  if (element.localName === 'close') return ['Z'];
  if (element.localName === 'arcTo') {
    const [wR, hR, start, sweep] = ['wR', 'hR', 'stAng', 'swAng'].map((name) => at(element, name));
    return ['A', length(wR ?? null), length(hR ?? null), angle(start ?? null), angle(sweep ?? null)];
  }
  const [letter, count] = POINTS[element.localName] ?? [];
  const points = kids(element, 'pt').slice(0, count);
  // An unknown element, or one with too few points, gives null, which the caller filters out;
  // points beyond the count are ignored. A `cubicBezTo` with a single point is dropped, while the
  // commands around it stay.
  if (!letter || points.length !== count) return null;
  return [letter, ...points.flatMap((point) => [length(at(point, 'x')), length(at(point, 'y'))])] as PathCommand;
}

function customGeometry(custom: XmlElement, w: number, h: number): CustomGeometry {
  const guides = guidesOf(custom, w, h);
  const value = (operand: string | null) => valueOf(guides, operand ?? undefined);
  const length = (operand: string | null) => round(emu(value(operand)), 3);
  const angle = (operand: string | null) => value(operand) / ANGLE;

  const paths = kids(kid(custom, 'pathLst'), 'path').flatMap((element): CustomPath[] => {
    const cmds = element.children.map((child) => commandOf(child, length, angle)).filter((command) => command !== null);
    if (cmds.length === 0) return [];
    // A path with a missing or zero extent takes the shape's own, and the lower bound keeps the
    // result above zero even for a shape without size.
    const extent = (name: string, own: number) => Math.max(SMALLEST, emu(num(element, name, 0) || own));
    const fill = at(element, 'fill') === 'none' ? 'none' : 'norm';
    const stroke = at(element, 'stroke');
    return [{ w: extent('w', w), h: extent('h', h), cmds, fill, stroke: stroke !== '0' && stroke !== 'false' }];
  });
  const rect = kid(custom, 'rect');
  const sites = kids(kid(custom, 'cxnLst'), 'cxn').map((site) => {
    const pos = kid(site, 'pos');
    return { x: length(at(pos, 'x')), y: length(at(pos, 'y')), angle: angle(at(site, 'ang')) };
  });
  // Missing edges count as 0, so a rectangle that is empty in either direction gives no `text`
  // below, though its presence still gives `size`.
  const [left = 0, top = 0, right = 0, bottom = 0] = ['l', 't', 'r', 'b'].map((name) => length(at(rect, name)));
  return {
    paths,
    ...(rect && right > left && bottom > top && { text: [left, top, right, bottom] as const }),
    ...(sites.length > 0 && { sites }),
    ...((rect || sites.length > 0) && { size: { w: emu(w), h: emu(h) } }),
  } as CustomGeometry;
}

/** A shape's own adjustments; a formula that is no plain number is none. */
function adjustments(preset: XmlElement): Adjustments | undefined {
  const values = kids(kid(preset, 'avLst'), 'gd').flatMap((guide) => {
    const value = /^val\s+(-?\d+)/.exec(at(guide, 'fmla') ?? '')?.[1];
    return value === undefined ? [] : [[at(guide, 'name') ?? '', Number(value)] as const];
  });
  return values.length > 0 ? Object.fromEntries(values) : undefined;
}

export function geometry(spPr: XmlElement | null | undefined): GeometryRecord {
  const preset = kid(spPr, 'prstGeom');
  if (preset) {
    const adj = adjustments(preset);
    return { geom: at(preset, 'prst') ?? 'rect', ...(adj && { adj }) };
  }
  const custom = kid(spPr, 'custGeom');
  const ext = path(spPr, 'xfrm', 'ext');
  const made = custom && customGeometry(custom, num(ext, 'cx', 0), num(ext, 'cy', 0));
  // A custom outline without one usable path has nothing to draw, so it becomes a rectangle.
  return made && made.paths.length > 0 ? { geom: 'custom', path: made } : { geom: 'rect' };
}

export interface Transform {
  x: number;
  y: number;
  w: number;
  h: number;
  rot: number;
  flipH?: boolean;
  flipV?: boolean;
  /** The space in which a group's members count. */
  chx?: number;
  chy?: number;
  chw?: number;
  chh?: number;
}

export function xfrm(element: XmlElement | null | undefined): Transform | null {
  if (!element) return null;
  const [off, ext, chOff, chExt] = ['off', 'ext', 'chOff', 'chExt'].map((name) => kid(element, name));
  // The null default tells an absent flip from a denied one: `flipH="0"` gives false, a missing
  // attribute leaves the key out.
  const [flipH, flipV] = [bool(at(element, 'flipH'), null), bool(at(element, 'flipV'), null)];
  return {
    x: emu(at(off, 'x')),
    y: emu(at(off, 'y')),
    w: emu(at(ext, 'cx')),
    h: emu(at(ext, 'cy')),
    rot: num(element, 'rot', 0) / ANGLE,
    ...(flipH !== null && { flipH }),
    ...(flipV !== null && { flipV }),
    ...(chOff &&
      chExt && {
        chx: emu(at(chOff, 'x')),
        chy: emu(at(chOff, 'y')),
        chw: emu(at(chExt, 'cx')),
        chh: emu(at(chExt, 'cy')),
      }),
  };
}
