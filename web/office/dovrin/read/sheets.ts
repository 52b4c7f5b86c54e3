/*
 * Reads the XML of slides, masters and other sheets into the deck's model. A shared step builds a
 * drawing context from the part, its theme and its colour mapping, then reads objects, background
 * and flags with it. Slides add their hidden flag and their transition and timing as raw XML;
 * masters first map their theme and then read everything else with the mapped one. Results go
 * through `readFrom` together with the element and part they come from.
 */
import type { DrawingContext, Fill, Placeholder, Theme } from '../../suite/drawing/model.ts';
import { partContext } from '../../suite/drawing/read/context.ts';
import { colorOf } from '../../suite/drawing/read/colors.ts';
import { at, bool, kid, num, path } from '../../suite/drawing/read/elements.ts';
import { fill, fillIn } from '../../suite/drawing/read/fills.ts';
import { readObjects } from '../../suite/drawing/read/objects.ts';
import { standing } from '../../suite/drawing/read/parse.ts';
import { listStyle } from '../../suite/drawing/read/text.ts';
import { mapTheme } from '../../suite/drawing/read/theme.ts';
import { raw } from '../../suite/package/standalone.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom, type PartPlace } from '../../suite/source/origins.ts';
import type { Background, KeptXml, MasterSheet, Sheet, SlideSheet } from '../model/deck.ts';
import { type Model, themeOn } from '../model/inheritance.ts';

/** Where a sheet's part stands, and what it takes from those behind it. */
export interface SheetPlace extends PartPlace {
  root: XmlElement;
  theme?: Theme;
  model?: (placeholder: Placeholder) => Model | undefined;
}

/** What reading the sheet's objects needs. Its own names for colours go before those of the sheet behind. */
function contextOf({ pkg, part, theme, model, root }: SheetPlace): DrawingContext {
  // Without a theme this stays undefined; with one, the sheet's own override mapping is applied
  // before colours are looked up.
  const shown = theme && themeOn(theme, colorMap(root));
  return { ...partContext(pkg, part, shown), ...(model && { model }) };
}

/** The theme's fills for backgrounds are numbered from here on. */
const BACKGROUNDS = 1001;

/**
 * Follows a `bgRef` into the theme's lists. Indexes below 1001 count from 1, so 2 takes
 * `fills[1]`, while 1003 takes `backgrounds[2]`. The reference's own colour goes into the context
 * as `phClr`, for theme fills that leave their colour open. If no fill comes of it, an index above
 * 0 still gives that colour as a solid fill, and the rest gives none.
 */
function themeFill(reference: XmlElement, context: DrawingContext): Fill {
  const color = colorOf(reference, context);
  const tinted = { ...context, ...(color && { phClr: color.c }), ...(color?.ref && { phRef: color.ref }) };
  const idx = num(reference, 'idx', 0);
  const { fills = [], backgrounds = [] } = context.theme?.styles ?? {};
  const styled = fill(idx >= BACKGROUNDS ? backgrounds[idx - BACKGROUNDS] : fills[idx - 1], tinted);
  return styled ?? (color && idx > 0 ? { t: 'solid', ...color } : { t: 'none' });
}

function background(element: XmlElement | null, context: DrawingContext): Background | undefined {
  if (!element) return undefined;
  const [own, reference] = [kid(element, 'bgPr'), kid(element, 'bgRef')];
  // A fill of the sheet's own goes before a reference to the theme. With neither there is no
  // background at all, which differs from a background of kind `none`.
  const shown = own ? fillIn(own, context) : reference ? themeFill(reference, context) : undefined;
  return shown && readFrom({ fill: shown }, element, context.from);
}

function colorMap(root: XmlElement): Sheet['colorMap'] {
  const mapping = path(root, 'clrMapOvr', 'overrideClrMapping');
  return mapping ? Object.fromEntries(mapping.attributes.map(({ localName, value }) => [localName, value])) : undefined;
}

/**
 * Optional fields are left out rather than set to undefined, so spreading the result into a slide
 * or master adds no empty keys. `covers` appears just for an explicit false in `showMasterSp`, as
 * a missing attribute counts as true.
 */
export function readSheet(place: SheetPlace): Sheet {
  const { root } = place;
  const context = contextOf(place);
  const data = kid(root, 'cSld');
  const tree = kid(data, 'spTree');
  const ground = background(kid(data, 'bg'), context);
  const colors = colorMap(root);
  return readFrom(
    {
      objects: tree ? readObjects(tree, context) : [],
      ...(ground && { background: ground }),
      ...(bool(at(root, 'showMasterSp'), true) === false && { covers: true as const }),
      ...(colors && { colorMap: colors }),
    },
    root,
    context.from,
  );
}

function kept(element: XmlElement | null, from: PartPlace): KeptXml | undefined {
  if (!element) return undefined;
  // The text kept and the origin noted must belong to the same element, so both use `whole` and
  // not `element`.
  const whole = standing(element);
  return readFrom({ xml: raw(whole) }, whole, from);
}

export function readSlide(place: SheetPlace): SlideSheet {
  const { root, pkg, part } = place;
  const [transition, timing] = ['transition', 'timing'].map((name) => kept(kid(root, name), { pkg, part }));
  const sheet: SlideSheet = {
    ...readSheet(place),
    ...(bool(at(root, 'show'), true) === false && { hidden: true as const }),
    ...(transition && { transition }),
    ...(timing && { timing }),
  };
  return readFrom(sheet, root, { pkg, part });
}

export function readMaster(place: SheetPlace & { theme: Theme; themeName: string }): MasterSheet {
  const { root, pkg, part, themeName } = place;
  const theme = mapTheme(place.theme, kid(root, 'clrMap'));
  // `inner` replaces the unmapped theme of `place`, so objects and text styles resolve their
  // colours alike.
  const inner = { ...place, theme };
  const context = contextOf(inner);
  const styles = (name: string) => listStyle(path(root, 'txStyles', name), context) ?? [];
  const sheet: MasterSheet = {
    ...readSheet(inner),
    theme,
    themeName,
    titles: styles('titleStyle'),
    bodies: styles('bodyStyle'),
    others: styles('otherStyle'),
  };
  return readFrom(sheet, root, { pkg, part });
}
