/*
 * Turns a geometry record into DrawingML. A record marked custom that carries a path goes through
 * customXml, where each command becomes one element of its path; other records become a named
 * preset with its adjustments.
 */
import { presetAdjust } from '../../package/schema.ts';
import type { CustomGeometry, PathCommand } from '../geometry/types.ts';
import type { GeometryRecord } from '../read/geometry.ts';
import { tag, toEmu } from './markup.ts';

const POINTS = { M: 'a:moveTo', L: 'a:lnTo', C: 'a:cubicBezTo', Q: 'a:quadBezTo' };

const point = (x: number, y: number) => tag('a:pt', { x: toEmu(x), y: toEmu(y) });

function commandXml(command: PathCommand): string {
  switch (command[0]) {
    case 'Z':
      return tag('a:close');
    case 'A': {
      const [, wR, hR, start, sweep] = command;
      const angle = (degrees: number) => Math.round(degrees * 60_000);
      return tag('a:arcTo', { wR: toEmu(wR), hR: toEmu(hR), stAng: angle(start), swAng: angle(sweep) });
    }
    default: {
      const [letter, ...coordinates] = command;
      // Coordinates come flat, so each even index takes the next value as its y and odd ones add
      // nothing: C with six numbers gives three points. A missing y counts as 0.
      const points = coordinates.flatMap((x, i) => (i % 2 ? [] : point(x, coordinates[i + 1] ?? 0)));
      return tag(POINTS[letter], {}, ...points);
    }
  }
}

function customXml({ paths }: CustomGeometry): string {
  const written = paths.map(({ w, h, cmds, fill, stroke }) =>
    tag(
      'a:path',
      { w: toEmu(w), h: toEmu(h), fill: fill === 'norm' ? undefined : fill, stroke: stroke === false ? 0 : undefined },
      ...cmds.map(commandXml),
    ),
  );
  // The schema fixes this order: the four lists, though empty, then the text rectangle, then the
  // paths.
  const lists = ['avLst', 'gdLst', 'ahLst', 'cxnLst'].map((name) => tag(`a:${name}`));
  const rect = tag('a:rect', { l: 'l', t: 't', r: 'r', b: 'b' });
  return tag('a:custGeom', {}, ...lists, rect, tag('a:pathLst', {}, ...written));
}

export function geometryXml({ geom, adj, path }: GeometryRecord): string {
  if (geom === 'custom' && path) return customXml(path);
  return tag('a:prstGeom', { prst: geom }, tag('a:avLst', {}, presetAdjust(geom, adj)));
}
