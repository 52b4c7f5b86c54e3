import { uid } from '../../suite/core/data.ts';
import { edit } from '../../suite/drawing/edit/records.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import { type Deck, type Layout, type Master, once, type Sheet, type Slide } from './deck.ts';
import { setLayout } from './layouts.ts';

/** Stretches a master or a layout that was made for slides of another size. */
function stretched<S extends Sheet>(sheet: S, across: number, down: number): S {
  if (across === 1 && down === 1) return sheet;
  const objects = sheet.objects.map(({ x, y, w, h, ...object }) =>
    edit<DrawingObject>({ x, y, w, h, ...object } as DrawingObject, {
      x: x * across,
      y: y * down,
      w: w * across,
      h: h * down,
    }),
  );
  return editedFrom({ ...sheet, objects }, sheet);
}

/** The layout that is most like one of another design. */
function alike(layouts: readonly Layout[], old: Layout | undefined): Layout | undefined {
  return (
    layouts.find(({ name }) => name === old?.name) ??
    layouts.find(({ type }) => type !== undefined && type === old?.type) ??
    layouts.find(({ type }) => type === 'obj') ??
    layouts[0]
  );
}

/** Gives all slides the design of another presentation: its master with its layouts, in the place of those that were here. */
export function adoptDesign(deck: Deck, from: Deck): Deck {
  const used = from.layouts.find(({ key }) => key === from.slides[0]?.layout)?.master;
  const source = from.masters.find(({ key }) => key === used) ?? from.masters[0];
  if (!source) return deck;
  const [across, down] = [deck.size.w / from.size.w, deck.size.h / from.size.h];
  const master: Master = {
    ...source,
    key: uid('m'),
    content: once(() => stretched(source.content(), across, down)),
  };
  const layouts = from.layouts
    .filter((layout) => layout.master === source.key)
    .map((layout): Layout => {
      const content = once(() => stretched(layout.content(), across, down));
      return { ...layout, key: uid('l'), master: master.key, content };
    });
  const layoutFor = ({ layout }: Slide) =>
    alike(
      layouts,
      deck.layouts.find(({ key }) => key === layout),
    );
  const slides = Map.groupBy(deck.slides, layoutFor);
  return Array.from(slides).reduce<Deck>(
    (changed, [layout, members]) =>
      layout ? setLayout(changed, new Set(members.map(({ key }) => key)), layout) : changed,
    { ...deck, masters: [master], layouts },
  );
}
