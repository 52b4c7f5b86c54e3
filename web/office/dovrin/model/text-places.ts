import type { DrawingObject, TextBody } from '../../suite/drawing/model.ts';
import { paragraphText } from '../../suite/drawing/text/changes.ts';
import { edited } from '../../suite/source/origins.ts';

/** Where texts stand on a slide: in shapes, and in the cells of tables. */

export interface TextPlace {
  /** The object's id. */
  id: string;
  /** Row and column in a table. */
  cell?: [row: number, column: number];
}

/** Every text of a slide in reading order, those in groups included. */
export function* textsOf(objects: readonly DrawingObject[]): Generator<TextPlace & { text: TextBody }> {
  for (const object of objects) {
    const { id } = object;
    if (object.kind === 'group') yield* textsOf(object.items);
    else if (object.kind === 'shape' && object.text) yield { id, text: object.text };
    else if (object.kind === 'table') {
      for (const [r, row] of object.table.rows.entries()) {
        for (const [c, { text, merged }] of row.cells.entries()) if (!merged) yield { id, cell: [r, c], text };
      }
    }
  }
}

export const isSamePlace = (a: TextPlace, b: TextPlace): boolean => a.id === b.id && String(a.cell) === String(b.cell);

/** Changes each text of an object. The same object comes back when none of them changed. */
export function changeTexts(
  object: DrawingObject,
  change: (text: TextBody, cell?: TextPlace['cell']) => TextBody,
): DrawingObject {
  if (object.kind === 'shape' && object.text) {
    const text = change(object.text);
    return text === object.text ? object : edited(object, { text });
  }
  if (object.kind === 'group') {
    const items = object.items.map((item) => changeTexts(item, change));
    return items.every((item, i) => item === object.items[i]) ? object : edited(object, { items });
  }
  if (object.kind !== 'table') return object;
  const rows = object.table.rows.map((row, r) => {
    const cells = row.cells.map((cell, c) => {
      const text = change(cell.text, [r, c]);
      return text === cell.text ? cell : edited(cell, { text });
    });
    return cells.every((cell, c) => cell === row.cells[c]) ? row : edited(row, { cells });
  });
  if (rows.every((row, r) => row === object.table.rows[r])) return object;
  return edited(object, { table: edited(object.table, { rows }) });
}

export const plainText = ({ paragraphs }: TextBody): string => paragraphs.map(paragraphText).join('\n');
