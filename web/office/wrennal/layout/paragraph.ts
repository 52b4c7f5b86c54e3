import { mapSymbolChar } from '../../suite/core/symbol-fonts.ts';
import { media } from '../../suite/files/media.ts';
import { paintObject } from '../../suite/drawing/paint/object.ts';
import type { Surroundings } from '../../suite/drawing/paint/surroundings.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Item, Paragraph } from '../model/blocks.ts';
import type { Cascade, CellText } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import type { Label, Labels } from '../model/labels.ts';
import type { Border, ParaProps, Revision, RunProps, Section } from '../model/props.ts';
import { ilen, plen } from '../model/text.ts';
import { cssColor, isDark, type LineRule, lineRule, type Looks, type Script } from './looks.ts';
import { px } from './units.ts';

/** What the document and the section say of a text. It stays the same object through edits, and tells how things are now. */
export interface TextContext {
  readonly doc: Doc;
  readonly cascade: Cascade;
  readonly looks: Looks;
  readonly section: Section;
  readonly labels: Pick<Labels, 'get'>;
  /** Numbers of the notes, by the id of their story. */
  readonly notes: ReadonlyMap<string, string>;
  /** The number of the note that this text is. */
  readonly ownNumber?: string;
  readonly surroundings: Surroundings;
}

/** What a field shows that depends on the page, by its code's first word and its whole code. */
export type PageFields = (name: string, code: string) => string | undefined;

/** Characters `from` up to `to` of a paragraph: the part of it that stands in one column. */
export interface Piece {
  p: Paragraph;
  from: number;
  to: number;
  /** What the style of the table around it adds. */
  cell?: CellText;
  /** Its lines around are shared with the paragraph above, at this distance, or with the one below. */
  framed?: { above?: number; below?: boolean };
}

export const wholePiece = (p: Paragraph): Piece => ({ p, from: 0, to: plen(p) });

/** Which characters of its paragraph an element shows. */
export interface Extent {
  from: number;
  to: number;
}

/** A sign without width, at which no line is broken. */
export const EDGE = '\u2060';

const extents = new WeakMap<Element, Extent>();
export const extentOf = (element: Element): Extent | undefined => extents.get(element);

/** Of each piece of text that is shown, the height of a line that holds it. */
const heights = new WeakMap<Element, number>();
export const lineOf = (element: Element): number => heights.get(element) ?? 0;

const EA = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef\u{20000}-\u{3ffff}]/u;
/** Signs that Latin and Chinese fonts both have. A file says whose they are. */
const SHARED =
  /[\u00b7\u00d7\u00f7\u2014\u2018\u2019\u201c\u201d\u2026\u2160-\u217f\u2190-\u21ff\u2460-\u24ff\u25a0-\u25ff]/;
const EA_RUN = new RegExp(`${EA.source}+|[^${EA.source.slice(1, -1)}]+`, 'gu');
const EA_OR_SHARED_RUN = new RegExp(
  `[${EA.source.slice(1, -1)}${SHARED.source.slice(1, -1)}]+|[^${EA.source.slice(1, -1)}${SHARED.source.slice(1, -1)}]+`,
  'gu',
);

/** Text in pieces that have one font each. */
function byScript(text: string, { rtl, hint }: RunProps): [string, Script][] {
  if (rtl) return [[text, 'cs']];
  const takesShared = hint === 'eastAsia';
  if (!EA.test(text) && !(takesShared && SHARED.test(text))) return [[text, 'latin']];
  const pieces = text.match(takesShared ? EA_OR_SHARED_RUN : EA_RUN) ?? [];
  const isEA = (piece: string) => EA.test(piece) || (takesShared && SHARED.test(piece));
  return pieces.map((piece) => [piece, isEA(piece) ? 'ea' : 'latin']);
}

const BORDERS: Record<string, string> = { double: 'double', dotted: 'dotted', dashed: 'dashed', dotDash: 'dashed' };

/** A border as CSS has it. */
export function cssBorder(border: Border | undefined): string | undefined {
  if (!border || border.type === 'none') return undefined;
  const type = BORDERS[border.type] ?? (/double|triple|thick.*Gap/i.test(border.type) ? 'double' : 'solid');
  const width = type === 'double' ? Math.max(3, px(border.width) * 3) : Math.max(0.75, px(border.width));
  return `${width}px ${type} ${cssColor(border.color)}`;
}

export interface ParagraphIndents {
  left: number;
  right: number;
  first: number;
}

/** In pixels. What is set in characters counts in the paragraph's own letters. */
export function indentsOf({ ind = {} }: ParaProps, { sz = 10 }: RunProps): ParagraphIndents {
  const length = (chars: number | undefined, points = 0) => (chars ? px(chars * sz) : px(points));
  return {
    left: length(ind.leftChars, ind.left),
    right: length(ind.rightChars, ind.right),
    first: length(ind.firstChars, ind.first),
  };
}

const ALIGNS = { left: 'start', right: 'end', center: 'center', justify: 'justify', distribute: 'justify' };

/** Text may go beyond the column to a stop that lies there, as headers do on narrow pages. */
const beyond = ({ tabs = [] }: ParaProps, { p }: Piece, width: number): number =>
  p.runs.some(({ t }) => t === 'tab')
    ? Math.max(0, ...tabs.map(({ at, type }) => (type === 'clear' ? 0 : px(at) - width)))
    : 0;

function paragraphStyle(props: ParaProps, mark: RunProps, piece: Piece, width: number): string {
  const { p, from, to, framed = {} } = piece;
  const { align = 'left', rtl, borders = {}, shade, breakWords } = props;
  const { left, right, first } = indentsOf(props, mark);
  const [isStart, isEnd] = [from === 0, to === plen(p)];
  const [hasTop, hasBottom] = [isStart && framed.above === undefined, isEnd && !framed.below];
  const isStretched = align === 'distribute' || (align === 'justify' && !isEnd);
  const space = (border: Border | undefined) => (border && border.type !== 'none' ? px(border.space ?? 0) : 0);
  const style: Record<string, string | undefined> = {
    'text-align': ALIGNS[align],
    'text-align-last': isStretched ? 'justify' : undefined,
    direction: rtl ? 'rtl' : undefined,
    'margin-inline': `${left - space(borders.left)}px ${right - space(borders.right) - beyond(props, piece, width)}px`,
    'text-indent': isStart && first ? `${first}px` : undefined,
    'word-break': breakWords ? 'break-all' : undefined,
    'background-color': shade && shade !== 'auto' ? `#${shade}` : undefined,
    '--auto': isDark(shade) ? '#fff' : undefined,
    color: isDark(shade) ? '#fff' : undefined,
    'border-top': hasTop ? cssBorder(borders.top) : undefined,
    'border-bottom': hasBottom ? cssBorder(borders.bottom) : undefined,
    'border-left': cssBorder(borders.left),
    'border-right': cssBorder(borders.right),
    padding: props.borders
      ? [
          hasTop ? space(borders.top) : isStart ? (framed.above ?? 0) : 0,
          space(borders.right),
          hasBottom ? space(borders.bottom) : 0,
          space(borders.left),
        ]
          .map((width) => `${width}px`)
          .join(' ')
      : undefined,
  };
  return Object.entries(style)
    .flatMap(([name, value]) => (value === undefined ? [] : [`${name}:${value}`]))
    .join(';');
}

/** Reviewers are told apart by colour. */
const REVIEWERS = ['#b3261e', '#1a5fb4', '#26734d', '#8a4b00', '#7b3fa0', '#00707a'];

export function reviewerColor(author: string): string {
  const sum = Array.from(author).reduce((total, letter) => total + (letter.codePointAt(0) ?? 0), 0);
  return REVIEWERS[sum % REVIEWERS.length] ?? '#b3261e';
}

/** A field on the way from its begin to its end. */
interface OpenField {
  code: string;
  /** The instruction is over, and the result runs. */
  shows: boolean;
  /** What stands for the stored result, until it has been shown. */
  text?: string;
  /** The stored result is passed over. */
  replaced: boolean;
}

class Painting {
  readonly element = document.createElement('p');
  private readonly piece: Piece;
  private readonly context: TextContext;
  private readonly pageFields: PageFields | undefined;
  private readonly rule: LineRule;
  private readonly fields: OpenField[] = [];
  private readonly commented = new Set<string>();
  private readonly shifts = new Map<Element, number>();
  private hasObjects = false;

  constructor(piece: Piece, width: number, context: TextContext, pageFields?: PageFields) {
    this.piece = piece;
    this.context = context;
    this.pageFields = pageFields;
    const { p, from, cell } = piece;
    const props = context.cascade.paragraph(p, cell);
    const mark = context.cascade.mark(p, cell);
    this.rule = lineRule(props, context.section);
    this.element.className = 'wp';
    this.element.dataset.key = String(p.key);
    this.element.setAttribute('style', paragraphStyle(props, mark, piece, width));
    if (p.pPr.change) markRevision(this.element, 'rev-settings', p.pPr.change);
    const label = from === 0 ? context.labels.get(p.key) : undefined;
    if (label) this.addLabel(label, props, mark);
    this.addItems();
    this.shift();
  }

  /** All letters of a paragraph stand on one line, so that what most of them ask for is for all. */
  private shift(): void {
    let [longest, shift] = [-1, 0];
    for (const [element, own] of this.shifts) {
      const { from = 0, to = 0 } = extents.get(element) ?? {};
      if (to - from > longest && lineOf(element) > 0) [longest, shift] = [to - from, own];
    }
    const { hasObjects } = this;
    const isShown = (child: Element) => extents.has(child) && !child.matches('.edge, .ob');
    // A line of pictures alone needs no room for letters below them.
    if (hasObjects && !Array.from(this.element.children).some(isShown)) this.element.classList.add('pictures');
    if (Math.abs(shift) < 0.01 || (hasObjects && shift > 0)) return;
    this.element.classList.add('shifted');
    this.element.style.setProperty('--shift', `${shift}px`);
  }

  private look(element: HTMLElement, props: RunProps, script: Script): void {
    const { name, line, shift } = this.context.looks.of(props, script, this.rule);
    element.classList.add(name);
    heights.set(element, line);
    this.shifts.set(element, shift);
  }

  private add(element: HTMLElement, from: number, length: number): void {
    extents.set(element, { from, to: from + length });
    this.element.append(element);
  }

  private addLabel({ text, level }: Label, props: ParaProps, mark: RunProps): void {
    const look = { ...mark, ...level.rPr, u: level.rPr.u };
    const hanging = Math.max(0, -indentsOf(props, mark).first);
    const label = document.createElement('span');
    label.className = 'lb';
    label.contentEditable = 'false';
    const inner = document.createElement('span');
    if (level.picture)
      inner.append(Object.assign(document.createElement('img'), { src: media.url(level.picture), alt: '' }));
    else inner.textContent = mapSymbolChar(text, look.font ?? '');
    const isSymbol = inner.textContent !== text;
    // Signs are drawn with a font that has them in the size that lists are used to.
    this.look(label, isSymbol ? { ...look, font: 'Arial', fontEA: mark.fontEA } : look, EA.test(text) ? 'ea' : 'latin');
    label.append(inner);
    if (level.align === 'right') inner.style.cssText = 'display:inline-block;transform:translateX(-100%)';
    if (level.align === 'center') inner.style.cssText = 'display:inline-block;transform:translateX(-50%)';
    if (level.after === 'space') inner.after(' ');
    this.element.append(label);
    if (level.after !== 'tab') return;
    if (hanging > 0 && text.length * px(look.sz ?? 10) * 0.7 < hanging) {
      label.style.minWidth = `${hanging}px`;
      return;
    }
    const tab = document.createElement('span');
    tab.className = 'tb lb';
    tab.textContent = '\t';
    this.look(tab, mark, 'latin');
    this.element.append(tab);
  }

  private addItems(): void {
    const { piece, context } = this;
    let at = 0;
    for (const item of piece.p.runs) {
      const end = at + ilen(item);
      const isInside = end > piece.from && at < piece.to;
      if (isInside || (end === at && at >= piece.from && at <= piece.to)) this.addItem(item, at);
      else this.followField(item);
      at = end;
    }
    this.addEdges();
    const last = this.element.lastElementChild;
    const isOpen = !last || last.classList.contains('lb') || last.firstElementChild?.localName === 'br';
    if (!isOpen) return;
    // A line needs something to stand on.
    const stand = document.createElement('span');
    stand.append(document.createElement('br'));
    this.look(stand, context.cascade.mark(piece.p, piece.cell), 'latin');
    this.add(stand, piece.to, 0);
  }

  /** Browsers take letters only beside other letters, so a picture or a note's number that has none gets an edge. */
  private addEdges(): void {
    const isWhole = (element: Element | null | undefined) =>
      element instanceof HTMLElement && extents.has(element) && element.contentEditable === 'false';
    const edge = (at: number) => {
      const span = document.createElement('span');
      span.className = 'edge';
      span.textContent = EDGE;
      this.look(span, this.context.cascade.mark(this.piece.p, this.piece.cell), 'latin');
      extents.set(span, { from: at, to: at });
      return span;
    };
    for (const element of Array.from(this.element.children)) {
      const extent = extents.get(element);
      if (!extent || !isWhole(element)) continue;
      const [before, after] = [element.previousElementSibling, element.nextElementSibling];
      if (!before || !extents.has(before)) element.before(edge(extent.from));
      if (!after || isWhole(after)) element.after(edge(extent.to));
    }
  }

  private addItem(item: Item, at: number): void {
    if (this.followField(item, at)) return;
    const field = this.fields.findLast(({ replaced }) => replaced);
    const isHidden = this.fields.some(({ shows }) => !shows);
    if (isHidden) return;
    const props = this.propsOf(item);
    if (props.hidden) return;
    if (field) {
      if (field.text !== undefined) this.addText(field.text, item, props, at, ilen(item));
      delete field.text;
      return;
    }
    switch (item.t) {
      case 'text': {
        const { piece } = this;
        const [from, to] = [Math.max(0, piece.from - at), Math.min(item.text.length, piece.to - at)];
        const text = item.text.slice(from, to);
        // Spaces at which a line was broken take no room, also where the piece ends with that line.
        const isCut = at + to === piece.to && piece.to < plen(piece.p);
        const shown = isCut ? text.trimEnd() : text;
        if (shown || !text) this.addText(shown, item, props, at + from);
        if (shown === text) break;
        this.addText(text.slice(shown.length), item, props, at + from + shown.length);
        this.element.lastElementChild?.classList.add('gap');
        break;
      }
      case 'tab': {
        const tab = this.span(item, props, 'latin');
        tab.classList.add('tb');
        if (item.to) tab.dataset.to = item.to;
        tab.textContent = '\t';
        this.add(tab, at, 1);
        break;
      }
      case 'br': {
        const line = this.span(item, props, 'latin');
        if (item.type === 'line') line.append(document.createElement('br'));
        else line.classList.add('pb');
        this.add(line, at, 1);
        break;
      }
      case 'sym':
        this.addText(mapSymbolChar(item.char, item.font), item, props, at, 1);
        break;
      case 'note':
        if (!item.custom) this.addText(this.context.notes.get(item.story) ?? '', item, props, at, 1);
        break;
      case 'noteNumber':
        this.addText(this.context.ownNumber ?? '', item, props, at, 1);
        break;
      case 'math': {
        const holder = this.span(item, props, 'latin');
        holder.contentEditable = 'false';
        holder.classList.add(item.display ? 'math-block' : 'math');
        // Written by the app from what it understood of the equation: no markup of the document's is in it.
        holder.innerHTML = item.math;
        this.add(holder, at, 1);
        break;
      }
      case 'drawing':
        if (!item.float) this.addObject(item, props, at);
        break;
      case 'kept':
        if (item.text) this.addText(item.text, item, props, at, 1);
        break;
      case 'cms':
        this.commented.add(item.id);
        break;
      case 'cme':
        this.commented.delete(item.id);
        break;
      case 'cm':
      case 'bms':
      case 'bme':
      case 'sdts':
      case 'sdte':
      case 'ws':
      case 'we':
      case 'fb':
      case 'fs':
      case 'fe':
      case 'instr':
        break;
    }
  }

  private propsOf(item: Item): RunProps {
    return this.context.cascade.run(this.piece.p, item, this.piece.cell);
  }

  /** True for what belongs to a field's own marks. */
  private followField(item: Item, at?: number): boolean {
    const open = this.fields.at(-1);
    if (item.t === 'fb') this.fields.push({ code: '', shows: false, replaced: false });
    else if (item.t === 'instr' && open) open.code += item.text;
    else if (item.t === 'fe') {
      const text = this.fields.pop()?.text;
      // Some files store no result at all.
      if (text !== undefined && at !== undefined) this.addText(text, item, this.propsOf(item), at, 0);
    } else if (item.t === 'fs' && open) {
      const code = open.code.trim();
      const name = /^\S+/.exec(code)?.[0].toUpperCase() ?? '';
      const text = this.pageFields?.(name, code);
      Object.assign(open, { shows: true, replaced: text !== undefined, ...(text !== undefined && { text }) });
    } else return false;
    return true;
  }

  private addText(text: string, item: Item, props: RunProps, at: number, length?: number): void {
    let from = at;
    for (const [piece, script] of byScript(text, props)) {
      const span = this.span(item, props, script);
      span.textContent = piece;
      // What shows other text than the document holds is one thing to the caret.
      if (length !== undefined) span.contentEditable = 'false';
      this.add(span, from, length ?? piece.length);
      if (length === undefined) from += piece.length;
    }
  }

  private span({ link, ins, del, rPr }: Item, props: RunProps, script: Script): HTMLElement {
    const span = document.createElement('span');
    this.look(span, props, script);
    // Chinese, Japanese and Korean share letters that each writes in its own way.
    const language = script === 'ea' ? props.langEA : props.lang;
    if (language) span.lang = language;
    if (link) {
      span.classList.add('lk');
      // The bookmark that a link within the document leads to has a name for programs.
      const tip = link.tip ?? link.url;
      if (tip) span.dataset.tip = tip;
    }
    if (rPr.change) markRevision(span, 'rev-look', rPr.change);
    if (ins) markRevision(span, 'rev-ins', ins);
    if (del) markRevision(span, 'rev-del', del);
    const [comment] = this.commented;
    if (comment !== undefined) {
      span.classList.add('cmt');
      const { author = '', text = '' } = this.context.doc.comments[comment] ?? {};
      span.dataset.tip = `${author}: ${text}`;
    }
    return span;
  }

  private addObject(item: Item & { t: 'drawing' }, props: RunProps, at: number): void {
    const { object } = item;
    this.hasObjects = true;
    const holder = this.span(item, props, 'latin');
    holder.classList.add('ob');
    holder.contentEditable = 'false';
    holder.dataset.object = object.id;
    const { w, h } = object;
    Object.assign(holder.style, { width: `${px(w)}px`, height: `${px(h)}px` });
    holder.append(paintObject(edited(object, { x: 0, y: 0 }), this.context.surroundings));
    heights.set(holder, this.rule.rule === 'exact' ? this.rule.line : px(h));
    this.add(holder, at, 1);
  }
}

function markRevision(element: HTMLElement, name: string, { author, date, moved }: Revision): void {
  element.classList.add(name);
  if (moved) element.classList.add('rev-moved');
  element.style.setProperty('--reviewer', reviewerColor(author));
  element.dataset.tip = [author, date && new Date(date).toLocaleString()].filter(Boolean).join(', ');
}

/** The piece as an element for a column of that width, in which every child stands for some of its characters. */
export function paintPiece(piece: Piece, width: number, context: TextContext, pageFields?: PageFields): HTMLElement {
  return new Painting(piece, width, context, pageFields).element;
}
