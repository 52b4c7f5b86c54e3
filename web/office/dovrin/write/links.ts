import type { DrawingObject, Link, Paragraph, TextBody } from '../../suite/drawing/model.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { changeTexts } from '../model/text-places.ts';

/** Links to slides that are no longer there, which no program could open. */

type IsDead = (link: Link | undefined) => boolean;

/** The record without the links that are dead; itself when none is. */
function withLiving<T extends { link?: Link; hover?: Link }>(record: T, isDead: IsDead): T {
  const { link, hover, ...rest } = record;
  if (!isDead(link) && !isDead(hover)) return record;
  return { ...rest, ...(link && !isDead(link) && { link }), ...(hover && !isDead(hover) && { hover }) } as T;
}

/** The list as it is when no item changes. */
function mapped<T>(items: readonly T[], change: (item: T) => T): readonly T[] {
  const changed = items.map(change);
  return changed.every((item, i) => item === items[i]) ? items : changed;
}

function inParagraph(paragraph: Paragraph, isDead: IsDead): Paragraph {
  const runs = mapped(paragraph.runs, (run) => {
    const props = withLiving(run.props, isDead);
    return props === run.props ? run : edited(run, { props });
  });
  return runs === paragraph.runs ? paragraph : edited(paragraph, { runs: [...runs] });
}

function inText(text: TextBody, isDead: IsDead): TextBody {
  const paragraphs = mapped(text.paragraphs, (paragraph) => inParagraph(paragraph, isDead));
  return paragraphs === text.paragraphs ? text : { ...text, paragraphs: [...paragraphs] };
}

function unlinked(object: DrawingObject, isDead: IsDead): DrawingObject {
  const living = withLiving(object, isDead);
  const own = living === object ? object : editedFrom(living, object);
  if (own.kind !== 'group') return own;
  const items = mapped(own.items, (item) => unlinked(item, isDead));
  return items === own.items ? own : edited(own, { items: [...items] });
}

/** The objects without links to anything but these parts and slides. */
export function withoutDeadLinks(
  objects: readonly DrawingObject[],
  alive: ReadonlySet<string>,
): readonly DrawingObject[] {
  const isDead: IsDead = (link) => link?.part !== undefined && !alive.has(link.part);
  return mapped(objects, (object) => changeTexts(unlinked(object, isDead), (text) => inText(text, isDead)));
}
