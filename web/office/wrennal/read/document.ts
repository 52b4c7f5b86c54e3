/*
 * Puts a whole document together from the parts of a package. It checks that the main part is a
 * Word document, follows the relationships of that part to the others, and reads settings and
 * theme first, because the theme's fonts depend on a language from the settings and the property
 * readers need the theme. Notes, headers and footers go into one record of stories, beside the
 * main body. A part that is absent is read as an empty element, so the readers for styles, lists,
 * settings and comments run in either case.
 */
import type { Theme } from '../../suite/drawing/model.ts';
import { partContext } from '../../suite/drawing/read/context.ts';
import { at, descAll, kid, kids, present } from '../../suite/drawing/read/elements.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import { readTheme } from '../../suite/drawing/read/theme.ts';
import { relationshipType } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import { newKey, type Story } from '../model/blocks.ts';
import type { Comment, Doc, Settings, Source } from '../model/document.ts';
import { BodyReader } from './body.ts';
import { lists } from './lists.ts';
import { flag, points, whole } from './measures.ts';
import { PropertyReader } from './properties.ts';
import { noteNumbers, section } from './section.ts';
import { styles } from './styles.ts';

/**
 * Stands in for a part that the package does not have. It has no children, so the readers find
 * nothing in it and fall back to their defaults.
 */
const EMPTY = '<w:none xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"/>';

type PartKind = keyof Source['parts'];
/**
 * Each word is both the field in `Source['parts']` and the ending of the relationship type that
 * `leadsTo` looks for, so the spelling has to fit both.
 */
const KINDS: readonly PartKind[] = ['styles', 'numbering', 'settings', 'footnotes', 'endnotes', 'comments'];

/** The scripts under which a theme lists its Chinese, Japanese and Korean fonts, by language. */
const THEME_SCRIPTS: readonly (readonly [RegExp, string])[] = [
  [/^zh-(TW|HK|MO)|Hant/i, 'Hant'],
  [/^zh/i, 'Hans'],
  [/^ja/i, 'Jpan'],
  [/^ko/i, 'Hang'],
];

function settings(root: XmlElement): Settings {
  const [protection, compat] = [kid(root, 'documentProtection'), kid(root, 'compat')];
  const mode = kids(compat, 'compatSetting').find((entry) => at(entry, 'name') === 'compatibilityMode');
  // Protection may be described in the file without being in force. The kind of protection is
  // passed on only when it is enforced.
  const enforced = /^(1|true|on)$/.test(at(protection, 'enforcement') ?? '');
  // Without a value of its own the document gets tab stops 36 points apart, half an inch.
  const record: Settings = {
    defaultTab: points(kid(root, 'defaultTabStop'), 'val') ?? 36,
    ...present({
      evenAndOdd: flag(root, 'evenAndOddHeaders'),
      mirrorMargins: flag(root, 'mirrorMargins'),
      gutterAtTop: flag(root, 'gutterAtTop'),
      trackChanges: flag(root, 'trackRevisions'),
      protection: enforced ? (at(protection, 'edit') ?? undefined) : undefined,
      compatibility: whole(mode, 'val'),
      addsSpacing: flag(compat, 'doNotUseHTMLParagraphAutoSpacing'),
      notes: present({
        footnote: noteNumbers(kid(root, 'footnotePr')),
        endnote: noteNumbers(kid(root, 'endnotePr')),
      }),
    }),
  };
  return readFrom(record, root);
}

function comments(root: XmlElement): Record<string, Comment> {
  const entries = kids(root, 'comment').map((element) => {
    const id = at(element, 'id') ?? '';
    // A comment becomes plain text: the pieces of a paragraph are joined without a gap and
    // paragraphs by a line break. The pieces "a" and "b" followed by a paragraph "c" give "ab", a
    // new line, "c".
    const text = descAll(element, 'p')
      .map((paragraph) =>
        descAll(paragraph, 't')
          .map(({ textContent }) => textContent)
          .join(''),
      )
      .join('\n');
    const about = present({ initials: at(element, 'initials') ?? undefined, date: at(element, 'date') ?? undefined });
    return [id, { id, author: at(element, 'author') ?? '', text, ...about }] as const;
  });
  // If two comments had the same id, the later one would stay.
  return Object.fromEntries(entries);
}

/** The theme, with the fonts that it has for the document's East Asian language. */
function themeOf(root: XmlElement, language: string): Theme {
  const theme = readTheme(root);
  // The first match counts, so the order of the table matters: "zh-TW" fits both Chinese patterns
  // and gets "Hant", while "zh-CN" gets past the first and takes "Hans".
  const script = THEME_SCRIPTS.find(([pattern]) => pattern.test(language))?.[1];
  const scheme = descAll(root, 'fontScheme')[0];
  const listed = (name: string) =>
    at(
      kids(kid(scheme, name), 'font').find((font) => at(font, 'script') === script),
      'typeface',
    ) ?? undefined;
  if (!script || !theme.fonts) return theme;
  // A font that the theme already names stays. The list by script just fills a gap.
  const [majorEA, minorEA] = [theme.fonts.majorEA ?? listed('majorFont'), theme.fonts.minorEA ?? listed('minorFont')];
  return { ...theme, fonts: { ...theme.fonts, ...present({ majorEA, minorEA }) } };
}

/** Reads a document. Nothing that the file holds is lost: what the app has no record for stays in the package. */
export function readDocument(pkg: SourcePackage): Doc {
  const { main } = pkg;
  const text = main && pkg.text(main);
  if (!main || !text || !pkg.type(main)?.includes('word'))
    throw new Error('The file does not contain a Word document.');
  // A relationship whose part is not in the package counts as absent, so what follows need not
  // check for it again. The first that fits is taken.
  const leadsTo = (kind: string) =>
    pkg.rels(main).find(({ type, part }) => part && pkg.has(part) && relationshipType(type)?.endsWith(`/${kind}`))
      ?.part;
  const parts: Source['parts'] = { main, ...present(Object.fromEntries(KINDS.map((kind) => [kind, leadsTo(kind)]))) };
  const rootOf = (name: string | undefined) => parse((name && pkg.text(name)) || EMPTY);

  const settingsRoot = rootOf(parts.settings);
  const language = at(kid(settingsRoot, 'themeFontLang'), 'eastAsia') ?? '';
  const themePart = leadsTo('theme');
  const theme = themePart ? themeOf(rootOf(themePart), language) : undefined;
  // Readers are made per part because relationship ids have a meaning only within the part that
  // uses them, and because records are tied to that part.
  const readerOf = (part: string) => {
    const from = { pkg, part };
    const reader = new PropertyReader(theme, from);
    return { reader, from, drawings: partContext(pkg, part, theme) };
  };

  // Notes are stored by kind and number, such as "footnote/2", which is what a note reference in
  // the text holds. Headers and footers are stored by the name of their part.
  const stories: Record<string, Story> = {};
  function readNotes(kind: 'footnote' | 'endnote', part: string | undefined): void {
    if (!part) return;
    const body = new BodyReader(readerOf(part));
    for (const element of kids(rootOf(part), kind)) {
      const type = at(element, 'type');
      const id = `${kind}/${at(element, 'id') ?? ''}`;
      // A note with a type other than normal is not a note that somebody wrote but one such as the
      // line above the notes, and it is marked as a separator.
      const story: Story = {
        t: 'story',
        id,
        kind,
        ...(type && type !== 'normal' && { separator: true }),
        blocks: body.blocks(element),
      };
      stories[id] = readFrom(story, element, { pkg, part });
    }
  }
  for (const { type, part } of pkg.rels(main)) {
    const kind = /\/(header|footer)$/.exec(type ?? '')?.[1] as 'header' | 'footer' | undefined;
    if (!kind || !part || !pkg.has(part)) continue;
    const root = rootOf(part);
    const blocks = new BodyReader(readerOf(part)).blocks(root);
    stories[part] = readFrom({ t: 'story', id: part, kind, blocks }, root, { pkg, part });
  }
  readNotes('footnote', parts.footnotes);
  readNotes('endnote', parts.endnotes);

  const context = readerOf(main);
  const body = kid(parse(text), 'body');
  if (!body) throw new Error('The file does not contain a Word document.');
  const blocks = new BodyReader(context).blocks(body);
  // The body's own section properties are those of the last section. Where there are none the
  // section is read from the empty element, and it gets no `from`, as there is no place in the
  // source to name.
  const last = kid(body, 'sectPr');
  const [stylesPart, listsPart] = [readerOf(parts.styles ?? ''), readerOf(parts.numbering ?? '')];
  return {
    main: readFrom({ t: 'story', id: 'main', kind: 'main', blocks: withText(blocks) }, body, context.from),
    section: section(last ?? parse(EMPTY), { theme, ...(last && { from: context.from }) }),
    stories,
    styles: styles(rootOf(parts.styles), stylesPart.reader),
    lists: lists(rootOf(parts.numbering), listsPart.reader, listsPart.drawings),
    settings: settings(settingsRoot),
    comments: comments(rootOf(parts.comments)),
    ...(theme && { theme }),
    source: { pkg, parts },
  };
}

/** There is always a paragraph to write in. */
function withText(blocks: Story['blocks']): Story['blocks'] {
  // Kept blocks and marks do not count, since no text can be typed there. If there is nothing
  // else, an empty paragraph is added at the end, and the blocks before it stay. It is not tied to
  // the source.
  return blocks.some(({ t }) => t === 'p' || t === 'tbl')
    ? blocks
    : [...blocks, { t: 'p', key: newKey(), pPr: {}, runs: [] }];
}
