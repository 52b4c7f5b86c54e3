import type { RichText } from '../model/cell.ts';
import type { Font } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';
import { hexOf } from '../model/colors.ts';
import { fontCss, fontFamily, textWidth } from './fonts.ts';
import { cssOf, type Look } from './looks.ts';

/** A text in one font. */
export interface Piece {
  text: string;
  css: string;
  font: Font;
  color: string;
  width: number;
}

export interface TextLine {
  pieces: Piece[];
  width: number;
}

const piece = (text: string, css: string, font: Font, color: string): Piece => ({
  text,
  css,
  font,
  color,
  width: textWidth(css, text),
});

/** The text in the fonts of its runs. */
export function piecesOf(wb: Workbook, text: string, look: Look, rich: RichText | null, scale: number): Piece[] {
  if (!rich) return [piece(text, cssOf(look, scale), look.font, look.color)];
  return rich.runs.map((run) => {
    const font = run.font ?? look.font;
    return piece(run.text, fontCss(fontFamily(wb, font), font, scale), font, hexOf(wb, font.color) ?? look.color);
  });
}

const lineOf = (pieces: Piece[]): TextLine => ({ pieces, width: pieces.reduce((sum, { width }) => sum + width, 0) });

/** All in one line: a line feed shows nothing where the text doesn't wrap. */
export const singleLine = (pieces: readonly Piece[]): TextLine =>
  lineOf(
    pieces.map((part) =>
      /[\r\n]/.test(part.text) ? piece(part.text.replaceAll(/[\r\n]/g, ''), part.css, part.font, part.color) : part,
    ),
  );

/** After a blank, a hyphen, and any sign of a script that is written without blanks. */
const BREAKS = /[^\S\n]+|-|[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef]/g;

function wordsOf(text: string): string[] {
  const words: string[] = [];
  let start = 0;
  for (const match of text.matchAll(BREAKS)) {
    const end = match.index + match[0].length;
    words.push(text.slice(start, end));
    start = end;
  }
  if (start < text.length) words.push(text.slice(start));
  return words;
}

/** As much of a word as there is room for, at least one character. */
function fitting(word: string, css: string, room: number): number {
  let [low, high] = [1, word.length];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (textWidth(css, word.slice(0, middle)) <= room) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Breaks a text into lines that are no wider than `room`. */
export function wrappedLines(pieces: readonly Piece[], room: number): TextLine[] {
  const lines: TextLine[] = [];
  let line: Piece[] = [];
  let width = 0;
  const end = () => {
    lines.push(lineOf(line));
    line = [];
    width = 0;
  };
  for (const { text, css, font, color } of pieces) {
    for (const [i, paragraph] of text.split(/\r\n|\r|\n/).entries()) {
      if (i > 0) end();
      let pending = '';
      const settle = () => {
        if (pending) line.push(piece(pending, css, font, color));
        pending = '';
      };
      for (const word of wordsOf(paragraph)) {
        let rest = word;
        // Blanks at a line's end need no room.
        while (width + textWidth(css, rest.trimEnd()) > room) {
          if (width > 0) {
            settle();
            end();
            continue;
          }
          const taken = fitting(rest, css, room);
          if (taken >= rest.length) break;
          pending = rest.slice(0, taken);
          settle();
          end();
          rest = rest.slice(taken);
        }
        pending += rest;
        width += textWidth(css, rest);
      }
      settle();
    }
  }
  end();
  return lines;
}
