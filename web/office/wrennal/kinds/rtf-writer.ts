/*
 * Turns a document into one RTF string. The body is written first, and fonts and colours get their
 * numbers as runs use them; only then can the tables at the head of the file be made. Blocks lead
 * to paragraphs and tables, paragraphs to runs, and runs to notes and shapes, whose own blocks
 * pass through the same methods again. The text being written is shared state, set for an inner
 * text and put back after it, because list labels are looked up in it. Looks come resolved from
 * the cascade and are spelled out on paragraphs and runs, with no style sheet.
 */
import { type Cascade, cascadeOf } from '../model/cascade.ts';
import type { Shape } from '../../suite/drawing/model.ts';
import type { Block, DrawingItem, FloatPlace, Item, Paragraph, Table, TextBox } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import { paragraphsIn } from '../model/places.ts';
import type { PageKind, RunProps, Section } from '../model/props.ts';
import { ALIGNED, RELATIVE, SHAPE_TYPES } from './rtf-shapes.ts';

/**
 * An image file as it is embedded; the writer finds it by the media id of a picture.
 */
export interface RtfPicture {
  bytes: Uint8Array;
  /**
   * Only image/jpeg is told apart; bytes of another type are labelled as PNG.
   */
  type: string;
}

/**
 * RTF measures in whole twentieths of a point, so 72 points become 1440.
 */
const twips = (points: number): number => Math.round(points * 20);
/**
 * The first cell of a vertical merge, and the cells below that continue it.
 */
const MERGED = { start: '\\clvmgf', continue: '\\clvmrg' };
const BREAKS = { continuous: 'none', nextColumn: 'col', nextPage: 'page', evenPage: 'even', oddPage: 'odd' };
const AREAS: readonly (readonly [kind: PageKind, letter: string])[] = [
  ['default', 'r'],
  ['even', 'l'],
  ['first', 'f'],
];
/**
 * The numbers that \shpwr takes.
 */
const WRAPS = { topBottom: 1, square: 2, none: 3, tight: 4, through: 5 };
/**
 * Left is missing because \pard restores it.
 */
const ALIGNS: Record<string, string> = { center: '\\qc', right: '\\qr', justify: '\\qj', distribute: '\\qd' };

/** Letters beyond ASCII are written by their code; a reader that knows none shows a question mark. */
function escaped(text: string): string {
  return text.replace(/[\\{}]|[^\x20-\x7e]/g, (letter) => {
    if (letter === '\u00ad') return '\\-';
    if (letter === '\u2011') return '\\_';
    const code = letter.charCodeAt(0);
    return code < 0x80 ? `\\${letter}` : `\\u${code > 0x7fff ? code - 0x10000 : code}?`;
  });
}

/**
 * A missing name is looked up as '', which is 0 in the lists of ALIGNED and -1 in those of
 * RELATIVE.
 */
const indexIn = (names: readonly string[], name: string | undefined): number => names.indexOf(name ?? '');

class RtfWriter {
  private readonly doc: Doc;
  private readonly cascade: Cascade;
  private readonly pictures: ReadonlyMap<string, RtfPicture>;
  /**
   * A font's place here is its number in \f, so entries may be added but not moved.
   */
  private readonly fonts: string[] = [];
  /**
   * Hex colours; numbers in the file are one higher, since entry 0 of the colour table is the
   * automatic colour.
   */
  private readonly colors: string[] = [];
  /** The text that is being written, in which lists are counted. */
  private text: readonly Block[];

  constructor(doc: Doc, pictures: ReadonlyMap<string, RtfPicture>) {
    this.doc = doc;
    this.cascade = cascadeOf(doc);
    this.pictures = pictures;
    this.text = doc.main.blocks;
  }

  write(): string {
    const { section, main, settings } = this.doc;
    const { width, height, margin } = section;
    // A section's settings sit on its last paragraph, so the first paragraph that has any
    // describes the section that opens the document. With none, the document has a single section.
    const first = main.blocks.find((block) => block.t === 'p' && block.pPr.section);
    const begun = (first?.t === 'p' && first.pPr.section) || section;
    // This must run before the two tables below are built, as it fills the lists of fonts and
    // colours.
    const body = this.section(begun) + this.blocks(main.blocks);
    const fonts = this.fonts.map((name, i) => `{\\f${i}\\fnil ${escaped(name)};}`).join('');
    const colors = this.colors
      .map((hex) => {
        // Expects six hex digits without a sign in front: 1F4E79 gives 31, 78 and 121.
        const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
        return `\\red${r}\\green${g}\\blue${b};`;
      })
      .join('');
    const paper = `\\paperw${twips(width)}\\paperh${twips(height)}\\margl${twips(margin.left)}\\margr${twips(margin.right)}\\margt${twips(margin.top)}\\margb${twips(margin.bottom)}${settings.evenAndOdd ? '\\facingp' : ''}`;
    // The lone semicolon that opens the colour table is entry 0, the automatic colour.
    return `{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl${fonts}}{\\colortbl;${colors}}\n${paper}\n{\\*\\ftnsep\\chftnsep}${body}}`;
  }

  /** A section's page, with its headers and footers. */
  private section({ type, width, height, margin, columns, landscape, titlePage, ...areas }: Section): string {
    // Conditions that fail leave false here, which the filter at the end removes.
    const settings = [
      `\\sectd\\sbk${BREAKS[type ?? 'nextPage']}\\pgwsxn${twips(width)}\\pghsxn${twips(height)}`,
      landscape && '\\lndscpsxn',
      `\\marglsxn${twips(margin.left)}\\margrsxn${twips(margin.right)}`,
      `\\margtsxn${twips(Math.abs(margin.top))}\\margbsxn${twips(Math.abs(margin.bottom))}`,
      `\\headery${twips(margin.header)}\\footery${twips(margin.footer)}`,
      columns.count > 1 && `\\cols${columns.count}\\colsx${twips(columns.gap)}`,
      titlePage && '\\titlepg',
    ];
    const { evenAndOdd } = this.doc.settings;
    const texts = (['header', 'footer'] as const).flatMap((area) =>
      AREAS.map(([kind, letter]) => {
        const story = areas[`${area}s`][kind];
        // The default area is \header, or \headerr when the document tells even pages from odd;
        // the even and first areas keep their letter in both cases.
        return story ? `{\\${area}${letter === 'r' && !evenAndOdd ? '' : letter} ${this.story(story)}}\n` : '';
      }),
    );
    return `${settings.filter(Boolean).join('')}\n${texts.join('')}`;
  }

  /** Another text within the present one. */
  private inner(blocks: readonly Block[]): string {
    // Kept so that labels in the outer text are found again once a note, header or text box is
    // done.
    const { text } = this;
    this.text = blocks;
    const written = this.blocks(blocks);
    this.text = text;
    // The enclosing group ends the last paragraph, so a final \par would add an empty one.
    return written.replace(/\\par\n$/, '');
  }

  /**
   * An id with no story gives an empty text.
   */
  private story(id: string): string {
    return this.inner(this.doc.stories[id]?.blocks ?? []);
  }

  /**
   * Finds the entry or appends it, and returns its place either way.
   */
  private numberOf(list: string[], entry: string): number {
    const at = list.indexOf(entry);
    return at < 0 ? list.push(entry) - 1 : at;
  }

  private blocks(blocks: readonly Block[]): string {
    return blocks
      .map((block, i) => {
        if (block.t !== 'p') return block.t === 'tbl' ? this.table(block) : '';
        const written = `${this.paragraph(block)}\\par\n`;
        // RTF puts settings before a section's text, while the model has them at its end. After
        // the closing paragraph, \sect is therefore followed by the settings of the next section,
        // found by looking ahead.
        return block.pPr.section ? `${written}\\sect${this.section(this.sectionAfter(blocks.slice(i + 1)))}` : written;
      })
      .join('');
  }

  /**
   * The section that these blocks begin with; after the last closing paragraph, that is the
   * document's own.
   */
  private sectionAfter(blocks: readonly Block[]): Section {
    const end = blocks.find((block) => block.t === 'p' && block.pPr.section);
    return (end?.t === 'p' && end.pPr.section) || this.doc.section;
  }

  /**
   * Leaves the end mark to the caller: \par in running text, \cell at the end of a cell.
   */
  private paragraph(p: Paragraph, inTable = false): string {
    const { align = 'left', ind = {}, sp = {}, pageBreakBefore, keepNext, rtl } = this.cascade.paragraph(p);
    // Labels are counted over the whole present text, so this.text has to be the one that holds p.
    const label = labelsOf(this.doc, this.text).get(p.key);
    // \pard comes first because it clears what the previous paragraph set; zero values can then be
    // left out. Line spacing depends on the rule: auto with 1.5 lines gives \sl360\slmult1,
    // exactly 12 points gives \sl-240, and at least 12 points gives \sl240.
    const settings = [
      '\\pard',
      inTable && '\\intbl',
      ALIGNS[align],
      rtl && '\\rtlpar',
      keepNext && '\\keepn',
      pageBreakBefore && '\\pagebb',
      ind.left && `\\li${twips(ind.left)}`,
      ind.right && `\\ri${twips(ind.right)}`,
      ind.first && `\\fi${twips(ind.first)}`,
      sp.before && `\\sb${twips(sp.before)}`,
      sp.after && `\\sa${twips(sp.after)}`,
      sp.line && (sp.rule ?? 'auto') === 'auto' && `\\sl${Math.round(sp.line * 240)}\\slmult1`,
      sp.line && sp.rule === 'exact' && `\\sl${-twips(sp.line)}\\slmult0`,
      sp.line && sp.rule === 'atLeast' && `\\sl${twips(sp.line)}\\slmult0`,
    ];
    // As text: without a table of lists, word processors drop what is marked as a list's number.
    const [first] = p.runs;
    // A label takes the look of the paragraph's first run.
    const look = first ? this.runProps(this.cascade.run(p, first)) : '';
    const mark = label ? `{${look} ${escaped(label.level.format === 'bullet' ? '•' : label.text)}\\tab}` : '';
    return `${settings.filter(Boolean).join('')} ${mark}${this.items(p)}`;
  }

  /**
   * Writes the runs while keeping two stacks, one entry per open field. Page fields stay live:
   * PAGE with the result 3 becomes a \field group around the 3. Other fields leave just their
   * result as plain text.
   */
  private items(p: Paragraph): string {
    // True while a field is still in its code, false once its result has begun.
    const hidden: boolean[] = [];
    /** What each open field says. Only those that count pages stay fields. */
    const codes: string[] = [];
    // Looks at the innermost open field only.
    const counts = () => /^\s*(?:PAGE|NUMPAGES)\b/.test(codes.at(-1) ?? '');
    let text = '';
    for (const item of p.runs) {
      if (item.t === 'fb') {
        hidden.push(true);
        codes.push('');
      } else if (item.t === 'instr') codes.push((codes.pop() ?? '') + item.text);
      else if (item.t === 'fs') {
        hidden[hidden.length - 1] = false;
        if (counts()) text += `{\\field{\\*\\fldinst ${escaped(codes.at(-1)?.trim() ?? '')}}{\\fldrslt `;
      } else if (item.t === 'fe') {
        // Closes the two groups opened at the separator, so it needs the same test; a field that
        // never reached its result opened none. The code is popped afterwards because counts()
        // still reads it.
        if (hidden.pop() === false && counts()) text += '}}';
        codes.pop();
      }
      // One enclosing field still in its code is enough to hide an item, however deep it lies.
      if (hidden.includes(true) || item.del) continue;
      const own = this.item(item);
      if (!own) continue;
      // The group keeps the run's settings from leaking into the next; the space ends the last
      // control word and is not text.
      const run = `{${this.runProps(this.cascade.run(p, item))} ${own}}`;
      const { url } = item.link ?? {};
      text += url ? `{\\field{\\*\\fldinst HYPERLINK "${escaped(url)}"}{\\fldrslt ${run}}}` : run;
    }
    return text;
  }

  /**
   * Also registers the font and colour, so a call has an effect even if its result is dropped.
   * Sizes are in half points: 10.5 becomes \fs21.
   */
  private runProps(props: RunProps): string {
    const { font, fontEA, sz = 10, b, i, u, strike, caps, smallCaps, hidden, va, color, spacing } = props;
    const name = font ?? fontEA ?? 'Times New Roman';
    const settings = [
      `\\f${this.numberOf(this.fonts, name)}\\fs${Math.round(sz * 2)}`,
      b && '\\b',
      i && '\\i',
      u && u !== 'none' && '\\ul',
      strike && '\\strike',
      caps && '\\caps',
      smallCaps && '\\scaps',
      hidden && '\\v',
      va === 'super' && '\\super',
      va === 'sub' && '\\sub',
      spacing && `\\expndtw${twips(spacing)}`,
      color && color !== 'auto' && `\\cf${this.numberOf(this.colors, color) + 1}`,
    ];
    return settings.filter(Boolean).join('');
  }

  private item(item: Item): string {
    switch (item.t) {
      case 'text':
        return escaped(item.text);
      case 'tab':
        return '\\tab ';
      case 'br':
        // Types other than line serve as their own control words.
        return item.type === 'line' ? '\\line ' : `\\${item.type} `;
      case 'sym':
        return escaped(item.char);
      case 'kept':
        return escaped(item.text ?? '');
      case 'note':
        // A custom mark suppresses the automatic number. Endnotes are footnotes with \ftnalt,
        // known by the start of their story's id.
        return `${item.custom ? '' : '\\chftn'}{\\footnote${item.story.startsWith('endnote') ? '\\ftnalt' : ''} ${this.story(item.story)}}`;
      case 'noteNumber':
        return '\\chftn ';
      case 'drawing':
        return this.drawing(item);
      default:
        return '';
    }
  }

  /**
   * A picture in the line becomes a bare \pict, while shapes and floating pictures become \shp
   * with named properties.
   */
  private drawing({ object, float }: DrawingItem): string {
    const picture = object.kind === 'picture' ? this.pictures.get(object.media) : undefined;
    const { w, h } = object;
    let pict = '';
    if (picture) {
      const kind = picture.type === 'image/jpeg' ? '\\jpegblip' : '\\pngblip';
      const hex = Array.from(picture.bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
      pict = `{\\pict${kind}\\picwgoal${twips(w)}\\pichgoal${twips(h)} ${hex}}`;
      if (!float) return pict;
    }
    // Nothing is written for a picture without bytes or for other kinds of object.
    if (object.kind !== 'shape' && !pict) return '';
    const { fill, line, geom, textBox, content }: Partial<Shape> = object.kind === 'shape' ? object : {};
    // A shape that does not float is placed at 0, 0 from its column and paragraph.
    const [left, top] = [float?.x.at ?? 0, float?.y.at ?? 0];
    const place = { left, top, right: left + w, bottom: top + h };
    const corners = Object.entries(place).map(([side, at]) => `\\shp${side}${twips(at)}`);
    const from = { x: float?.x.from ?? 'column', y: (float?.y.from ?? 'paragraph').replace('paragraph', 'para') };
    // A text box wins over its geometry, and a geometry that the list lacks becomes a rectangle.
    const type = pict ? 75 : textBox ? 202 : (SHAPE_TYPES.find(([, name]) => name === geom)?.[0] ?? 1);
    /** In files, blue comes first. */
    const colorOf = (hex: string) => Number.parseInt((hex.match(/\w\w/g) ?? []).toReversed().join(''), 16);
    // Writes places in the lists as numbers. For relative, 0 is a real value (margin); for align,
    // 0 means none and is left out.
    const axis = (name: keyof typeof ALIGNED, { from: relative, align }: FloatPlace['x']) => {
      const [by, to] = [indexIn(RELATIVE[name], relative), indexIn(ALIGNED[name], align)];
      return { ...(by >= 0 && { [`posrel${name}`]: by }), ...(to > 0 && { [`pos${name}`]: to }) };
    };
    // Colours are single numbers with red lowest, so FF8000 becomes 33023. Line widths have 12,700
    // units to a point.
    const settings: Record<string, number | string> = {
      shapeType: type,
      ...(float && { ...axis('h', float.x), ...axis('v', float.y) }),
      ...(pict && { pib: pict }),
      fFilled: fill?.t === 'solid' ? 1 : 0,
      ...(fill?.t === 'solid' && { fillColor: colorOf(fill.c) }),
      fLine: line && !line.t ? 1 : 0,
      ...(line && !line.t && { lineColor: colorOf(line.c), lineWidth: Math.round(line.w * 12_700) }),
    };
    // For pib the value is a whole \pict group nested in \sv.
    const written = Object.entries(settings).map(([name, value]) => `{\\sp{\\sn ${name}}{\\sv ${value}}}`);
    const text = content ? `{\\shptxt ${this.inner((content as TextBox).blocks)}}` : '';
    const wrap = `\\shpwr${WRAPS[float?.wrap ?? 'square']}\\shpwrk0\\shpfblwtxt${float?.behind ? 1 : 0}`;
    return `{\\shp{\\*\\shpinst${corners.join('')}\\shpbx${from.x}\\shpby${from.y}${wrap}${written.join('')}${text}}}`;
  }

  private table({ rows, grid }: Table): string {
    return rows
      .map(({ cells }) => {
        // \cellx gives a cell's right edge, not its width, so widths add up along the row. With a
        // grid of 100, 50 and 50, cells spanning 1 and 2 columns end at 2000 and 4000 twips.
        let [right, column] = [0, 0];
        const edges = cells.map(({ tcPr }) => {
          const span = tcPr.span ?? 1;
          // Where the grid has no width for the columns, 90 points keep the edges rising.
          right += grid.slice(column, column + span).reduce((sum, width) => sum + width, 0) || 90;
          column += span;
          const merged = tcPr.merge ? MERGED[tcPr.merge] : '';
          const lines = ['t', 'l', 'b', 'r'].map((side) => `\\clbrdr${side}\\brdrs\\brdrw10`).join('');
          return `${merged}${lines}\\cellx${twips(right)}`;
        });
        const texts = cells.map(({ blocks }) => {
          // A table in a cell becomes lines of text there.
          const paragraphs = Array.from(paragraphsIn(blocks), (p) => this.paragraph(p, true));
          return `${paragraphs.join('\\par\n')}\\cell\n`;
        });
        // Cell definitions must precede the texts, and \row closes the row.
        return `\\trowd${edges.join('')}\n${texts.join('')}\\row\n`;
      })
      .join('');
  }
}

/**
 * A fresh writer for each call, since font and colour numbers belong to one file.
 */
export function rtfOf(doc: Doc, pictures: ReadonlyMap<string, RtfPicture>): string {
  return new RtfWriter(doc, pictures).write();
}
