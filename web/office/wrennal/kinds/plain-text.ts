import { type Block, newKey, type Paragraph } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import { textOf } from '../model/text.ts';

/** The encodings of old text files, by the language of who opens them. */
const OLD_ENCODINGS: Record<string, string> = { 'zh-CN': 'gb18030', 'zh-Hant': 'big5', ja: 'shift_jis', ko: 'euc-kr' };

/** Text of a file that need not say how it is encoded. */
export function decodeText(bytes: Uint8Array, language: string): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(OLD_ENCODINGS[language] ?? 'windows-1252').decode(bytes);
  }
}

/** Each line is a paragraph. */
export function blocksOfText(text: string): Block[] {
  const lines = text.replace(/\r?\n$/, '').split(/\r\n|\r|\n/);
  return lines.map((line): Paragraph => {
    const runs = line
      .split(/(\t)/)
      .flatMap((piece): Paragraph['runs'] =>
        piece === '\t' ? [{ t: 'tab', rPr: {} }] : piece ? [{ t: 'text', text: piece, rPr: {} }] : [],
      );
    return { t: 'p', key: newKey(), pPr: {}, runs };
  });
}

/** Paragraphs as lines; the cells of a table's row stand in one, with tabs between them. */
export function textOfBlocks(doc: Doc, blocks: readonly Block[]): string {
  const labels = labelsOf(doc, doc.main.blocks);
  const lines = blocks.flatMap((block): string[] => {
    if (block.t === 'tbl') {
      return block.rows.map(({ cells }) =>
        cells.map((cell) => textOfBlocks(doc, cell.blocks).trim().replaceAll('\n', ' ')).join('\t'),
      );
    }
    if (block.t !== 'p') return [];
    const label = labels.get(block.key);
    const mark = label && (label.level.format === 'bullet' ? '•' : label.text);
    const text = textOf(block.runs.filter(({ del }) => !del));
    return [mark ? `${mark} ${text}` : text];
  });
  return `${lines.join('\n')}\n`;
}
