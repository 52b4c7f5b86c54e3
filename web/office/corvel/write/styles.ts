/*
 * Collects the formats and overlays that sheets and tables ask for, then appends them to the lists
 * of the old stylesheet. Callers hand in numbers and overlays first; write comes last, since it
 * puts out just what was noted before it ran. It builds markup for the new formats, reuses a
 * list's entry where the text is the same, and merges the lists it touched into the old text. The
 * functions below the class build the markup of fonts, fills, borders and colours.
 */
import { builtinId } from '../../../../src/common/number-formats/built-in.ts';
import { merge, type Markup } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { parse, placed } from '../../suite/package/source-text.ts';
import { childOf, numberOf } from '../read/fonts.ts';
import type { Border, Color, Edge, Fill, Font, Overlay, Style } from '../model/style.ts';
import { keyOf } from '../model/style.ts';
import type { Workbook } from '../model/workbook.ts';
import { tag } from './text.ts';

/** Adds formats to the workbook's styles. What the file has keeps its place, because cells name it by number. */
export class StyleWriter {
  private readonly wb: Workbook;
  private readonly added: Overlay[] = [];
  /**
   * One more than the highest number noted, so 0 means that none was.
   */
  private used = 0;

  constructor(wb: Workbook) {
    this.wb = wb;
  }

  /** Notes that a cell, row or column has this format. */
  use(number: number): number {
    if (number >= this.used) this.used = number + 1;
    return number;
  }

  /** The number of what a rule lays over its cells. */
  overlay(overlay: Overlay): number {
    const key = keyOf(overlay);
    const all = [...this.wb.overlays, ...this.added];
    // Searches the stored overlays and the added ones as one list, so a position in it is the
    // number itself. With 5 stored, the first new one gets 5 + 1 - 1 = 5.
    const known = all.findIndex((other) => other === overlay || keyOf(other) === key);
    return known >= 0 ? known : this.wb.overlays.length + this.added.push(overlay) - 1;
  }

  get changed(): boolean {
    return this.used > this.wb.styles.stored || this.added.length > 0;
  }

  write(old: string): string {
    const root = parse(old);
    // Holds just the lists that were asked for, each as the source text of its items. A list that
    // nobody touched isn't in here, so its old text isn't replaced.
    const lists = new Map<string, string[]>();
    const itemsOf = (name: string): string[] => {
      const known = lists.get(name);
      if (known) return known;
      const items = (childOf(root, name)?.children ?? []).map((element) => {
        const { text, start, end } = placed(element);
        return text.slice(start, end);
      });
      lists.set(name, items);
      return items;
    };
    // Items match by exact text. A font that the file spells in another way gets a second entry,
    // and the old positions stay as they are.
    const place = (list: string, markup: string): number => {
      const items = itemsOf(list);
      const known = items.indexOf(markup);
      return known >= 0 ? known : items.push(markup) - 1;
    };
    const formats = childOf(root, 'numFmts')?.children ?? [];
    const codes = new Map(formats.map((format) => [format.getAttribute('formatCode'), numberOf(format, 'numFmtId')]));
    // Ids up to 163 are left to built-in formats, so the first custom code of a file without any
    // gets 164. If the file goes up to 170, it gets 171.
    let highest = Math.max(163, ...formats.map((format) => numberOf(format, 'numFmtId') ?? 0));
    const codeId = (code: string): number => {
      const known = codes.get(code) ?? builtinId(code);
      if (known >= 0) return known;
      highest++;
      codes.set(code, highest);
      itemsOf('numFmts').push(tag('numFmt', { numFmtId: highest, formatCode: code }));
      return highest;
    };
    const bases = new Map(
      (childOf(root, 'cellStyles')?.children ?? []).map((style) => [
        style.getAttribute('name'),
        numberOf(style, 'xfId'),
      ]),
    );

    const xfOf = (style: Style): string => {
      const { align, locked, hidden } = style;
      const rotation = align.rotation ?? 0;
      // Angles below zero are stored as 90 plus their size: -45 becomes 90 + 45 = 135. An angle of
      // 0 turns into null, so the attribute is left out.
      const alignment = tag('alignment', {
        horizontal: align.h,
        vertical: align.v,
        textRotation: (rotation < 0 ? 90 - rotation : rotation) || null,
        wrapText: align.wrap,
        indent: align.indent,
        shrinkToFit: align.shrink,
        readingOrder: align.reading,
      });
      // Locked and not hidden is the default and needs no element. An unlocked cell needs a
      // written 0, because tag drops false.
      const parts = [
        alignment === '<alignment/>' ? '' : alignment,
        locked && !hidden ? '' : tag('protection', { locked: locked ? null : 0, hidden }),
      ];
      const ids = {
        numFmtId: codeId(style.code),
        fontId: place('fonts', fontXml('font', style.font)),
        fillId: place('fills', fillXml(style.fill)),
        borderId: place('borders', borderXml(style.border)),
      };
      const applied = {
        quotePrefix: style.quoted,
        applyNumberFormat: ids.numFmtId > 0,
        applyFont: ids.fontId > 0,
        applyFill: ids.fillId > 0,
        applyBorder: ids.borderId > 0,
        applyAlignment: parts[0] !== '',
        applyProtection: parts[1] !== '',
      };
      return tag('xf', { ...ids, xfId: bases.get(style.base) ?? 0, ...applied }, ...parts);
    };
    const { styles } = this.wb;
    // A format's number is its position in cellXfs, so the whole run up to the highest used one is
    // written, unused ones between included. With 10 stored and used at 13, numbers 10, 11 and 12
    // follow. This must run before the loop below, because xfOf fills the lists of fonts, fills,
    // borders and codes.
    const added = styles.all.slice(styles.stored, this.used).map(xfOf);
    if (added.length > 0) itemsOf('cellXfs').push(...added);
    if (this.added.length > 0) itemsOf('dxfs').push(...this.added.map((overlay) => overlayXml(overlay)));

    const owned: Record<string, Markup> = {};
    for (const [name, items] of lists) {
      const element = childOf(root, name);
      const namespace = root.prefix ? ` xmlns="${NS.s}"` : '';
      const attributes = element?.attributes.filter((attribute) => attribute.name !== 'count') ?? [];
      const others = attributes.map((attribute) => ` ${attribute.name}="${attribute.value}"`).join('');
      const qualified = root.prefix ? `${root.prefix}:${name}` : name;
      // Where the root has a prefix, new items come without one and would fall out of the
      // namespace, so each declares it. Old items start with the prefix and a colon, which the
      // pattern doesn't match.
      const inner = items.map((item) =>
        namespace && /^<\w+[\s/>]/.test(item) ? item.replace(/^<\w+/, `$&${namespace}`) : item,
      );
      owned[`{${NS.s}}${name}`] = `<${qualified} count="${items.length}"${others}>${inner.join('')}</${qualified}>`;
    }
    return merge(old, owned, 's:CT_Stylesheet');
  }
}

export function colorXml(name: string, color: Color | undefined): string {
  if (!color) return '';
  const { rgb, theme, tint, indexed, auto } = color;
  return tag(name, { auto, indexed, rgb: rgb && `FF${rgb.slice(1)}`, theme, tint });
}

/** Runs of a text name their font in another element than styles do. */
export function fontXml(name: 'font' | 'rPr', font: Font): string {
  const value = (child: string, val: string | number | undefined) => (val === undefined ? '' : tag(child, { val }));
  // Undefined says nothing, while false is written as 0, so an overlay can switch bold off.
  const flag = (child: string, on: boolean | undefined) =>
    on === undefined ? '' : on ? `<${child}/>` : tag(child, { val: 0 });
  const family = value(name === 'font' ? 'name' : 'rFont', font.name);
  const parts = [
    flag('b', font.b),
    flag('i', font.i),
    flag('strike', font.strike),
    font.u && (font.u === 'single' ? '<u/>' : value('u', font.u)),
    value('vertAlign', font.va),
    value('sz', font.sz),
    colorXml('color', font.color),
    family,
    value('family', font.family),
    value('charset', font.charset),
    value('scheme', font.scheme),
  ];
  // A run wants the name first, so it moves there from position 7. Whoever adds a part before it
  // has to change that 7.
  const content = name === 'font' ? parts : [family, ...parts.toSpliced(7, 1)];
  return tag(name, {}, ...content.map((part) => part ?? ''));
}

export function fillXml(fill: Fill): string {
  if ('gradient' in fill) {
    const { l, t, r, b } = fill.box ?? { l: 0, t: 0, r: 0, b: 0 };
    const isPath = fill.gradient === 'path';
    const stops = fill.stops.map(({ at, color }) => tag('stop', { position: at }, colorXml('color', color)));
    const attributes = isPath ? { type: 'path', left: l, right: r, top: t, bottom: b } : { degree: fill.degree ?? 0 };
    return tag('fill', {}, tag('gradientFill', attributes, ...stops));
  }
  const { pattern, fg, bg } = fill;
  // A solid fill has its colour in front. The one behind only serves programs that look there.
  const behind = bg ?? (pattern === 'solid' ? { indexed: 64 } : undefined);
  return tag(
    'fill',
    {},
    tag('patternFill', { patternType: pattern }, colorXml('fgColor', fg), colorXml('bgColor', behind)),
  );
}

function edgeXml(name: string, edge: Edge | undefined): string {
  return edge ? tag(name, { style: edge.style }, colorXml('color', edge.color ?? { auto: true })) : `<${name}/>`;
}

function borderXml(border: Border): string {
  const sides = (['left', 'right', 'top', 'bottom', 'diagonal'] as const).map((side) => edgeXml(side, border[side]));
  return tag('border', { diagonalUp: border.diagonalUp, diagonalDown: border.diagonalDown }, ...sides);
}

function overlayXml({ font, fill, border, code }: Overlay): string {
  // An overlay has the colour of a solid fill behind and names no pattern, while fillXml puts it
  // in front for cells.
  const solid = fill && 'pattern' in fill && fill.pattern === 'solid';
  // A code without a built-in number gets id 200: the negative result is raised to 0, and 0 falls
  // through to 200. The code is spelled out beside the id either way.
  return tag(
    'dxf',
    {},
    font ? fontXml('font', font) : '',
    code === undefined ? '' : tag('numFmt', { numFmtId: Math.max(builtinId(code), 0) || 200, formatCode: code }),
    solid ? tag('fill', {}, tag('patternFill', {}, colorXml('bgColor', fill.fg))) : fill ? fillXml(fill) : '',
    border ? borderXml(border) : '',
  );
}
