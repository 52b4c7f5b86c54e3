/** How wide a text is, in board units. */
export type Measure = (text: string, size: number, weight: number) => number;

const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/u;
/** No line begins with these. */
const CLOSING = /^[、。，．！？：；）】》」』”’…,.!?:;)\]}%]/u;

/** An estimate for where no font can be asked. */
export const estimateWidth: Measure = (text, size) =>
  [...text].reduce((width, char) => width + (char.charCodeAt(0) > 255 ? size : 0.6 * size), 0);

/** Breaks a text as a browser does: between words, between CJK characters, and within a word that has no room. */
export function textLines(text: string, width: number, widthOf: (text: string) => number): string[] {
  return text.split(/\r?\n/).flatMap((paragraph) => paragraphLines(paragraph, width, widthOf));
}

/** A text as one line, which ends with an ellipsis when there is more. */
export function shortened(text: string, width: number, widthOf: (text: string) => number): string {
  const line = text.replace(/\s+/g, ' ').trim();
  if (widthOf(line) <= width) return line;
  const chars = [...line];
  // By halves, as measuring is slow.
  let [fits, tooLong] = [0, chars.length];
  while (tooLong - fits > 1) {
    const middle = Math.floor((fits + tooLong) / 2);
    if (widthOf(`${chars.slice(0, middle).join('')}…`) <= width) fits = middle;
    else tooLong = middle;
  }
  return `${chars.slice(0, fits).join('').trimEnd()}…`;
}

function paragraphLines(paragraph: string, width: number, widthOf: (text: string) => number): string[] {
  const fits = (line: string) => widthOf(line.trimEnd()) <= width;
  if (fits(paragraph)) return [paragraph];

  const lines: string[] = [];
  let line = '';
  const add = (piece: string) => {
    if (line && !fits(line + piece)) {
      lines.push(line.trimEnd());
      line = '';
    }
    line += piece;
  };
  for (const piece of piecesOf(paragraph)) {
    if (fits(piece)) add(piece);
    else for (const char of piece) add(char);
  }
  return [...lines, line];
}

/** The parts between which a line may break; a word has the space after it. */
function piecesOf(paragraph: string): string[] {
  const pieces: string[] = [];
  let isOpen = false;
  for (const char of paragraph) {
    const isWide = WIDE.test(char);
    const last = pieces.length - 1;
    if (last >= 0 && (CLOSING.test(char) || /\s/.test(char) || (isOpen && !isWide))) pieces[last] += char;
    else pieces.push(char);
    isOpen = !isWide && !/[\s-]/.test(char);
  }
  return pieces;
}
