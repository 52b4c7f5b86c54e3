import { t } from '../page/i18n.ts';
import { EA_FONTS, EA_STACKS, FONT_SUBSTITUTES } from './font-tables.ts';
import { localFonts } from '../page/local-fonts.ts';
import { replaceable } from './replaceable.ts';

const DEFAULT_STACK = 'Arial,"Arimo",sans-serif';
const GENERIC = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy']);
const EA_TEXT = /[\u1100-\u11ff\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]/;

const eaFonts = new Map(EA_FONTS.map(([name, stack]) => [name.toLowerCase(), { name, stack: EA_STACKS[stack] }]));
const englishNames = new Map(
  EA_FONTS.flatMap(([name, , ...local]) => local.map((other) => [other.toLowerCase(), name.toLowerCase()] as const)),
);

const LIST_BY_LANGUAGE: Record<string, string> = {
  ja: '游明朝, 游ゴシック, ＭＳ 明朝, ＭＳ ゴシック, ＭＳ Ｐ明朝, ＭＳ Ｐゴシック, メイリオ',
  ko: '맑은 고딕, 바탕, 바탕체, 굴림, 굴림체, 돋움, 돋움체, 궁서',
  'zh-CN':
    '宋体, 新宋体, 黑体, 楷体, 仿宋, 等线, 微软雅黑, 文泉驿微米黑, 思源黑体, 思源宋体, ' +
    'Noto Sans CJK SC, Noto Sans SC, Noto Serif CJK SC, Noto Serif SC',
  'zh-Hant': '新細明體, 細明體, 標楷體, 微軟正黑體',
};
const EVERYWHERE =
  'Aptos, Aptos Display, Aptos Narrow, Arial, Arial Black, Calibri, Calibri Light, Cambria, Century Gothic, ' +
  'Comic Sans MS, Consolas, Courier New, Garamond, Georgia, Impact, Palatino Linotype, Segoe UI, Symbol, Tahoma, ' +
  'Times New Roman, Trebuchet MS, Verdana, Wingdings';

/** The fonts that every font menu offers. */
export const FONT_LIST: string[] = [EVERYWHERE, LIST_BY_LANGUAGE[globalThis.document?.documentElement.lang]]
  .filter((names) => names !== undefined)
  .flatMap((names) => names.split(', '));

/** Points. */
export const SIZE_LIST: number[] = [8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72];

/** One key for a font, whichever of its names a document uses. */
export function fontKey(name: string): string {
  const key = name.replaceAll('"', '').trim().toLowerCase();
  return englishNames.get(key) ?? key;
}

export function fontIsEA(name: string): boolean {
  return eaFonts.has(fontKey(name));
}

export function hasEAText(text: string): boolean {
  return EA_TEXT.test(text);
}

/** The CSS font list for a document's font: the font itself where it is installed, then what stands in for it. */
export const fontStack = replaceable((name?: string | null, eaName?: string | null): string => {
  if (!name) return eaName ? stackOf(eaName) : DEFAULT_STACK;
  const stack = stackOf(name);
  if (!eaName || !fontIsEA(eaName) || fontKey(eaName) === fontKey(name)) return stack;
  return `${stack.replace(/,(?:serif|sans-serif|monospace|cursive)$/, '')},${stackOf(eaName)}`;
});

function stackOf(name: string): string {
  const plain = name.replaceAll('"', '');
  const key = fontKey(plain);
  const ea = eaFonts.get(key);
  const leading = ea && ea.name !== plain ? [plain, ea.name] : [plain];
  const present = typeof document === 'undefined' ? leading : leading.filter(fontInstalled);
  const tail = FONT_SUBSTITUTES[key] ?? FONT_SUBSTITUTES[plain.toLowerCase()] ?? ea?.stack ?? DEFAULT_STACK;
  return [...present.map(quoted), tail].join(',');
}

/** A name comes from a document, and is not to end the string or the style element that it stands in. */
function quoted(name: string): string {
  return `"${escapedForCss(name)}"`;
}

function escapedForCss(text: string): string {
  return text.replace(/[\\'"<>\n\r\f]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `);
}

export function cssString(value: unknown): string {
  return `'${escapedForCss(String(value))}'`;
}

const installed = new Map<string, boolean>();
let probe: CanvasRenderingContext2D | null | undefined;

/** Whether the browser draws with this family, told by the width of a text. */
export function fontInstalled(family: string): boolean {
  let answer = installed.get(family);
  if (answer === undefined) {
    probe ??= document.createElement('canvas').getContext?.('2d') ?? null;
    answer = probe === null || changesWidths(family, probe);
    installed.set(family, answer);
  }
  return answer;
}

function changesWidths(family: string, context: CanvasRenderingContext2D): boolean {
  const width = (font: string) => {
    context.font = `72px ${font}`;
    return context.measureText('mmmmmmmmmmlli1WQ@ ').width;
  };
  return ['monospace', 'serif', 'sans-serif'].some(
    (generic) => width(`${quoted(family)},${generic}`) !== width(generic),
  );
}

/** The family that a page really draws a font with. */
export function fontUsed(name: string): string {
  const declared = new Set(Array.from(document.fonts ?? [], (face) => face.family.replace(/^["']|["']$/g, '')));
  const families = fontStack(name)
    .split(',')
    .map((family) => family.trim().replace(/^"|"$/g, ''));
  return (
    families.find((family) => GENERIC.has(family) || declared.has(family) || fontInstalled(family)) ?? 'sans-serif'
  );
}

/** The family drawn in a font's place, or nothing where the font itself is drawn. */
export function fontStandIn(name: string): string {
  if (localFonts.list().includes(name)) return '';
  const used = fontUsed(name);
  return used.toLowerCase() === name.toLowerCase() ? '' : used;
}

/** What a font menu says beside a font that is not installed. */
export function fontNote(name: string): { text: string; tip: string } | '' {
  const standIn = fontStandIn(name);
  if (!standIn) return '';
  if (GENERIC.has(standIn)) {
    return {
      text: t('Not installed'),
      tip: t(
        '{0} is not installed on this computer, so its text is shown in a default font. The document keeps the font name {0} and shows in that font on computers that have it.',
        name,
      ),
    };
  }
  return {
    text: t('Not installed; uses {0}', standIn),
    tip: t(
      '{0} is not installed on this computer, so its text is shown in {1}. The document keeps the font name {0} and shows in that font on computers that have it.',
      name,
      standIn,
    ),
  };
}
