/*
 * Turns colours, fills, lines and shadows from the model into DrawingML text. fillXml builds a
 * whole fill on top of colorXml, and ownedFill wraps the result as a record keyed by element name,
 * the form that merge takes. lineXml works differently from the rest: it starts from the line's
 * old text and passes on just the differing parts, so what it doesn't name stays as merge finds
 * it.
 */
import { equal } from '../../core/data.ts';
import { attributes, type Markup, merge } from '../../package/merge.ts';
import type { Color, ColorRef, Fill, Line, LineEnd, Shadow, Sides, Tiling } from '../model.ts';
import { a, declared, tag, toEmu } from './markup.ts';

/** Colours, fills, lines and shadows as DrawingML. */

const SHARE = 100_000;
const share = (value: number): number => Math.round(value * SHARE);

export function colorXml({ c, a: opacity = 1, ref }: { c: string; a?: number; ref?: ColorRef }): string {
  const mods = (ref?.mods ?? []).map(({ name, val }) => tag(`a:${name}`, { val }));
  // Full opacity is left unsaid, since tag drops a false child; 0.5 gives an alpha of 50000.
  const alpha = opacity < 1 && tag('a:alpha', { val: share(opacity) });
  return ref
    ? tag('a:schemeClr', { val: ref.scheme }, ...mods, alpha)
    : tag('a:srgbClr', { val: c.replace('#', '').toUpperCase() }, alpha);
}

/** Gives the id of the relationship that leads to an entry of the media registry. */
export type MediaLink = (media: string) => string;

/**
 * A side that rounds to 0 is left out: l 0.25 with t 0 writes only l="25000". Without sides the
 * result is undefined, which tag drops as a child and which lets fillXml put an empty a:fillRect
 * in its place.
 */
const cutSides = (name: string, sides: Sides | undefined) =>
  sides &&
  tag(name, Object.fromEntries(Object.entries(sides).map(([side, value]) => [side, share(value) || undefined])));

const tileXml = (tiling: Tiling | undefined) =>
  tag(
    'a:tile',
    tiling && {
      tx: toEmu(tiling.x),
      ty: toEmu(tiling.y),
      sx: share(tiling.w),
      sy: share(tiling.h),
      flip: tiling.flip,
      algn: tiling.align,
    },
  );

export function fillXml(fill: Fill, mediaLink: MediaLink): string {
  switch (fill.t) {
    case 'none':
      return tag('a:noFill');
    case 'solid':
      return tag('a:solidFill', {}, colorXml(fill));
    case 'grad': {
      const stops = fill.stops.map((stop) => tag('a:gs', { pos: share(stop.p) }, colorXml(stop)));
      // The double remainder brings negative angles into one turn before scaling to 60,000ths of a
      // degree: -90 becomes 270, written as 16200000.
      const way =
        fill.path === 'lin'
          ? tag('a:lin', { ang: Math.round((((fill.ang % 360) + 360) % 360) * 60_000), scaled: 0 })
          : tag(
              'a:path',
              { path: fill.path },
              cutSides('a:fillToRect', fill.focus ?? { l: 0.5, t: 0.5, r: 0.5, b: 0.5 }),
            );
      return tag('a:gradFill', { rotWithShape: 1 }, tag('a:gsLst', {}, ...stops), way);
    }
    case 'img': {
      const opacity = fill.a < 1 && tag('a:alphaModFix', { amt: share(fill.a) });
      return tag(
        'a:blipFill',
        { rotWithShape: 1 },
        tag('a:blip', { 'r:embed': mediaLink(fill.media) }, opacity),
        cutSides('a:srcRect', fill.crop),
        fill.tile
          ? tileXml(fill.tiling)
          : tag('a:stretch', {}, cutSides('a:fillRect', fill.inset) ?? tag('a:fillRect')),
      );
    }
    case 'patt': {
      // Pattern colours pass no opacity, so colorXml takes 1 and writes no alpha.
      const color = (c: string, ref?: ColorRef) => colorXml({ c, ...(ref && { ref }) });
      const [fg, bg] = [color(fill.fg, fill.fgRef), color(fill.bg, fill.bgRef)];
      return tag('a:pattFill', { prst: fill.prst }, tag('a:fgClr', {}, fg), tag('a:bgClr', {}, bg));
    }
  }
}

const FILLS = ['noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill'];

/** What takes the place of an element's fill. Without one, the element falls back on its style. */
export function ownedFill(fill: Fill | undefined, mediaLink: MediaLink): Record<string, Markup> {
  const xml = fill && declared(fillXml(fill, mediaLink));
  // Each fill name gets an entry, an empty one unless it is the new fill, so that an old fill of
  // another kind doesn't stay beside it. The test on the start of the text works because declared
  // puts namespaces after the element's name.
  return Object.fromEntries(FILLS.map((name) => [a(name), xml?.startsWith(`<a:${name}`) ? xml : []]));
}

const one = (xml: string | false | undefined): Markup => (xml ? declared(xml) : []);

const endXml = (name: string, end: LineEnd | undefined) =>
  one(end && tag(name, { type: end.type, w: end.w, len: end.len }));

/** Brings a line's element up to date. Only what differs between the two records is written. */
export function lineXml(old: string | null, before: Line | undefined, after: Line): string {
  let xml = old ?? declared('<a:ln/>');
  if (before?.w !== after.w) xml = attributes(xml, { w: toEmu(after.w) });
  // Lines are written here only with no fill or a solid one, and neither asks for a picture's
  // link.
  const none: MediaLink = () => '';
  // Leaves early: dashes, joins and ends in the old text are not touched when a line is switched
  // off.
  if (after.t === 'none') return merge(xml, withoutPictures(ownedFill({ t: 'none' }, none)), 'a:CT_LineProperties');

  // A line that was none has nothing to compare with, so whatever the new line sets counts as
  // different.
  const was: Partial<Exclude<Line, { t: 'none' }>> = before?.t === 'none' ? {} : (before ?? {});
  const differs = (...keys: (keyof typeof was)[]) => keys.some((key) => !equal(was[key], after[key]));
  if (differs('cmpd')) xml = attributes(xml, { cmpd: after.cmpd });
  if (differs('cap')) xml = attributes(xml, { cap: after.cap });
  const owned: Record<string, Markup> = {};
  if (differs('c', 'a', 'ref') || before?.t === 'none') {
    Object.assign(owned, withoutPictures(ownedFill({ ...after, t: 'solid', a: after.a ?? 1 }, none)));
  }
  if (differs('dash', 'dashes')) {
    const { dashes = [] } = after;
    // Dashes and gaps alternate, and a last dash without a gap gets 1: [3, 1, 2] gives the pairs 3
    // and 1, then 2 and 1, each times 100,000.
    const parts = dashes.flatMap((d, i) => (i % 2 ? [] : tag('a:ds', { d: share(d), sp: share(dashes[i + 1] ?? 1) })));
    owned[a('prstDash')] = one(parts.length === 0 && tag('a:prstDash', { val: after.dash }));
    owned[a('custDash')] = one(parts.length > 0 && tag('a:custDash', {}, ...parts));
  }
  if (differs('join')) {
    // The joins exclude each other, so all three are named and the two not chosen are left empty.
    for (const join of ['round', 'bevel', 'miter']) {
      owned[a(join)] = one(after.join === join && tag(`a:${join}`, join === 'miter' ? { lim: 800_000 } : {}));
    }
  }
  if (differs('head')) owned[a('headEnd')] = endXml('a:headEnd', after.head);
  if (differs('tail')) owned[a('tailEnd')] = endXml('a:tailEnd', after.tail);
  return merge(xml, owned, 'a:CT_LineProperties');
}

/** Lines can't be filled with pictures, so their type has no place for these. */
function withoutPictures(owned: Record<string, Markup>): Record<string, Markup> {
  const { [a('blipFill')]: _, [a('grpFill')]: __, ...rest } = owned;
  return rest;
}

/** An outer shadow's element; nothing for none. */
export function shadowXml(shadow: Shadow | null | undefined): Markup {
  if (!shadow) return [];
  const { dx, dy, blur } = shadow;
  // atan2 gives -180 to 180 degrees, and the shift makes that 0 up to 360: dx 3 with dy -3 is -45,
  // so 315, written as 18900000.
  const direction = ((Math.atan2(dy, dx) * 180) / Math.PI + 360) % 360;
  const values = {
    blurRad: toEmu(blur),
    dist: toEmu(Math.hypot(dx, dy)),
    dir: Math.round(direction * 60_000),
    algn: 'ctr',
    rotWithShape: 0,
  };
  return declared(tag('a:outerShdw', values, colorXml(shadow)));
}

export const highlightXml = (color: Color | undefined): Markup => one(color && tag('a:highlight', {}, colorXml(color)));
