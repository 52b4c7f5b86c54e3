/*
 * Writes an equation as a string of MathML by walking its elements recursively. The walk looks
 * each child up by local name in a table of writers, and those call the walk again for their own
 * parts, so nesting can go to any depth. An element without a writer hands over to its children,
 * which keeps unknown wrappers from swallowing text. Letters and signs are escaped where they are
 * written, at the leaves.
 */
import { at, kid, kids } from '../../suite/drawing/read/elements.ts';
import { esc, type XmlElement } from '../../suite/package/xml-tree.ts';

/** Equations of office files as MathML, which the browser draws. */

type Maybe = XmlElement | null | undefined;

const row = (content: string): string => `<mrow>${content}</mrow>`;
/**
 * The row makes one child of whatever the part holds. MathML's fractions and scripts tell their
 * children apart by position, so a missing part must still leave an empty row in its place.
 */
const part = (element: Maybe, name: string): string => row(content(kid(element, name)));
/**
 * Null means that the setting is missing, while an empty string means that it is there without a
 * value. Callers depend on this: their defaults replace only null.
 */
const setting = (element: Maybe, name: string): string | null => {
  const props = element?.children.find(({ localName }) => localName.endsWith('Pr'));
  const found = kid(props, name);
  return found ? (at(found, 'val') ?? found.getAttribute('m:val') ?? '') : null;
};
/**
 * A setting that is present without a value counts as on, a missing one as off.
 */
const isOn = (value: string | null): boolean => value !== null && !/^(0|off|false)$/.test(value);
const operator = (sign: string, attributes = ''): string => `<mo${attributes}>${esc(sign)}</mo>`;

/** Letters one by one and numbers whole, as equations are written. */
function run(element: XmlElement): string {
  const text = kids(element, 't')
    .map(({ textContent }) => textContent)
    .join('');
  const style = setting(element, 'sty');
  if (kid(kid(element, 'rPr'), 'nor')) return `<mtext>${esc(text)}</mtext>`;
  const upright = style === 'p' ? ' mathvariant="normal"' : '';
  // The text 2x+1,5 becomes the number 2, the letter x, the operator + and the number 1,5. A comma
  // that no digit follows is an operator.
  return Array.from(text.matchAll(/\d+(?:[.,]\d+)*|\p{L}|\s+|./gu), ([piece]) => {
    if (/^\d/.test(piece)) return `<mn>${piece}</mn>`;
    if (/^\p{L}/u.test(piece)) return `<mi${upright}>${esc(piece)}</mi>`;
    return piece.trim() === '' ? '<mspace width="0.25em"/>' : operator(piece);
  }).join('');
}

function nary(element: XmlElement): string {
  const sign = operator(setting(element, 'chr') ?? '∫', ' largeop="true"');
  const tag = setting(element, 'limLoc') === 'undOvr' ? 'munderover' : 'msubsup';
  const limits = `${part(element, 'sub')}${part(element, 'sup')}`;
  return `<${tag}>${sign}${limits}</${tag}>${part(element, 'e')}`;
}

function delimited(element: XmlElement): string {
  // An empty begChr or endChr survives the defaults and leaves that bracket out, as for a brace on
  // one side only.
  const [open, close] = [setting(element, 'begChr') ?? '(', setting(element, 'endChr') ?? ')'];
  const between = operator(setting(element, 'sepChr') ?? '|');
  const inner = kids(element, 'e').map(content).join(between);
  return row(`${open && operator(open)}${inner}${close && operator(close)}`);
}

function table(rows: readonly XmlElement[][]): string {
  const cells = rows.map((entries) => `<mtr>${entries.map((entry) => `<mtd>${content(entry)}</mtd>`).join('')}</mtr>`);
  return `<mtable>${cells.join('')}</mtable>`;
}

/**
 * The names must come in the order in which the MathML element expects its children: base, then
 * lower, then upper for msubsup.
 */
const pair =
  (tag: string, ...names: string[]) =>
  (element: XmlElement) =>
    `<${tag}>${names.map((name) => part(element, name)).join('')}</${tag}>`;

const WRITERS: Record<string, (element: XmlElement) => string> = {
  r: run,
  f: (element) => {
    const bar = setting(element, 'type') === 'noBar' ? ' linethickness="0"' : '';
    return `<mfrac${bar}>${part(element, 'num')}${part(element, 'den')}</mfrac>`;
  },
  sSup: pair('msup', 'e', 'sup'),
  sSub: pair('msub', 'e', 'sub'),
  sSubSup: pair('msubsup', 'e', 'sub', 'sup'),
  sPre: (element) =>
    `<mmultiscripts>${part(element, 'e')}<mprescripts/>${part(element, 'sub')}${part(element, 'sup')}</mmultiscripts>`,
  // A hidden, missing or empty degree makes a square root. Otherwise mroot takes the base first
  // and the degree second.
  rad: (element) =>
    isOn(setting(element, 'degHide')) || !kid(element, 'deg')?.children.length
      ? `<msqrt>${content(kid(element, 'e'))}</msqrt>`
      : `<mroot>${part(element, 'e')}${part(element, 'deg')}</mroot>`,
  nary,
  d: delimited,
  func: (element) => `${part(element, 'fName')}<mspace width="0.17em"/>${part(element, 'e')}`,
  limLow: pair('munder', 'e', 'lim'),
  limUpp: pair('mover', 'e', 'lim'),
  acc: (element) =>
    `<mover accent="true">${part(element, 'e')}${operator(setting(element, 'chr') ?? '\u0302')}</mover>`,
  bar: (element) =>
    setting(element, 'pos') === 'top'
      ? `<mover>${part(element, 'e')}${operator('\u203e')}</mover>`
      : `<munder>${part(element, 'e')}${operator('_')}</munder>`,
  groupChr: (element) => {
    const tag = setting(element, 'pos') === 'top' ? 'mover' : 'munder';
    return `<${tag}>${part(element, 'e')}${operator(setting(element, 'chr') ?? '\u23df')}</${tag}>`;
  },
  m: (element) => table(kids(element, 'mr').map((entry) => kids(entry, 'e'))),
  // Each equation becomes a row with a single cell.
  eqArr: (element) => table(kids(element, 'e').map((entry) => [entry])),
  oMathPara: (element) => kids(element, 'oMath').map(content).join('<mspace linebreak="newline"/>'),
};

/** What has no writer is as good as its content; settings have none. */
function content(element: Maybe): string {
  return (element?.children ?? [])
    .map((child) => {
      if (child.localName.endsWith('Pr')) return '';
      return WRITERS[child.localName]?.(child) ?? content(child);
    })
    .join('');
}

export function mathML(element: XmlElement): string {
  const isDisplay = element.localName === 'oMathPara';
  // The writer is called directly, since walking the children of oMathPara would join its
  // equations without the line breaks between them.
  const inner = isDisplay ? WRITERS.oMathPara?.(element) : content(element);
  return `<math xmlns="http://www.w3.org/1998/Math/MathML"${isDisplay ? ' display="block"' : ''}>${row(inner ?? '')}</math>`;
}
