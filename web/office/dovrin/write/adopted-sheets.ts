/*
 * Gives masters and layouts that come from another package their own parts in the package being
 * saved, with the ids and relationships that tie them together. Names and master ids are settled
 * at once, since the parts lead to each other by name, while texts are made only when a part's
 * `write` is called. One running id serves the masters first and then the layout entries inside
 * each master's text.
 */
import { kid, kids, num } from '../../suite/drawing/read/elements.ts';
import { patchStartTags } from '../../suite/package/merge.ts';
import type { OutputSession, RelationshipBuilder } from '../../suite/package/output.ts';
import { parse } from '../../suite/package/source-text.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { originalOf, type PartPlace } from '../../suite/source/origins.ts';
import { removeLinks } from '../../suite/source/remove-links.ts';
import type { DocumentPart } from '../../suite/source/save-package.ts';
import type { Deck, Layout, Master, Sheet } from '../model/deck.ts';
import { partOf } from '../read/deck.ts';
import { copyRelationships } from './copies.ts';
import { themePartXml } from './theme.ts';

/** Masters and layouts that were taken over from another presentation become new parts of this one. */
export interface AdoptedSheets {
  parts: DocumentPart[];
  /** Their parts by their keys. */
  names: ReadonlyMap<string, string>;
  /** What the presentation's own part lists. */
  masters: readonly { id: number; part: string; theme: string }[];
}

/**
 * The caller hands this in, so that adopted sheets get the same treatment of links and media as
 * its other sheets.
 */
type WriteSheet = (
  text: string,
  sheet: Sheet,
  place: { session: OutputSession; rels: RelationshipBuilder; from: PartPlace },
) => string;

/** Masters and layouts are numbered together, from here on. */
const FIRST_ID = 2 ** 31;
const TYPE = 'application/vnd.openxmlformats-officedocument';

/**
 * The main part lists the masters and each master part lists its layouts, so both kinds of list
 * are read. The floor of `FIRST_ID - 1` makes the next id 2147483648 when all ids in the file are
 * lower; a highest id of 2147483660 leads to 2147483661.
 */
function highestId(pkg: SourcePackage): number {
  const lists = [pkg.main ?? '', ...pkg.names.filter((name) => /slideMasters\/[^/]*$/.test(name))].flatMap((part) => {
    const root = parse(pkg.text(part) ?? '');
    return [...kids(kid(root, 'sldMasterIdLst')), ...kids(kid(root, 'sldLayoutIdLst'))];
  });
  return Math.max(FIRST_ID - 1, ...lists.map((item) => num(item, 'id', 0)));
}

export function adoptedSheets(
  pkg: SourcePackage,
  deck: Deck,
  nameFor: (stem: string) => string,
  write: WriteSheet,
): AdoptedSheets {
  const isAdopted = ({ source }: Master | Layout) => source !== undefined && source.pkg !== pkg;
  const masters = deck.masters.filter(isAdopted);
  if (masters.length === 0) return { parts: [], names: new Map(), masters: [] };
  const layouts = deck.layouts.filter(isAdopted);
  const names = new Map([
    ...masters.map(({ key }) => [key, nameFor('ppt/slideMasters/slideMaster')] as const),
    ...layouts.map(({ key }) => [key, nameFor('ppt/slideLayouts/slideLayout')] as const),
  ]);
  let id = highestId(pkg);
  const listed = masters.map(({ key }) => ({
    id: ++id,
    part: names.get(key) ?? '',
    theme: nameFor('ppt/theme/theme'),
  }));

  /** A part with the relationships of the one that it comes from, of which those to `own` lead to new parts. */
  const part = (
    name: string,
    type: string,
    from: PartPlace,
    own: readonly (readonly [part: string, name: string])[],
    text: (rels: RelationshipBuilder, session: OutputSession) => string,
  ): DocumentPart => ({
    name,
    contentType: `${TYPE}.${type}+xml`,
    changed: true,
    // Relationships keep their old ids, so the references in the source's text still fit. The ids
    // that lead nowhere now go to `removeLinks`.
    write: (rels, session) => {
      const lost = copyRelationships(from, rels, session, new Map(own));
      return removeLinks(text(rels, session), lost);
    },
  });

  const parts = masters.flatMap(({ key, content, source }, i): DocumentPart[] => {
    const { part: name, theme: themeName } = listed[i] ?? {};
    if (!source || name === undefined || themeName === undefined) return [];
    const own = layouts.filter(({ master }) => master === key);
    const theme = partOf(source.pkg, source.part, 'theme') ?? '';
    // `copyRelationships` drops links to layouts unless this map names them, so a layout that the
    // deck no longer has ends up among the lost ids.
    const links = own.map((layout) => [layout.source?.part ?? '', names.get(layout.key) ?? ''] as const);
    const textOf = (place: PartPlace) => place.pkg.text(place.part) ?? '';
    // Runs when the master is written, after all masters have their ids. With one master at
    // 2147483648, two layouts and three entries in the text, the entries get 2147483649,
    // 2147483650 and, once `numbers` is used up, 2147483651.
    const numbered = () => {
      const numbers = own.map(() => ++id);
      return patchStartTags(textOf(source), ({ localName }) =>
        localName === 'sldLayoutId' ? { id: String(numbers.shift() ?? ++id) } : null,
      );
    };
    return [
      part(name, 'presentationml.slideMaster', source, [...links, [theme, themeName]], (rels, session) =>
        write(numbered(), content(), { session, rels, from: source }),
      ),
      part(themeName, 'theme', { pkg: source.pkg, part: theme }, [], () => {
        // A theme that is still the same object as in the original sheet goes over as its source
        // text.
        const sheet = content();
        const text = textOf({ pkg: source.pkg, part: theme });
        return originalOf(sheet)?.theme === sheet.theme ? text : themePartXml(text, sheet.theme, sheet.themeName);
      }),
      ...own.flatMap((layout): DocumentPart[] => {
        const from = layout.source;
        if (!from) return [];
        return [
          part(
            names.get(layout.key) ?? '',
            'presentationml.slideLayout',
            from,
            [[source.part, name]],
            (rels, session) => write(textOf(from), layout.content(), { session, rels, from }),
          ),
        ];
      }),
    ];
  });
  return { parts, names, masters: listed };
}
