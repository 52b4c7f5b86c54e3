import type { Theme } from '../../suite/drawing/model.ts';
import { descAll, kid, path } from '../../suite/drawing/read/elements.ts';
import { attributeEdits } from '../../suite/package/merge.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';

/** A theme's part with other colours and fonts. Its styles for fills, lines and effects stay. */
export function themePartXml(text: string, { colors, fonts }: Theme, name: string): string {
  const root = parse(text);
  const prefix = root.prefix ? `${root.prefix}:` : '';
  const own = path(root, 'themeElements', 'clrScheme')?.children ?? [];
  const edits = own.flatMap((slot): XmlEdit[] => {
    const color = colors[slot.localName];
    if (!color) return [];
    const value = `<${prefix}srgbClr val="${color.slice(1)}"/>`;
    return [{ ...placed(slot), value: `<${slot.nodeName}>${value}</${slot.nodeName}>` }];
  });
  for (const [set, typeface] of [
    ['majorFont', fonts?.major],
    ['minorFont', fonts?.minor],
  ] as const) {
    const latin = kid(descAll(root, set)[0], 'latin');
    // What describes the old font would lead to a stand-in for it.
    if (latin && typeface) edits.push(...attributeEdits(latin, { typeface, panose: null }));
  }
  return patch(text, [...edits, ...attributeEdits(root, { name })]);
}
