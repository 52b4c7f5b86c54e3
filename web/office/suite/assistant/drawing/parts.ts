import type { Parts } from '../props/prop.ts';

/** The parts of a drawing by the names in their `data-p` or `data-k`. */
export function partsOf(drawing: SVGElement, kind: 'p' | 'k'): Parts {
  const found = drawing.querySelectorAll<SVGElement>(`[data-${kind}]`);
  return Object.fromEntries(Array.from(found, (part) => [part.dataset[kind], part]));
}
