import { type Cascade, cascadeOf } from '../model/cascade.ts';
import type { Block, Item, Paragraph, Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import type { RunProps } from '../model/props.ts';

export interface RtfPicture {
  bytes: Uint8Array;
  type: string;
}

const twips = (points: number): number => Math.round(points * 20);
const MERGED = { start: '\\clvmgf', continue: '\\clvmrg' };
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

class RtfWriter {
  private readonly doc: Doc;
  private readonly cascade: Cascade;
  private readonly pictures: ReadonlyMap<string, RtfPicture>;
  private readonly fonts: string[] = [];
  private readonly colors: string[] = [];

  constructor(doc: Doc, pictures: ReadonlyMap<string, RtfPicture>) {
    this.doc = doc;
    this.cascade = cascadeOf(doc);
    this.pictures = pictures;
  }

  write(): string {
    const { width, height, margin } = this.doc.section;
    const body = this.blocks(this.doc.main.blocks);
    const fonts = this.fonts.map((name, i) => `{\\f${i}\\fnil ${escaped(name)};}`).join('');
    const colors = this.colors
      .map((hex) => {
        const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
        return `\\red${r}\\green${g}\\blue${b};`;
      })
      .join('');
    const paper = `\\paperw${twips(width)}\\paperh${twips(height)}\\margl${twips(margin.left)}\\margr${twips(margin.right)}\\margt${twips(margin.top)}\\margb${twips(margin.bottom)}`;
    return `{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl${fonts}}{\\colortbl;${colors}}\n${paper}\n${body}}`;
  }

  private numberOf(list: string[], entry: string): number {
    const at = list.indexOf(entry);
    return at < 0 ? list.push(entry) - 1 : at;
  }

  private blocks(blocks: readonly Block[]): string {
    return blocks
      .map((block) =>
        block.t === 'p' ? `${this.paragraph(block)}\\par\n` : block.t === 'tbl' ? this.table(block) : '',
      )
      .join('');
  }

  private paragraph(p: Paragraph, inTable = false): string {
    const { align = 'left', ind = {}, sp = {}, pageBreakBefore, keepNext, rtl } = this.cascade.paragraph(p);
    const label = labelsOf(this.doc, this.doc.main.blocks).get(p.key);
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
    const mark = label ? `{\\listtext ${escaped(label.level.format === 'bullet' ? '•' : label.text)}\\tab}` : '';
    return `${settings.filter(Boolean).join('')} ${mark}${this.items(p)}`;
  }

  private items(p: Paragraph): string {
    const hidden: boolean[] = [];
    let text = '';
    for (const item of p.runs) {
      if (item.t === 'fb') hidden.push(true);
      else if (item.t === 'fs') hidden[hidden.length - 1] = false;
      else if (item.t === 'fe') hidden.pop();
      if (hidden.includes(true) || item.del) continue;
      const own = this.item(item);
      if (!own) continue;
      const run = `{${this.runProps(this.cascade.run(p, item))} ${own}}`;
      const { url } = item.link ?? {};
      text += url ? `{\\field{\\*\\fldinst HYPERLINK "${escaped(url)}"}{\\fldrslt ${run}}}` : run;
    }
    return text;
  }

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
        return item.type === 'line' ? '\\line ' : `\\${item.type} `;
      case 'sym':
        return escaped(item.char);
      case 'kept':
        return escaped(item.text ?? '');
      case 'drawing': {
        const { object } = item;
        const picture = object.kind === 'picture' ? this.pictures.get(object.media) : undefined;
        if (!picture) return '';
        const kind = picture.type === 'image/jpeg' ? '\\jpegblip' : '\\pngblip';
        const hex = Array.from(picture.bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
        return `{\\pict${kind}\\picwgoal${twips(object.w)}\\pichgoal${twips(object.h)} ${hex}}`;
      }
      default:
        return '';
    }
  }

  private table({ rows, grid }: Table): string {
    return rows
      .map(({ cells }) => {
        let [right, column] = [0, 0];
        const edges = cells.map(({ tcPr }) => {
          const span = tcPr.span ?? 1;
          right += grid.slice(column, column + span).reduce((sum, width) => sum + width, 0) || 90;
          column += span;
          const merged = tcPr.merge ? MERGED[tcPr.merge] : '';
          const lines = ['t', 'l', 'b', 'r'].map((side) => `\\clbrdr${side}\\brdrs\\brdrw10`).join('');
          return `${merged}${lines}\\cellx${twips(right)}`;
        });
        const texts = cells.map(({ blocks }) => {
          const paragraphs = blocks.flatMap((block) => (block.t === 'p' ? [this.paragraph(block, true)] : []));
          return `${paragraphs.join('\\par\n')}\\cell\n`;
        });
        return `\\trowd${edges.join('')}\n${texts.join('')}\\row\n`;
      })
      .join('');
  }
}

export function rtfOf(doc: Doc, pictures: ReadonlyMap<string, RtfPicture>): string {
  return new RtfWriter(doc, pictures).write();
}
