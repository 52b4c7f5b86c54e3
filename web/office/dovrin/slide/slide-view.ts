import type { DrawingObject, Fill } from '../../suite/drawing/model.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import type { Deck, Sheet, Slide } from '../model/deck.ts';
import { stackOf } from '../model/inheritance.ts';
import { surroundingsOf } from './surroundings.ts';

/** The sheets behind a slide show by what is no placeholder: those are only models for the slide's own objects. */
const shownBehind = ({ objects }: Sheet): DrawingObject[] => objects.filter(({ placeholder }) => !placeholder);

export interface SlideViewOptions {
  /** Replaces the slide's objects by what shows of them, as a prompt in an empty placeholder. */
  shown?: (objects: readonly DrawingObject[]) => readonly DrawingObject[];
  /** The slide is there to be looked at, not to be worked on. */
  still?: boolean;
}

/** A slide on the screen, in points; whoever shows it at another size puts a transform around it. */
export class SlideView {
  readonly element = document.createElement('div');
  /** The slide's own objects; those of the layout and the master lie in a layer behind. */
  readonly drawing: Drawing;
  private readonly behind: Drawing;
  private readonly options: SlideViewOptions;
  /** What the surroundings were made of: while it is the same, only changed objects are drawn. */
  private ground: readonly unknown[] = [];

  constructor(options: SlideViewOptions = {}) {
    this.options = options;
    const [back, front] = [document.createElement('div'), document.createElement('div')];
    this.element.className = 'slide';
    this.element.translate = false;
    this.element.append(back, front);
    back.inert = true;
    this.behind = new Drawing(back, {});
    this.drawing = new Drawing(front, {});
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
    const { shown = (objects) => objects, still = false } = this.options;
    if (ground.some((part, i) => part !== this.ground[i])) {
      this.ground = ground;
      const around = { ...surroundingsOf(deck, slide), still };
      const sheets = covers ? [] : near?.covers ? [near] : [master, near];
      // The old objects go first, or they would be drawn once more in the new surroundings.
      this.behind.show([]);
      this.drawing.show([]);
      this.behind.surround({ ...around, still: true });
      this.drawing.surround(around);
      this.behind.show([paper(fill, w, h), ...distinct(sheets.flatMap((sheet) => (sheet ? shownBehind(sheet) : [])))]);
      Object.assign(this.element.style, { width: `${w}pt`, height: `${h}pt` });
    }
    this.drawing.show(shown(own.objects));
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
  id: 'paper',
  name: '',
  x: 0,
  y: 0,
  w,
  h,
  geom: 'rect',
  ...(fill && { fill }),
});

/** Master and layout number their objects each for itself, and the painter knows objects by number. */
function distinct(objects: readonly DrawingObject[]): DrawingObject[] {
  return objects.map((object, i) => ({ ...object, id: `behind-${i}` }));
}
