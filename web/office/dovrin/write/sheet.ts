/*
 * Turns an edited sheet back into XML by changing the text it was read from, in steps that each
 * take the text the last one returned. Objects go through `writeObjects` on each call, while
 * background, colour map and the rest are compared with `before` by `===`, and a match skips the
 * step. An edit must therefore put a new object in place of the old one, as a background changed
 * in place would count as unchanged. A slide runs these steps first, then its own.
 */
import type { Fill } from '../../suite/drawing/model.ts';
import { kid } from '../../suite/drawing/read/elements.ts';
import { parse, standing } from '../../suite/drawing/read/parse.ts';
import type { WriteContext } from '../../suite/drawing/write/context.ts';
import { fillXml } from '../../suite/drawing/write/look.ts';
import { changeChild, declared, tag } from '../../suite/drawing/write/markup.ts';
import { writeObjects } from '../../suite/drawing/write/objects.ts';
import { attributes, merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { patch, placed } from '../../suite/package/source-text.ts';
import type { KeptXml, Sheet, SlideSheet } from '../model/deck.ts';

const p = (name: string) => `{${NS.p}}${name}`;

const backgroundXml = (fill: Fill, { media }: WriteContext) =>
  declared(tag('p:bg', {}, tag('p:bgPr', {}, fillXml(fill, media), tag('a:effectLst'))));

/** Sets what a slide keeps as text: an old one goes where it stood, with the alternatives around it. */
function keptXml(text: string, name: 'transition' | 'timing', kept: KeptXml | undefined): string {
  const root = parse(text);
  const old = kid(root, name);
  // Without `kept` the replacement is empty, so the old element and what stands around it go away.
  if (old) return patch(placed(root).text, [{ ...placed(standing(old)), value: kept?.xml ?? '' }]);
  return kept ? merge(text, { [p(name)]: kept.xml }, 'p:CT_Slide') : text;
}

/** A sheet's part. Only what differs from `before`, which its text was read as, is written. */
export function sheetXml(text: string, before: Sheet | undefined, after: Sheet, context: WriteContext): string {
  const drawn = writeObjects(text, after.objects, context);
  const { background, covers, colorMap } = after;
  const grounded =
    before?.background === background
      ? drawn
      : changeChild(
          drawn,
          (root) => kid(root, 'cSld'),
          (data) =>
            merge(
              data,
              { [p('bg')]: background ? backgroundXml(background.fill, context) : [] },
              'p:CT_CommonSlideData',
            ),
        );
  // Only a master has this element; the others map colours within another one, which no edit changes.
  const mapped =
    !colorMap || before?.colorMap === colorMap
      ? grounded
      : changeChild(
          grounded,
          (root) => kid(root, 'clrMap'),
          (names) => attributes(names, colorMap),
        );
  // The format shows a master's shapes unless told otherwise, so only a covering sheet needs the
  // 0.
  return before?.covers === covers ? mapped : attributes(mapped, { showMasterSp: covers ? 0 : null });
}

export function slideXml(
  text: string,
  before: SlideSheet | undefined,
  after: SlideSheet,
  context: WriteContext,
): string {
  let written = sheetXml(text, before, after, context);
  if (before?.hidden !== after.hidden) written = attributes(written, { show: after.hidden ? 0 : null });
  // `keptXml` parses the text afresh in each round, because replacing the transition moves the
  // positions at which the timing stands.
  for (const name of ['transition', 'timing'] as const) {
    if (before?.[name] !== after[name]) written = keptXml(written, name, after[name]);
  }
  return written;
}
