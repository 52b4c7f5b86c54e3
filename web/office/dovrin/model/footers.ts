/*
 * Reads and writes the date, slide number and footer text of slides, which live in placeholder
 * shapes of the types dt, sldNum and ftr. footersOf turns these shapes into a Footers value, and
 * setFooters goes the other way for a set of slides. The value describes the whole foot: a part
 * that it leaves out is taken off the slide. A missing shape is modelled on the placeholder of the
 * slide's layout, and without one there it is not added.
 */
import type { DrawingObject, Run, Shape } from '../../suite/drawing/model.ts';
import { highestId } from '../../suite/drawing/edit/records.ts';
import { paragraphText } from '../../suite/drawing/text/changes.ts';
import { edited } from '../../suite/source/origins.ts';
import { changeSheet } from './changes.ts';
import { type Deck, layoutOf, type Slide } from './deck.ts';
import { layoutModel } from './inheritance.ts';

/** What stands at the foot of slides. Absent parts don't show. */
export interface Footers {
  /** A kind of date that is always today's, as "datetime1", or a text. */
  date?: { field: string } | { text: string };
  number?: boolean;
  footer?: string;
}

const find = (objects: readonly DrawingObject[], type: string): Shape | undefined =>
  objects.find((object): object is Shape => object.kind === 'shape' && object.placeholder?.type === type);

/**
 * Only the first paragraph of a shape is read. A run with a field such as "datetime1" makes the
 * date a field, otherwise its text counts. For the number it is enough that the shape exists.
 */
export function footersOf(slide: Slide): Footers {
  const { objects } = slide.content();
  const [date, number, footer] = ['dt', 'sldNum', 'ftr'].map((type) => find(objects, type));
  const dated = date?.text?.paragraphs[0];
  const field = dated?.runs.find((run) => run.field?.startsWith('datetime'))?.field;
  const footerText = footer?.text?.paragraphs[0];
  return {
    ...(dated && { date: field ? { field } : { text: paragraphText(dated) } }),
    ...(number && { number: true }),
    ...(footerText && { footer: paragraphText(footerText) }),
  };
}

/**
 * Field runs get a fixed text, and it is the field name that footersOf recognises a date by.
 */
function runsFor(type: string, { date, footer = '' }: Footers): Run[] {
  if (type === 'sldNum') return [{ text: '1', props: {}, field: 'slidenum' }];
  if (type === 'ftr') return [{ text: footer, props: {} }];
  if (date && 'field' in date) return [{ text: ' ', props: {}, field: date.field }];
  return [{ text: date?.text ?? '', props: {} }];
}

/** Puts the parts that are wanted where the slide's layout has a place for them. */
function withFooters(deck: Deck, slide: Slide, footers: Footers): Deck {
  const layout = layoutOf(deck, slide)?.content();
  const wanted = { dt: footers.date, ftr: footers.footer, sldNum: footers.number };
  return changeSheet(deck, slide.key, (sheet) => {
    let { objects } = sheet;
    for (const [type, value] of Object.entries(wanted)) {
      const old = find(objects, type);
      // An empty footer text counts as not wanted, while a date of { text: '' } is an object and
      // so keeps its shape.
      if (!value) {
        if (old) objects = objects.filter((object) => object !== old);
        continue;
      }
      const model = layoutModel(layout, { type });
      const paragraphs = [{ props: {}, runs: runsFor(type, footers) }];
      if (old) {
        // Position, id and name stay, but all former paragraphs give way to a single one.
        const changed = edited(old, { text: { ...old.text, paragraphs } });
        objects = objects.map((object) => (object === old ? changed : object));
      } else if (model?.placeholder) {
        const { x, y, w, h, geom, name, placeholder } = model;
        // Counted anew in each round, since objects may have grown: if 7 is the highest id and all
        // three are missing, they get 8, 9 and 10.
        const id = String(highestId(objects) + 1);
        const shape: Shape = {
          kind: 'shape',
          id,
          name,
          x,
          y,
          w,
          h,
          geom,
          placeholder,
          placed: 'by-layout',
          text: { paragraphs },
        };
        objects = [...objects, shape];
      }
    }
    return objects === sheet.objects ? sheet : { ...sheet, objects };
  });
}

export function setFooters(deck: Deck, keys: ReadonlySet<string>, footers: Footers): Deck {
  return deck.slides
    .filter(({ key }) => keys.has(key))
    .reduce((changed, slide) => withFooters(changed, slide, footers), deck);
}

/** Title slides, which often go without. */
export const isTitleSlide = (deck: Deck, slide: Slide): boolean => layoutOf(deck, slide)?.type === 'title';
