import type { DrawingObject, Fill } from '../../suite/drawing/model.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import type { Deck, Sheet, Slide } from '../model/deck.ts';
import { stackOf } from '../model/inheritance.ts';
import { surroundingsOf } from './surroundings.ts';

/** The sheets behind a slide show by what is no placeholder: those are only models for the slide's own objects. */
const shownBehind = ({ objects }: Sheet): DrawingObject[] => objects.filter(({ placeholder }) => !placeholder);

/**
 * A slide on the screen, in points; whoever shows it at another size puts a transform around it. One that is there to be
 * worked on has another kind of drawing for its own objects.
 */
export class SlideView {
  readonly element = document.createElement('div');
  /** The slide's own objects; those of the layout and the master lie in a layer behind. */
  readonly drawing: Drawing;
  private readonly behind: Drawing;
  private readonly still: boolean;
  /** What the surroundings were made of: while it is the same, only changed objects are drawn. */
  private ground: readonly unknown[] = [];

  constructor(editable?: Drawing) {
    this.still = editable === undefined;
    this.drawing = editable ?? new Drawing(document.createElement('div'), {});
    const back = document.createElement('div');
    this.element.className = 'slide';
    this.element.translate = false;
    this.element.append(back, this.drawing.layer);
    // Whoever works on a slide reaches only what is its own.
    back.inert = editable !== undefined;
    this.behind = new Drawing(back, {});
  }

  get surroundings(): Surroundings {
    return this.drawing.surroundings;
  }

  show(deck: Deck, slide: Slide): void {
    const { layout, master } = stackOf(deck, slide);
    const [own, near] = [slide.content(), layout?.content()];
    const { w, h } = deck.size;
    const { fill } = own.background ?? near?.background ?? master?.background ?? {};
    const { colorMap, covers } = own;
    const number = deck.slides.indexOf(slide) + deck.firstNumber;
    const ground = [slide.key, number, near, master, colorMap, covers, fill, w, h];
    if (ground.some((part, i) => part !== this.ground[i])) {
      this.ground = ground;
      const around = { ...surroundingsOf(deck, slide), still: this.still };
      const sheets = covers ? [] : near?.covers ? [near] : [master, near];
      // The old objects go first, or they would be drawn once more in the new surroundings.
      this.behind.show([]);
      this.drawing.show([]);
      this.behind.surround({ ...around, still: true });
      this.drawing.surround(around);
      this.behind.show([paper(fill, w, h), ...distinct(sheets.flatMap((sheet) => (sheet ? shownBehind(sheet) : [])))]);
      Object.assign(this.element.style, { width: `${w}pt`, height: `${h}pt` });
    }
    this.drawing.show(own.objects);
  }

  /** What an element shows: an object, and the groups around it. Those of the layout and the master count as well. */
  objectsAt(element: Element): DrawingObject[] {
    return (this.behind.layer.contains(element) ? this.behind : this.drawing).objectsAt(element);
  }

  close(): void {
    this.behind.close();
    this.drawing.close();
    this.element.remove();
  }
}

/** The ground is painted like any other area, with all that fills can do. */
const paper = (fill: Fill | undefined, w: number, h: number): DrawingObject => ({
  kind: 'shape',
  id: 'behind',
  name: '',
  x: 0,
  y: 0,
  w,
  h,
  geom: 'rect',
  ...(fill && { fill }),
});

/** Master and layout number their objects each for itself, and the painter knows objects by number. */
function distinct(objects: readonly DrawingObject[], around = 'behind'): DrawingObject[] {
  return objects.map((object, i) => {
    const id = `${around}-${i}`;
    return object.kind === 'group' ? { ...object, id, items: distinct(object.items, id) } : { ...object, id };
  });
}
