import type { Fill, Line, Picture, Shadow, Shape } from '../model.ts';
import type { Surroundings } from './surroundings.ts';

export interface Look {
  fill?: Fill;
  line?: Line;
  shadow?: Shadow | null;
}

type Drawn = Look & Pick<Shape, 'style'>;

const own = ({ fill, line, shadow, style }: Drawn): Look => ({
  fill: fill ?? style?.fill,
  line: line ?? style?.line,
  // Null says that there is none, whatever the style has.
  shadow: shadow === undefined ? style?.shadow : shadow,
});

/** How a shape looks, with what it takes from its style and from the layout. */
export function lookOf(object: Shape | Picture, around: Surroundings): Look {
  const looks = [object, ...(around.models?.(object) ?? [])].map(own);
  const first = <K extends keyof Look>(key: K): Look[K] => looks.find((look) => look[key] !== undefined)?.[key];
  return { fill: first('fill'), line: first('line'), shadow: first('shadow') };
}
