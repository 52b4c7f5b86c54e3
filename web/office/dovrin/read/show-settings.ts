import { at, bool, descAll, kid, kids, num, rid } from '../../suite/drawing/read/elements.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { ShowSettings } from '../model/deck.ts';

/** How long a show that runs by itself stands still before it begins anew, in milliseconds. */
const RESTART = 300_000;

/** How the file wants its show to run. `properties` is the part that says so, if there is one. */
export function readShowSettings(
  pkg: SourcePackage,
  main: { part: string; root: XmlElement },
  properties: string | undefined,
): ShowSettings {
  const parts = new Map(pkg.rels(main.part).map(({ id, part }) => [id, part]));
  const customShows = new Map(
    kids(kid(main.root, 'custShowLst'), 'custShow').map((show) => [
      at(show, 'id') ?? '',
      kids(kid(show, 'sldLst'), 'sld').flatMap((slide) => parts.get(rid(slide)) ?? []),
    ]),
  );
  const own = properties === undefined ? undefined : descAll(parse(pkg.text(properties) ?? ''), 'showPr')[0];
  if (!own) return { customShows, loops: false, byTime: true, isAnimated: true, isNarrated: true };
  const [range, kiosk] = [kid(own, 'sldRg'), kid(own, 'kiosk')];
  const custom = at(kid(own, 'custShow'), 'id');
  return {
    customShows,
    ...(range && { range: [num(range, 'st', 1), num(range, 'end', Infinity)] as const }),
    ...(custom !== null && { custom }),
    ...(kiosk && { restart: num(kiosk, 'restart', RESTART) }),
    ...(kid(own, 'browse') && { inWindow: true as const }),
    loops: kiosk !== null || bool(at(own, 'loop'), false),
    byTime: bool(at(own, 'useTimings'), true),
    isAnimated: bool(at(own, 'showAnimation'), true),
    isNarrated: bool(at(own, 'showNarration'), false),
  };
}
