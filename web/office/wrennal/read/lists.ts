/*
 * Turns the numbering part into two tables: the templates, keyed by abstractNumId, and the lists,
 * keyed by numId, that name a template and may override its levels. Picture bullets are gathered
 * first, because reading a level looks its picture up by id. Templates and overrides go through
 * the same level reader, so a replaced level has the same shape as an original one. A list keeps
 * its template's id as text, and the template itself is not looked up here.
 */
import { at, descAll, kid, kids, present, rid } from '../../suite/drawing/read/elements.ts';
import type { DrawingContext } from '../../suite/drawing/model.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import type { ListLevel, Lists, ListTemplate, ListUse } from '../model/document.ts';
import type { Align } from '../model/props.ts';
import { flag, valueOf, whole } from './measures.ts';
import type { PropertyReader } from './properties.ts';

/**
 * Another suffix, or none at all, is read as a tab.
 */
const AFTER = new Set(['tab', 'space', 'nothing']);

export function lists(root: XmlElement, reader: PropertyReader, drawings: DrawingContext): Lists {
  const pictures = new Map(
    kids(root, 'numPicBullet').map((bullet) => {
      // The first imagedata wins over a blip. The relation id of the image is tried under the
      // default name first and then as embed.
      const image = descAll(bullet, 'imagedata')[0] ?? descAll(bullet, 'blip')[0];
      const id = rid(image) ?? rid(image, 'embed');
      return [at(bullet, 'numPicBulletId'), (id && drawings.media?.(id)) || undefined];
    }),
  );

  function level(element: XmlElement): ListLevel {
    const after = valueOf(element, 'suff') ?? 'tab';
    const record: ListLevel = {
      start: whole(kid(element, 'start'), 'val') ?? 0,
      format: valueOf(element, 'numFmt') ?? 'decimal',
      text: valueOf(element, 'lvlText') ?? '',
      after: (AFTER.has(after) ? after : 'tab') as ListLevel['after'],
      pPr: reader.paragraph(kid(element, 'pPr')),
      rPr: reader.run(kid(element, 'rPr')),
      ...present({
        align: valueOf(element, 'lvlJc')?.replace('start', 'left').replace('end', 'right') as Align | undefined,
        style: valueOf(element, 'pStyle'),
        restart: whole(kid(element, 'lvlRestart'), 'val'),
        legal: flag(element, 'isLgl'),
        picture: pictures.get(valueOf(element, 'lvlPicBulletId') ?? null),
      }),
    };
    return readFrom(record, element);
  }

  function levels(element: XmlElement): (ListLevel | undefined)[] {
    const found: (ListLevel | undefined)[] = [];
    // Placed by ilvl and not by order in the file: entries for 0 and 2 alone leave a hole at 1,
    // hence the undefined in the type. A repeated ilvl keeps the last entry.
    for (const entry of kids(element, 'lvl')) found[whole(entry, 'ilvl') ?? 0] = level(entry);
    return found;
  }

  function use(element: XmlElement): ListUse {
    // An override can carry a new start, a whole new level, or both. Missing values stay
    // undefined, so a start of 0 remains different from no start.
    const overrides = kids(element, 'lvlOverride').map((override) => {
      const own = kid(override, 'lvl');
      const start = whole(kid(override, 'startOverride'), 'val');
      return [whole(override, 'ilvl') ?? 0, present({ start, level: own ? level(own) : undefined })] as const;
    });
    return readFrom(
      { template: valueOf(element, 'abstractNumId') ?? '', overrides: Object.fromEntries(overrides) },
      element,
    );
  }

  const templates = kids(root, 'abstractNum').map((element): [string, ListTemplate] => [
    at(element, 'abstractNumId') ?? '',
    readFrom(
      {
        levels: levels(element),
        ...present({ styleLink: valueOf(element, 'numStyleLink'), style: valueOf(element, 'styleLink') }),
      },
      element,
    ),
  ]);
  const nums = kids(root, 'num').map((element): [string, ListUse] => [at(element, 'numId') ?? '', use(element)]);
  return readFrom({ templates: Object.fromEntries(templates), nums: Object.fromEntries(nums) }, root);
}
