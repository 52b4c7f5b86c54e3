import { esc } from '../../suite/package/xml-tree.ts';

/** Text for a file, in which characters that XML can't hold are written as "_x000D_". */
export function escaped(text: string): string {
  const coded = text.replace(
    /_(?=x[\da-f]{4}_)|[\0-\x08\v\f\r\x0e-\x1f\ufffe\uffff]/gi,
    (char) => `_x${char.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`,
  );
  return coded.replace(/[&<>"\t\n]/g, esc);
}

type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Markup of an element. Attributes that are null, undefined or false are left out; true is "1". */
export function tag(name: string, attributes: Attributes = {}, ...content: readonly string[]): string {
  const pairs = Object.entries(attributes).map(([key, value]) =>
    value === null || value === undefined || value === false
      ? ''
      : ` ${key}="${value === true ? '1' : typeof value === 'string' ? escaped(value) : value}"`,
  );
  const inner = content.join('');
  return inner ? `<${name}${pairs.join('')}>${inner}</${name}>` : `<${name}${pairs.join('')}/>`;
}

/** A text whose white space at the ends counts. */
export const textTag = (name: string, text: string): string =>
  `<${name}${/^\s|\s$|\n/.test(text) ? ' xml:space="preserve"' : ''}>${escaped(text)}</${name}>`;
