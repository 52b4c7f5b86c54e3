import type { DrawingObject, Link, Paragraph, TextBody } from '../../suite/drawing/model.ts';
import { edit } from '../model/changes.ts';

/** Links to slides that are no longer there, which no program could open. */

type IsDead = (link: Link | undefined) => boolean;

/** The list as it is when no item changes. */
function mapped<T>(items: readonly T[], change: (item: T) => T): readonly T[] {
  const changed = items.map(change);
  return changed.every((item, i) => item === items[i]) ? items : changed;
}

function inParagraph(paragraph: Paragraph, isDead: IsDead): Paragraph {
  const runs = mapped(paragraph.runs, (run) => {
    const { link, ...props } = run.props;
    return isDead(link) ? edit(run, { props }) : run;
  });
  return runs === paragraph.runs ? paragraph : edit(paragraph, { runs: [...runs] });
}

function inText(text: TextBody, isDead: IsDead): TextBody {
  const paragraphs = mapped(text.paragraphs, (paragraph) => inParagraph(paragraph, isDead));
  return paragraphs === text.paragraphs ? text : { ...text, paragraphs: [...paragraphs] };
}

function inObject(object: DrawingObject, isDead: IsDead): DrawingObject {
  const { link: _, ...unlinked } = object;
  const own = isDead(object.link) ? edit(object, { ...unlinked, link: undefined } as Partial<DrawingObject>) : object;
  if (own.kind === 'group') {
    const items = mapped(own.items, (item) => inObject(item, isDead));
    return items === own.items ? own : edit(own, { items: [...items] });
  }
  if (own.kind === 'shape' && own.text) {
    const text = inText(own.text, isDead);
    return text === own.text ? own : edit(own, { text });
  }
  if (own.kind !== 'table') return own;
  const rows = mapped(own.table.rows, (row) => {
    const cells = mapped(row.cells, (cell) => {
      const text = inText(cell.text, isDead);
      return text === cell.text ? cell : edit(cell, { text });
    });
    return cells === row.cells ? row : edit(row, { cells: [...cells] });
  });
  return rows === own.table.rows ? own : edit(own, { table: edit(own.table, { rows: [...rows] }) });
}

/** The objects without links to anything but these parts and slides. */
export function withoutDeadLinks(
  objects: readonly DrawingObject[],
  alive: ReadonlySet<string>,
): readonly DrawingObject[] {
  const isDead: IsDead = (link) => link?.part !== undefined && !alive.has(link.part);
  return mapped(objects, (object) => inObject(object, isDead));
}
