/*
 * Numbers the texts that cells share and adds new ones to the shared string part. numberOf looks a
 * text up and queues it behind those of the file if it is new. write then appends the queue to the
 * old part, or builds a part if there was none, so it has to come after the last numberOf.
 */
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { attributesEnd, parse, patch, placed } from '../../suite/package/source-text.ts';
import { source } from '../../suite/package/xml-tree.ts';
import type { RichText, SharedText } from '../model/cell.ts';
import { fontXml } from './styles.ts';
import { tag, textTag } from './text.ts';

/** The content of a text in a file. */
export function textXml(text: string, rich: RichText | null): string {
  if (!rich) return textTag('t', text);
  return rich.runs
    .map((run) => tag('r', {}, run.font ? fontXml('rPr', run.font) : '', textTag('t', run.text)))
    .join('');
}

/** Adds texts to those that the cells share. What the file has keeps its number. */
export class StringWriter {
  /**
   * Plain texts are found by value, rich ones by the identity of their object. Of duplicates in
   * the file the first number wins.
   */
  private readonly numbers = new Map<string | RichText, number>();
  private readonly count: number;
  private readonly added: string[] = [];

  constructor(strings: readonly SharedText[]) {
    this.count = strings.length;
    for (const [i, { text, rich }] of strings.entries()) {
      const key = rich ?? text;
      if (!this.numbers.has(key)) this.numbers.set(key, i);
    }
  }

  numberOf(text: string, rich: RichText | null): number {
    const key = rich ?? text;
    const known = this.numbers.get(key);
    if (known !== undefined) return known;
    // push returns the new length, so with 10 texts in the file the first added one gets 10 + 1 -
    // 1 = 10, the next zero-based index.
    const number = this.count + this.added.push(textXml(text, rich)) - 1;
    this.numbers.set(key, number);
    return number;
  }

  get changed(): boolean {
    return this.added.length > 0;
  }

  write(old: string | null): string {
    const total = this.count + this.added.length;
    if (old === null) {
      const items = this.added.map((item) => `<si>${item}</si>`);
      return `${XML_DECLARATION}<sst xmlns="${NS.s}" count="${total}" uniqueCount="${total}">${items.join('')}</sst>`;
    }
    const root = parse(old);
    const place = placed(root);
    const namespace = root.prefix ? ` xmlns="${NS.s}"` : '';
    const items = this.added.map((item) => `<si${namespace}>${item}</si>`).join('');
    const counts = (source.get(root)?.attrs ?? []).filter(({ name }) => name === 'count' || name === 'uniqueCount');
    // count stands for uses and uniqueCount for entries: 25 and 10 with 2 texts added become 27
    // and 12.
    const edits = counts.map(({ name, start, end }) => ({
      start,
      end,
      value:
        name === 'count' ? Math.max(total, (Number(place.text.slice(start, end)) || 0) + this.added.length) : total,
    }));
    const end = place.text.lastIndexOf('</', place.end - 1);
    // A self-closing root has no closing tag to insert before, so its end is rewritten with the
    // items and a closing tag.
    const isEmpty = place.text[place.openEnd - 2] === '/';
    return patch(place.text, [
      ...edits,
      isEmpty
        ? { start: attributesEnd(place), end: place.openEnd, value: `>${items}</${root.nodeName}>` }
        : { start: end, end, value: items },
    ]);
  }
}
