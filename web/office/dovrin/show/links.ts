import type { DrawingObject, Link } from '../../suite/drawing/model.ts';

/** Where something on a slide leads: the text that an element shows, or else its object or a group around it. */
export function linkAt(
  element: Element,
  [object, ...groups]: readonly DrawingObject[],
  when: 'link' | 'hover',
): Link | undefined {
  if (!object) return undefined;
  const around = [object, ...groups].find((one) => one[when])?.[when];
  const [p, r] = (element.closest<HTMLElement>('[data-run]')?.dataset.run ?? '').split('.').map(Number);
  if (p === undefined || r === undefined) return around;
  const [row, column] = (element.closest<HTMLElement>('[data-cell]')?.dataset.cell ?? '').split('.').map(Number);
  const text =
    object.kind === 'shape'
      ? object.text
      : object.kind === 'table'
        ? object.table.rows[row ?? 0]?.cells[column ?? 0]?.text
        : undefined;
  return text?.paragraphs[p]?.runs[r]?.props[when] ?? around;
}
