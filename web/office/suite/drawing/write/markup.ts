import { KNOWN_NS, NS } from '../../package/namespaces.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import { esc, type XmlElement } from '../../package/xml-tree.ts';
import { EMU } from '../../core/units.ts';

/** Pieces of DrawingML as text. */

type Value = string | number | boolean | null | undefined;
type Child = string | false | null | undefined;

/** An element. Attributes and children without a value are left out; a truth value becomes 1 or 0. */
export function tag(name: string, attributes: Readonly<Record<string, Value>> = {}, ...children: Child[]): string {
  const written = Object.entries(attributes).map(([attribute, value]) =>
    value === null || value === undefined
      ? ''
      : ` ${attribute}="${esc(typeof value === 'boolean' ? Number(value) : value)}"`,
  );
  const content = children.filter(Boolean).join('');
  const start = `<${name}${written.join('')}`;
  return content ? `${start}>${content}</${name}>` : `${start}/>`;
}

const PREFIXES = ['a', 'r', 'p', 'xdr', 'pic'] as const;
const OTHERS: Record<string, string> = {
  pic: `${NS.a.replace('/main', '')}/picture`,
  wps: 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape',
  wpg: 'http://schemas.microsoft.com/office/word/2010/wordprocessingGroup',
};

/** The text of new elements with the names that they use. What the part declares itself is dropped again on output. */
export function declared(xml: string): string {
  const used = new Set(Array.from(xml.matchAll(/[<\s](\w+):/g), ([, prefix]) => prefix));
  const spaces = [...PREFIXES, 'wps', 'wpg'].flatMap((prefix) => {
    const namespace = OTHERS[prefix] ?? KNOWN_NS[prefix as keyof typeof KNOWN_NS];
    return used.has(prefix) ? ` xmlns:${prefix}="${namespace}"` : [];
  });
  return xml.replace(/^<[^\s/>]+/, (start) => start + spaces.join(''));
}

/** The names by which merging knows DrawingML's own elements. */
export const a = (name: string): string => `{${NS.a}}${name}`;

export const toEmu = (points: number): number => Math.round(points * EMU);

/** Changes a child by its own text; a missing one is left so. */
export function changeChild(
  xml: string,
  find: (root: XmlElement) => XmlElement | null,
  change: (child: string) => string,
): string {
  const root = parse(xml);
  const child = find(root);
  if (!child) return xml;
  const { text, start, end } = placed(child);
  const old = raw(child);
  const changed = change(old);
  return changed === old ? xml : patch(text, [{ start, end, value: changed }]);
}
