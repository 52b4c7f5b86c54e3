import type * as Docx from 'docx';
import type { ExportBlock, ListPlace } from '../blocks/blocks.ts';
import { WORD_NS, XML_HEAD } from './fonts.ts';
import { NO_FIRST_LINE } from './looks.ts';
import type { ExportStyleSheet } from './style-sheet.ts';

const LEVELS = 9;
const BULLETS = ['•', '◦', '▪'];
const REFERENCES = { ordered: 'kb-ol', bullets: 'kb-ul' } as const;
const referenceOf = ({ ordered }: Pick<ListPlace, 'ordered'>) => (ordered ? REFERENCES.ordered : REFERENCES.bullets);
const levelOf = ({ level }: ListPlace) => Math.min(LEVELS - 1, level);

/** The library needs to know the names; the definitions are in the part that is written here. */
export const numberingNames = { config: Object.values(REFERENCES).map((reference) => ({ reference, levels: [] })) };

/** The room for a marker: a bullet takes about one character, two digits with their dot about two. */
function slotOf({ roles }: ExportStyleSheet, ordered: boolean): number {
  return roles.body.size * 10 * (ordered ? 2 : 1);
}

/** What a paragraph of a list has instead of the indent of its role. */
export function listLook(sheet: ExportStyleSheet, list: ListPlace): Docx.IParagraphOptions {
  const inner = sheet.listIndent * list.level;
  if (list.cont) return { indent: { left: slotOf(sheet, list.ordered) + inner, ...NO_FIRST_LINE } };
  if (list.task) return { indent: { left: inner, ...NO_FIRST_LINE } };
  return { numbering: { reference: referenceOf(list), level: levelOf(list), instance: list.instance } };
}

function* listsIn(blocks: readonly ExportBlock[]): Generator<ListPlace> {
  for (const block of blocks) {
    if (block.kind === 'para' && block.list) yield block.list;
    if (block.kind !== 'table') continue;
    for (const { blocks: inner } of block.rows.flat()) yield* listsIn(inner);
  }
}

/**
 * The package's numbering. The library's own can't tell where a list starts, nor give indents in characters, by which
 * Word goes.
 */
export function numberingXml(document: Docx.Document, sheet: ExportStyleSheet, blocks: readonly ExportBlock[]): string {
  const lists = new Map([...listsIn(blocks)].map((list) => [list.instance, list]));
  for (const list of lists.values()) {
    document.Numbering.createConcreteNumberingInstance(referenceOf(list), list.instance);
  }
  const numbers = document.Numbering.ConcreteNumbering.flatMap(({ numId, reference, instance }) => {
    const list = lists.get(instance);
    if (!list || referenceOf(list) !== reference) return [];
    const restart = `<w:startOverride w:val="${list.start}"/>`;
    return (
      `<w:num w:numId="${numId}"><w:abstractNumId w:val="${list.ordered ? 0 : 1}"/>` +
      `<w:lvlOverride w:ilvl="${levelOf(list)}">${restart}</w:lvlOverride></w:num>`
    );
  });
  const definitions = [true, false].map((ordered, id) => definition(sheet, ordered, id));
  return `${XML_HEAD}<w:numbering xmlns:w="${WORD_NS}">${definitions.join('')}${numbers.join('')}</w:numbering>`;
}

function definition(sheet: ExportStyleSheet, ordered: boolean, id: number): string {
  const slot = slotOf(sheet, ordered);
  const chars = Math.round((slot * 10) / sheet.roles.body.size);
  const levels = Array.from({ length: LEVELS }, (_, level) => {
    const text = ordered ? `%${level + 1}.` : BULLETS[level % BULLETS.length];
    return (
      `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${ordered ? 'decimal' : 'bullet'}"/>` +
      `<w:suff w:val="space"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/>` +
      `<w:pPr><w:ind w:left="${slot + sheet.listIndent * level}" w:hanging="${slot}" w:hangingChars="${chars}"` +
      ` w:firstLineChars="0"/></w:pPr></w:lvl>`
    );
  });
  const kind = '<w:multiLevelType w:val="hybridMultilevel"/>';
  return `<w:abstractNum w:abstractNumId="${id}">${kind}${levels.join('')}</w:abstractNum>`;
}
