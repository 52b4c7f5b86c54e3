import type { DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { Drawing } from '../../suite/drawing/paint/drawing.ts';
import { t } from '../../suite/page/i18n.ts';
import { isFooter, isTitle } from '../model/inheritance.ts';

/** Empty placeholders say what belongs in them. Nothing of it is part of the slide, nor of its pictures. */

const PROMPTS: Readonly<Record<string, string>> = {
  title: 'Click to add title',
  ctrTitle: 'Click to add title',
  subTitle: 'Click to add subtitle',
  pic: 'Click to add a picture',
};

export const isEmptyText = ({ text }: Shape): boolean =>
  !text?.paragraphs.some(({ runs }) => runs.some((run) => run.text !== '' || run.field !== undefined));

const shown = new WeakMap<Shape, Shape>();

function prompting(shape: Shape): Shape {
  const known = shown.get(shape);
  if (known) return known;
  const text = t(PROMPTS[shape.placeholder?.type ?? ''] ?? 'Click to add text');
  const [first] = shape.text?.paragraphs ?? [];
  const paragraph = { props: first?.props ?? {}, runs: [{ text, props: first?.endProps ?? {} }] };
  const prompt: Shape = { ...shape, text: { ...shape.text, paragraphs: [paragraph] } };
  shown.set(shape, prompt);
  return prompt;
}

export const isPrompting = (object: DrawingObject): object is Shape =>
  object.kind === 'shape' && object.placeholder !== undefined && !isFooter(object) && isEmptyText(object);

/** A slide's objects as they are worked on: empty placeholders show their prompts, but for the one that is typed in. */
export class PromptingDrawing extends Drawing {
  private typedIn: string | null = null;
  private list: readonly DrawingObject[] = [];

  override show(objects: readonly DrawingObject[], quick = false): void {
    this.list = objects;
    const prompts = (object: DrawingObject): object is Shape => object.id !== this.typedIn && isPrompting(object);
    super.show(
      objects.map((object) => (prompts(object) ? prompting(object) : object)),
      quick,
    );
    for (const object of objects) this.elementOf(object.id)?.classList.toggle('prompting', prompts(object));
  }

  /** Shows all prompts, but for that of one object. */
  prompt(typedIn: string | null): void {
    this.typedIn = typedIn;
    this.show(this.list);
  }
}

/** What a slide is called in lists: its title, where it has one. */
export function titleOf(objects: readonly DrawingObject[]): string {
  const title = objects.find((object) => isTitle(object));
  const paragraphs = title?.kind === 'shape' ? (title.text?.paragraphs ?? []) : [];
  return paragraphs
    .flatMap(({ runs }) => runs.map(({ text }) => text))
    .join('')
    .replaceAll('\n', ' ')
    .trim();
}
