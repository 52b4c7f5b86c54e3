import { luma } from '../../suite/core/color.ts';
import { fontInstalled, fontStack } from '../../suite/core/fonts.ts';
import { lineMetrics } from '../../suite/drawing/paint/line-height.ts';
import type { ParaProps, RunProps, Section } from '../model/props.ts';
import { px } from './units.ts';

/** How text looks, as classes of a style sheet of the page's own: a long document has few looks and many pieces of text. */

export type Script = 'latin' | 'ea' | 'cs';

/** What a paragraph and its page say of the height of its lines. */
export interface LineRule {
  line: number;
  rule: 'auto' | 'exact' | 'atLeast';
  /** The line grid's step in pixels; 0 without one. */
  pitch: number;
  /** What a grid for letters adds to the width of Chinese ones. */
  apart: number;
}

export function lineRule({ sp = {}, grid }: ParaProps, section: Pick<Section, 'grid'>): LineRule {
  const { line = 1, rule = 'auto' } = sp;
  const { type, pitch, charSpace = 0 } = section.grid ?? { type: 'default', pitch: 0 };
  const hasGrid = type !== 'default' && grid !== false;
  const apart = hasGrid && type.endsWith('Chars') ? px(charSpace / 4096) : 0;
  return { line: rule === 'auto' ? line : px(line), rule, pitch: hasGrid ? px(pitch) : 0, apart };
}

const HIGHLIGHTS: Record<string, string> = {
  black: '#000000',
  blue: '#0000ff',
  cyan: '#00ffff',
  green: '#00ff00',
  magenta: '#ff00ff',
  red: '#ff0000',
  yellow: '#ffff00',
  white: '#ffffff',
  darkBlue: '#000080',
  darkCyan: '#008080',
  darkGreen: '#008000',
  darkMagenta: '#800080',
  darkRed: '#800000',
  darkYellow: '#808000',
  darkGray: '#808080',
  lightGray: '#c0c0c0',
};

const UNDERLINES: readonly (readonly [RegExp, string])[] = [
  [/double/i, 'double'],
  [/wav/i, 'wavy'],
  [/^dotted/, 'dotted'],
  [/dash|dot/i, 'dashed'],
];

const EMPHASIS: Record<string, string> = {
  dot: 'filled dot',
  comma: 'filled sesame',
  circle: 'open circle',
  underDot: 'filled dot',
};

/** Text of which the document leaves the colour open stands out from what is behind it. */
export const isDark = (color: string | undefined): boolean =>
  color !== undefined && color !== 'auto' && luma(`#${color}`) < 0.4;

export const cssColor = (color: string | undefined): string =>
  color === undefined || color === 'auto' ? 'var(--auto, #000)' : `#${color}`;

const SMALL = 0.65;

export function sizeOf({ sz = 10, szCS, va }: RunProps, script: Script): number {
  const size = px(script === 'cs' ? (szCS ?? sz) : sz);
  return va === 'super' || va === 'sub' ? size * SMALL : size;
}

export function familyOf({ font = 'Times New Roman', fontEA, fontCS }: RunProps, script: Script): string {
  if (script === 'ea') return fontStack(fontEA ?? font, font);
  return script === 'cs' ? fontStack(fontCS ?? font) : fontStack(font, fontEA);
}

/** Chinese and Japanese documents count on lines of this height; the fonts that stand in for theirs are higher. */
const EA_LINE = 1.3;

function naturalLine(props: RunProps, script: Script): number {
  const { line } = lineMetrics(familyOf(props, script));
  const { font, fontEA = font } = props;
  return script === 'ea' && line > EA_LINE && !(fontEA && fontInstalled(fontEA)) ? EA_LINE : line;
}

/** Other programs count lines in twentieths of a point, which adds up over a page. */
const wholeTwips = (pixels: number): number => Math.floor(pixels * 15 + 0.01) / 15;

/** The height of a line that holds such text. */
export function lineHeight(props: RunProps, script: Script, { line, rule, pitch }: LineRule): number {
  if (rule === 'exact') return line;
  const own = naturalLine(props, script) * sizeOf(props, script);
  const natural = pitch > 0 && props.grid !== false ? Math.ceil(own / pitch - 0.01) * pitch : own;
  return rule === 'auto' ? wholeTwips(natural * line) : Math.max(natural, line);
}

function declarations(props: RunProps, script: Script, rule: LineRule): Record<string, string | undefined> {
  const {
    b,
    i,
    u,
    uColor,
    strike,
    dstrike,
    caps,
    smallCaps,
    color,
    hl,
    shade,
    va,
    raise,
    spacing = 0,
    kern = 0,
    sz = 10,
    scale = 1,
  } = props;
  const isSmall = va === 'super' || va === 'sub';
  const size = sizeOf(props, script);
  const lines = [u && u !== 'none' ? 'underline' : '', strike || dstrike ? 'line-through' : ''].filter(Boolean);
  const style = dstrike ? 'double' : UNDERLINES.find(([pattern]) => pattern.test(u ?? ''))?.[1];
  const back = hl && hl !== 'none' ? HIGHLIGHTS[hl] : shade && shade !== 'auto' ? `#${shade}` : undefined;
  // Letters are not stretched, but take the room that stretched ones would. Much narrower ones would touch each other,
  // and are drawn smaller.
  const isSmaller = scale < 0.9;
  const apart = script === 'ea' && props.grid !== false ? rule.apart : 0;
  const stretch = isSmaller ? 0 : (scale - 1) * size * (script === 'ea' ? 1 : 0.5);
  const gap = px(spacing) + stretch + apart;
  return {
    'font-family': familyOf(props, script),
    'font-size': `${isSmaller ? size * scale : size}px`,
    'font-weight': b ? 'bold' : undefined,
    'font-style': i ? 'italic' : undefined,
    'font-variant-caps': smallCaps ? 'small-caps' : undefined,
    'text-transform': caps ? 'uppercase' : undefined,
    'text-decoration': lines.length > 0 ? [...lines, style].filter(Boolean).join(' ') : undefined,
    'text-decoration-color': uColor && uColor !== 'auto' ? `#${uColor}` : undefined,
    'text-emphasis': EMPHASIS[props.em ?? ''],
    'text-emphasis-position': props.em === 'dot' || props.em === 'underDot' ? 'under right' : undefined,
    'text-shadow': props.shadow ? '1px 1px 2px rgb(0 0 0 / 0.4)' : undefined,
    '-webkit-text-stroke': props.outline ? '0.5px currentcolor' : undefined,
    '-webkit-text-fill-color': props.outline ? 'transparent' : undefined,
    color: color && color !== 'auto' ? `#${color}` : back ? (isDark(back.slice(1)) ? '#fff' : '#000') : undefined,
    'background-color': back,
    border: props.border && props.border.type !== 'none' ? `1px solid ${cssColor(props.border.color)}` : undefined,
    'letter-spacing': gap ? `${gap}px` : undefined,
    'font-kerning': kern > 0 && kern <= sz ? undefined : 'none',
    'vertical-align': isSmall ? (va === 'super' ? '0.5em' : '-0.2em') : raise ? `${px(raise)}px` : undefined,
    // Raised letters find room in the line that they stand in.
    'line-height': isSmall ? '0' : `${lineHeight(props, script, rule)}px`,
    direction: script === 'cs' ? 'rtl' : undefined,
    'unicode-bidi': script === 'cs' ? 'embed' : undefined,
  };
}

/**
 * How far letters stand below the middle of their line, into which browsers put them. Room between lines lies below the
 * letters, that of a least height above them, and a fixed height is shared out.
 */
function shiftOf(props: RunProps, script: Script, rule: LineRule): number {
  if (rule.rule === 'auto' && rule.pitch > 0) return 0;
  const room = lineHeight(props, script, rule) - naturalLine(props, script) * sizeOf(props, script);
  return room * { auto: -0.5, exact: 0.3, atLeast: 0.5 }[rule.rule];
}

export interface Look {
  name: string;
  /** Of a line that holds it; 0 for what takes no room of its own. */
  line: number;
  shift: number;
}

let made = 0;

export class Looks {
  /** Sets its classes apart from those of a sheet before it, which elements may still have. */
  private readonly prefix = `t${(made++).toString(36)}-`;
  private readonly element = document.createElement('style');
  private readonly known = new WeakMap<RunProps, Map<string, Look>>();
  private readonly byText = new Map<string, Look>();

  constructor() {
    document.head.append(this.element);
  }

  /** The class of a piece of text. `props` are complete. */
  of(props: RunProps, script: Script, rule: LineRule): Look {
    const looks = this.known.get(props) ?? new Map<string, Look>();
    this.known.set(props, looks);
    const key = `${script} ${rule.rule} ${rule.line} ${rule.pitch} ${rule.apart}`;
    let look = looks.get(key);
    if (!look) {
      look = this.make(props, script, rule);
      looks.set(key, look);
    }
    return look;
  }

  private make(props: RunProps, script: Script, rule: LineRule): Look {
    const text = Object.entries(declarations(props, script, rule))
      .flatMap(([name, value]) => (value === undefined ? [] : [`${name}:${value}`]))
      .join(';');
    const shift = shiftOf(props, script, rule);
    const key = `${text} ${shift}`;
    const known = this.byText.get(key);
    if (known) return known;
    const isSmall = props.va === 'super' || props.va === 'sub';
    const line = isSmall ? 0 : lineHeight(props, script, rule);
    const look = { name: this.prefix + this.byText.size, line, shift };
    this.element.sheet?.insertRule(`.${look.name}{${text}}`, this.byText.size);
    this.byText.set(key, look);
    return look;
  }

  close(): void {
    this.element.remove();
  }
}
