import { inlineUrls } from './data-urls.ts';

interface Face {
  family: string;
  weight: [number, number];
  italic: boolean;
  ranges: [from: number, to: number][];
  rule: string;
  base: string;
}

interface Sheets {
  /** All rules but the typefaces. */
  css: string;
  faces: Face[];
}

let read: { key: string; sheets: Promise<Sheets> } | null = null;

/** Which sheets there are, how long, and how they end: enough to notice that an app has changed or exchanged its own. */
function keyOf(doc: Document): string {
  return Array.from(doc.styleSheets, ({ href, cssRules }) => {
    const last = href ? '' : (cssRules[cssRules.length - 1]?.cssText ?? '');
    return `${href ?? ''}:${cssRules.length}:${last}`;
  }).join('|');
}

/** The page's style sheets as text, read once for as long as they stay the same. */
function sheetsOf(doc: Document): Promise<Sheets> {
  const key = keyOf(doc);
  if (read?.key !== key) read = { key, sheets: readSheets(doc) };
  return read.sheets;
}

async function readSheets(doc: Document): Promise<Sheets> {
  const faces: Face[] = [];
  let css = '';
  for (const sheet of doc.styleSheets) {
    const base = sheet.href ?? doc.baseURI;
    for (const rule of sheet.cssRules) {
      if (rule instanceof CSSFontFaceRule) faces.push(faceOf(rule, base));
      else css += `${rule.cssText}\n`;
    }
  }
  return { css: await inlineUrls(css, doc.baseURI), faces };
}

function faceOf({ style, cssText }: CSSFontFaceRule, base: string): Face {
  const value = (name: string) => style.getPropertyValue(name);
  const weights = (value('font-weight') || '400')
    .replace('normal', '400')
    .replace('bold', '700')
    .split(' ')
    .map(Number);
  const ranges = value('unicode-range')
    .split(',')
    .flatMap((range): [number, number][] => {
      const [from, to] = range.trim().replace(/^U\+/i, '').split('-');
      if (!from) return [];
      const low = Number.parseInt(from.replaceAll('?', '0'), 16);
      return [[low, Number.parseInt(to ?? from.replaceAll('?', 'F'), 16)]];
    });
  return {
    family: value('font-family')
      .replace(/^["']|["']$/g, '')
      .toLowerCase(),
    weight: [weights[0] ?? 400, weights.at(-1) ?? 400],
    italic: value('font-style') === 'italic',
    ranges,
    rule: cssText,
    base,
  };
}

interface UsedFont {
  families: string;
  weight: number;
  italic: boolean;
}

/** The fonts that the page's texts ask for, and the characters of these texts. */
function usedBy(page: Element): { fonts: UsedFont[]; characters: Set<number> } {
  const fonts = new Map<string, UsedFont>();
  const characters = new Set<number>();
  const walker = page.ownerDocument.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  let last: Element | null = null;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    for (const character of node.nodeValue ?? '') characters.add(character.codePointAt(0) ?? 0);
    const element = node.parentElement;
    if (!element || element === last) continue;
    last = element;
    const { fontFamily, fontWeight, fontStyle } = getComputedStyle(element);
    const font = { families: fontFamily.toLowerCase(), weight: Number(fontWeight), italic: fontStyle !== 'normal' };
    fonts.set(`${fontFamily}|${fontWeight}|${fontStyle}`, font);
  }
  return { fonts: [...fonts.values()], characters };
}

/** Everything that gives the page its look, with only the typefaces that its texts need. */
export async function pageStyles(page: Element): Promise<string> {
  const { css, faces } = await sheetsOf(page.ownerDocument);
  const { fonts, characters } = usedBy(page);
  const points = [...characters];
  const needed = faces.filter(({ family, weight, italic, ranges }) => {
    const asked = fonts.filter((font) => font.families.includes(family));
    if (asked.length === 0) return false;
    // A family without the right cut shows in the nearest, so all its cuts go along when none fits.
    const siblings = faces.filter((face) => face.family === family);
    const fits = (face: Pick<Face, 'weight' | 'italic'>, font: UsedFont) =>
      face.italic === font.italic && font.weight >= face.weight[0] && font.weight <= face.weight[1];
    const serves = asked.some((font) => fits({ weight, italic }, font) || !siblings.some((face) => fits(face, font)));
    return (
      serves &&
      (ranges.length === 0 || points.some((point) => ranges.some(([from, to]) => point >= from && point <= to)))
    );
  });
  const rules = await Promise.all(needed.map(({ rule, base }) => inlineUrls(rule, base)));
  return rules.join('\n') + css;
}
