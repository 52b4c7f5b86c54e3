import { rgba } from '../../core/color.ts';
import { cssString, fontStack, hasEAText } from '../../core/fonts.ts';
import { mapSymbolChar } from '../../core/symbol-fonts.ts';
import { media } from '../../files/media.ts';
import type { Paragraph, ParagraphProps, Run, RunProps, TextBody, Theme } from '../model.ts';
import { shownColor } from '../read/colors.ts';
import { cssFill } from './fills.ts';
import { lineMetrics } from './line-height.ts';
import { bulletTexts } from './numbering.ts';
import type { Surroundings } from './surroundings.ts';
import { alignTabs, withTabs } from './tabs.ts';
import { paragraphLook, type TextStyles } from './text-look.ts';

/**
 * Text as HTML, in which it is edited too: each paragraph is a P, and each run a span that names its record by
 * `data-run`. The variables --fit and --tight shrink a text that has to fit its shape.
 */

const THEME_FONTS: Record<string, keyof NonNullable<Theme['fonts']>> = {
  '+mj-lt': 'major',
  '+mn-lt': 'minor',
  '+mj-ea': 'majorEA',
  '+mn-ea': 'minorEA',
};

/** A font's name, where the document may mean one of its theme's. */
export function fontName(name: string | undefined, theme?: Theme): string | undefined {
  if (!name?.startsWith('+')) return name;
  const key = THEME_FONTS[name];
  return key && theme?.fonts?.[key];
}

const UNDERLINES: Record<string, string> = {
  dbl: 'double',
  dotted: 'dotted',
  dottedHeavy: 'dotted',
  dash: 'dashed',
  dashHeavy: 'dashed',
  dashLong: 'dashed',
  wavy: 'wavy',
  wavyHeavy: 'wavy',
  wavyDbl: 'wavy',
};

const isSet = (decoration: string | undefined, none: string) => decoration !== undefined && decoration !== none;

function decoration({ u, strike, link }: RunProps): string {
  const lines = [
    isSet(u, 'none') || (link && u === undefined) ? 'underline' : '',
    isSet(strike, 'noStrike') ? 'line-through' : '',
  ];
  const style = strike === 'dblStrike' ? 'double' : (UNDERLINES[u ?? ''] ?? '');
  return lines.some(Boolean) ? [...lines, style].filter(Boolean).join(' ') : '';
}

/** Raised and lowered text is smaller. */
const SCRIPT_SIZE = 2 / 3;
const LINK = { c: '#0000FF', ref: { scheme: 'hlink' } };

function size(points: number): string {
  return `calc(${points}pt * var(--fit, 1))`;
}

/** The CSS of a run. `props` are complete, with all that styles say. */
export function runStyle(
  props: RunProps,
  { lineSpacing }: ParagraphProps,
  around: Surroundings,
): Partial<CSSStyleDeclaration> {
  const { sz = 18, b, i, baseline = 0, spacing, caps, fill, highlight, link } = props;
  const family = fontStack(fontName(props.font, around.theme), fontName(props.fontEA, around.theme));
  const style: Partial<CSSStyleDeclaration> = {
    fontFamily: family,
    fontSize: size(baseline ? sz * SCRIPT_SIZE : sz),
    fontWeight: b ? 'bold' : 'normal',
    fontStyle: i ? 'italic' : 'normal',
    textDecoration: decoration(props),
    lineHeight:
      lineSpacing && 'points' in lineSpacing
        ? `${lineSpacing.points}pt`
        : `calc((${lineSpacing?.share ?? 1} - var(--tight, 0)) * ${lineMetrics(family).line})`,
  };
  if (link) style.color = shownColor(LINK, around);
  else if (fill?.t === 'grad' || fill?.t === 'img') {
    Object.assign(style, { background: cssFill(fill, around), backgroundClip: 'text', color: 'transparent' });
  } else style.color = cssFill(fill, around);
  if (baseline) style.verticalAlign = `${baseline / SCRIPT_SIZE}em`;
  if (spacing) style.letterSpacing = `${spacing}pt`;
  if (caps === 'all') style.textTransform = 'uppercase';
  if (caps === 'small') style.fontVariantCaps = 'small-caps';
  if (highlight) style.backgroundColor = rgba(shownColor(highlight, around), highlight.a);
  return style;
}

const distance = (value: ParagraphProps['before']): string => {
  if (!value) return '';
  return 'points' in value ? `calc(${value.points}pt * var(--fit, 1))` : `${value.share * 1.2}em`;
};

const ALIGNS = { l: 'left', ctr: 'center', r: 'right', just: 'justify', dist: 'justify' };

/** Other programs put all room between lines above the letters, and browsers half of it. */
function lowered(
  { lineSpacing }: ParagraphProps,
  { font, fontEA, sz = 18 }: RunProps,
  { theme }: Surroundings,
): string {
  const { line, letters } = lineMetrics(fontStack(fontName(font, theme), fontName(fontEA, theme)));
  if (lineSpacing && 'points' in lineSpacing) return `${(lineSpacing.points / sz - letters) / 2}em`;
  return `calc(((${lineSpacing?.share ?? 1} - var(--tight, 0)) * ${line} - ${letters}) * 0.5em)`;
}

/** How far a paragraph's lines begin from the edge of the text, in points. */
const startOf = ({ marginLeft = 0, indent = 0 }: ParagraphProps): number => Math.max(0, marginLeft, -indent);

function paragraphStyle(props: ParagraphProps, isFirst: boolean, isLast: boolean): Partial<CSSStyleDeclaration> {
  const { align = 'l', rtl, marginLeft = 0, marginRight = 0, indent = 0, before, after } = props;
  return {
    textAlign: ALIGNS[align],
    textAlignLast: align === 'dist' ? 'justify' : '',
    direction: rtl ? 'rtl' : 'ltr',
    paddingInlineStart: marginLeft || indent < 0 ? `${startOf(props)}pt` : '',
    paddingInlineEnd: marginRight ? `${marginRight}pt` : '',
    textIndent: indent ? `${indent}pt` : '',
    // Space counts between paragraphs, not between them and their shape.
    paddingTop: isFirst ? '' : distance(before),
    paddingBottom: isLast ? '' : distance(after),
  };
}

/** The bullet is drawn by the style sheet, so that it is no part of the text that is edited. */
function setBullet(
  element: HTMLElement,
  text: string,
  props: ParagraphProps,
  run: RunProps,
  around: Surroundings,
): void {
  const { bulletFont, bulletColor, bulletSize, indent = 0, bullet } = props;
  const font = fontName(bulletFont === 'text' ? run.font : bulletFont, around.theme);
  const mapped = font && bullet?.t === 'char' ? mapSymbolChar(text, font) : text;
  element.dataset.bullet = mapped;
  const sz = run.sz ?? 18;
  const points = bulletSize && 'points' in bulletSize ? bulletSize.points : sz * (bulletSize?.share ?? 1);
  const color =
    bulletColor && bulletColor !== 'text'
      ? rgba(shownColor(bulletColor, around), bulletColor.a)
      : cssFill(run.fill, around);
  const style = {
    '--bullet-font': mapped === text && font ? fontStack(font) : fontStack(fontName(run.font, around.theme)),
    '--bullet-color': color,
    '--bullet-size': size(points),
    '--bullet-width': `${Math.max(0, -indent)}pt`,
  };
  for (const [name, value] of Object.entries(style)) element.style.setProperty(name, value);
}

function runElement(run: Run, look: RunProps, props: ParagraphProps, around: Surroundings): HTMLElement {
  const element = document.createElement('span');
  Object.assign(element.style, runStyle({ ...look, ...run.props }, props, around));
  if (run.props.lang) element.lang = run.props.lang;
  if (run.br) element.append(document.createElement('br'));
  else if (run.field === undefined) element.textContent = run.text;
  else element.textContent = around.field?.(run.field, run.text) ?? run.text;
  if (run.field !== undefined || run.kept) {
    element.contentEditable = 'false';
    // It may show another text than the document holds, as a slide's number.
    element.dataset.length = String(run.text.length);
  }
  return element;
}

/** The look of a paragraph's end, which its first letters take on when it is empty. */
export const endLook = ({ runs, endProps }: Paragraph): RunProps => endProps ?? runs.at(-1)?.props ?? {};

function paragraphElement(
  paragraph: Paragraph,
  at: number,
  isLast: boolean,
  styles: TextStyles,
  around: Surroundings,
): HTMLParagraphElement {
  const element = document.createElement('p');
  const { paragraph: props, run: look } = paragraphLook(paragraph, styles);
  Object.assign(element.style, paragraphStyle(props, at === 0, isLast));
  element.dataset.paragraph = String(at);
  const first = firstLook(paragraph, look);
  Object.assign(element.style, { fontSize: size(first.sz ?? 18), top: lowered(props, first, around) });

  for (const [i, run] of paragraph.runs.entries()) {
    const span = runElement(run, look, props, around);
    if (props.tabs?.length && run.field === undefined && run.text.includes('\t')) {
      span.replaceChildren(...withTabs(run.text));
    }
    span.dataset.run = `${at}.${i}`;
    element.append(span);
  }
  // The last line needs something to stand on, when nothing is in it.
  const last = paragraph.runs.at(-1);
  if (!last || last.br || paragraph.runs.every(({ text }) => text === '')) {
    const end = runElement({ text: '', props: endLook(paragraph) }, look, props, around);
    end.dataset.run = `${at}.end`;
    end.append(document.createElement('br'));
    element.append(end);
  }
  return element;
}

/** The look of a paragraph's first letter, which its bullet takes on. */
const firstLook = (paragraph: Paragraph, look: RunProps): RunProps => ({
  ...look,
  ...(paragraph.runs[0]?.props ?? endLook(paragraph)),
});

/** Brings up to date what nobody types, but goes by what is typed: bullets, numbers, and the way to the tabs' stops. */
export function followTyping(
  root: HTMLElement,
  { paragraphs }: Pick<TextBody, 'paragraphs'>,
  styles: TextStyles,
  around: Surroundings,
): void {
  const bullets = bulletTexts(paragraphs, styles);
  for (const [i, paragraph] of paragraphs.entries()) {
    const element = root.children[i];
    if (!(element instanceof HTMLElement)) continue;
    const { paragraph: props, run: look } = paragraphLook(paragraph, styles);
    const bullet = bullets[i] ?? null;
    if (bullet !== null) setBullet(element, bullet, props, firstLook(paragraph, look), around);
    else if (props.bullet?.t === 'picture' && paragraph.runs.length > 0) {
      element.dataset.bullet = '';
      element.style.setProperty('--bullet-picture', `url(${cssString(media.url(props.bullet.media))})`);
    } else delete element.dataset.bullet;
    if (props.tabs?.length && paragraph.runs.some(({ text }) => text.includes('\t')))
      alignTabs(element, props, startOf(props), root.style.getPropertyValue('--fit'));
  }
}

/** Fills an element with a text's paragraphs. */
export function paintParagraphs(
  root: HTMLElement,
  body: Pick<TextBody, 'paragraphs'>,
  styles: TextStyles,
  around: Surroundings,
): void {
  const paragraphs = body.paragraphs.map((paragraph, at) =>
    paragraphElement(paragraph, at, at === body.paragraphs.length - 1, styles, around),
  );
  root.replaceChildren(...paragraphs);
  followTyping(root, body, styles, around);
  root.classList.toggle(
    'drawn-ea',
    body.paragraphs.some(({ runs }) => runs.some(({ text }) => hasEAText(text))),
  );
}

const FLEX = { t: 'flex-start', ctr: 'center', b: 'flex-end' };
const ALIGN_SELF = { l: 'flex-start', ctr: 'center', r: 'flex-end', just: 'stretch', dist: 'stretch' };

const WRITING: Record<string, Partial<CSSStyleDeclaration>> = {
  vert: { writingMode: 'vertical-rl', textOrientation: 'sideways' },
  vert270: { writingMode: 'vertical-rl', textOrientation: 'sideways', rotate: '180deg' },
  eaVert: { writingMode: 'vertical-rl' },
  wordArtVert: { writingMode: 'vertical-lr', textOrientation: 'upright' },
  wordArtVertRtl: { writingMode: 'vertical-rl', textOrientation: 'upright' },
  mongolianVert: { writingMode: 'vertical-lr' },
};

export interface TextBox {
  /** The place that the shape gives its text, in points. */
  rect: readonly [left: number, top: number, right: number, bottom: number];
  body: Omit<TextBody, 'paragraphs'>;
}

/** The box for a text: `words` inside it holds the paragraphs. */
export function textBox({ rect: [left, top, right, bottom], body }: TextBox, align: ParagraphProps['align']) {
  const { insets = {}, anchor = 't', center, wrap = true, vert = 'horz', fit, columns, columnGap, rot } = body;
  const { l = 7.2, t = 3.6, r = 7.2, b = 3.6 } = insets;
  const box = document.createElement('div');
  box.className = 'drawn-text';
  Object.assign(box.style, {
    left: `${left}pt`,
    top: `${top}pt`,
    width: `${Math.max(0, right - left)}pt`,
    height: `${Math.max(0, bottom - top)}pt`,
    padding: `${t}pt ${r}pt ${b}pt ${l}pt`,
    justifyContent: FLEX[anchor],
    ...WRITING[vert],
  });
  if (rot) box.style.rotate = `${rot}deg`;
  const words = document.createElement('div');
  words.className = 'drawn-words';
  words.translate = false;
  if (!wrap) words.classList.add('drawn-unwrapped');
  if (!wrap || center) words.style.alignSelf = center ? 'center' : ALIGN_SELF[align ?? 'l'];
  if (columns && columns > 1)
    Object.assign(words.style, {
      columnCount: columns,
      columnGap: `${columnGap ?? 0}pt`,
      columnFill: 'auto',
      height: '100%',
    });
  if (fit?.t === 'text') setFit(words, fit);
  box.append(words);
  return { box, words };
}

/** How far a text is shrunk to fit its shape. */
export function setFit(words: HTMLElement, { scale, spacing }: { scale: number; spacing: number }): void {
  words.style.setProperty('--fit', String(scale));
  words.style.setProperty('--tight', String(spacing));
}
