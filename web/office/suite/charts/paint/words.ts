import { s } from '../../core/dom.ts';
import { fontStack } from '../../core/fonts.ts';
import type { RunProps, Theme } from '../../drawing/model.ts';
import { fontName } from '../../drawing/paint/text.ts';
import { shownColor } from '../../drawing/read/colors.ts';

/** How a text of a chart looks, worked out from the chart's own font and what the text adds. */
export interface Words {
  size: number;
  family: string;
  color: string;
  bold: boolean;
  italic: boolean;
}

export function wordsFor(theme: Theme | undefined, size: number, ...props: (RunProps | undefined)[]): Words {
  const joined: RunProps = Object.assign({}, ...props);
  return {
    size: joined.sz ?? size,
    family: fontStack(fontName(joined.font ?? '+mn-lt', theme), fontName(joined.fontEA ?? '+mn-ea', theme)),
    color:
      joined.fill?.t === 'solid'
        ? shownColor(joined.fill, theme && { theme })
        : (theme?.colors.tx1 ?? theme?.colors.dk1 ?? '#000000'),
    bold: joined.b === true,
    italic: joined.i === true,
  };
}

let context: CanvasRenderingContext2D | null = null;

export function widthOf(text: string, { size, family, bold, italic }: Words): number {
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return text.length * size * 0.55;
  context.font = `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${size}px ${family}`;
  return Math.max(...text.split('\n').map((line) => context?.measureText(line).width ?? 0));
}

interface Where {
  x: number;
  y: number;
  anchor?: 'start' | 'middle' | 'end';
  /** Degrees, clockwise. */
  turn?: number;
}

/** A line of text whose middle lies at `y`. */
export function write(text: string, words: Words, { x, y, anchor = 'middle', turn }: Where): SVGTextElement {
  const { size, family, color, bold, italic } = words;
  const element = s('text', {
    x,
    y: y + size * 0.35,
    'text-anchor': anchor,
    fill: color,
    'font-size': size,
    style: `font-family:${family}${bold ? ';font-weight:bold' : ''}${italic ? ';font-style:italic' : ''}`,
    transform: turn ? `rotate(${turn} ${x} ${y})` : null,
  });
  element.textContent = text;
  return element;
}

/** A text of one line or several, whose middle lies at `y`. */
export function writeAll(text: string, words: Words, { y, ...where }: Where): SVGTextElement[] {
  const all = text.split('\n');
  return all.map((line, i) => write(line, words, { ...where, y: y + (i - (all.length - 1) / 2) * words.size * 1.2 }));
}

/** As much of a text as fits, with dots for the rest. */
export function shortened(text: string, words: Words, room: number): string {
  if (widthOf(text, words) <= room) return text;
  let end = text.length;
  while (end > 1 && widthOf(`${text.slice(0, end)}…`, words) > room) end--;
  return `${text.slice(0, end).trimEnd()}…`;
}

/** A text broken between words into lines of at most this width. */
export function lines(text: string, words: Words, room: number, most = 3): string[] {
  const made: string[] = [];
  for (const part of text.split(/\r?\n/)) {
    let line = '';
    for (const word of part.split(/(?<=\s)/)) {
      if (line && widthOf((line + word).trimEnd(), words) > room) {
        made.push(line.trimEnd());
        line = '';
      }
      line += word;
    }
    made.push(line.trimEnd());
  }
  if (made.length <= most) return made.map((line) => shortened(line, words, room));
  return [...made.slice(0, most - 1), shortened(made.slice(most - 1).join(' '), words, room)];
}
