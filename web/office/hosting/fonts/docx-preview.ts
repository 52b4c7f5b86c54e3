import {
  expandDocxFontFamily,
  MAJOR_EAST_ASIAN,
  MINOR_EAST_ASIAN,
  preferFangsongOverDocDefaults,
  quoteFont,
} from './font-families.ts';

/** The East Asian fonts of a document's theme, and the font of its plain paragraphs. */
export interface ThemeFonts {
  major?: string;
  minor?: string;
  defaultParagraph?: string;
}

const THEME_MARK = 'data-ostrel-docx-theme';
const DEFAULT_MARK = 'data-ostrel-docx-default';

function betterFonts(list: string, defaultParagraph: string): string {
  return expandDocxFontFamily(preferFangsongOverDocDefaults(list, defaultParagraph));
}

/** "At least 20 points" comes out of the previewer as the font's own height and 20 points more. */
function normalLineHeight(value: string): string {
  const least = /^calc\((?:100% \+ ([\d.]+)pt|([\d.]+)pt \+ 100%)\)$/.exec(value.trim());
  return least ? `max(${least[1] ?? least[2]}pt, 1.2em)` : value;
}

/** The style sheet with stand-ins in every font list. */
export function rewriteDocxFontCss(css: string, defaultParagraph = ''): string {
  return css.replace(/font-family\s*:([^;{}]*)/gi, (_, value: string) => {
    const list = value.replace(/!\s*important\s*$/i, '').trim();
    const importance = /!\s*important\s*$/i.test(value) ? ' !important' : '';
    return `font-family: ${betterFonts(list, defaultParagraph)}${importance}`;
  });
}

export function themeEastAsiaFonts(theme: string): { major: string; minor: string } {
  const fontOf = (kind: string) => {
    const fonts =
      new RegExp(`<(?:[\\w-]+:)?${kind}\\b[^>]*>([^]*?)</(?:[\\w-]+:)?${kind}>`, 'i').exec(theme)?.[1] ?? '';
    const eastAsian = /<(?:[\w-]+:)?ea\b[^>]*?\stypeface\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(fonts);
    return (eastAsian?.[1] ?? eastAsian?.[2] ?? '').trim();
  };
  return { major: fontOf('majorFont'), minor: fontOf('minorFont') };
}

/** Gives a DOCX that was rendered as HTML the fonts of its own families, and its lines their height. */
export function patchDocxPreview(root: ParentNode | null | undefined, theme?: string | ThemeFonts | null): void {
  if (!root) return;
  const fonts: ThemeFonts = typeof theme === 'string' ? themeEastAsiaFonts(theme) : (theme ?? {});
  const defaultParagraph = fonts.defaultParagraph ?? '';

  for (const style of root.querySelectorAll(`style:not([${THEME_MARK}], [${DEFAULT_MARK}])`)) {
    const css = style.textContent ?? '';
    const better = rewriteDocxFontCss(css, defaultParagraph).replace(
      /(line-height\s*:)([^;{}]*)/gi,
      (_, name: string, value: string) => name + normalLineHeight(value),
    );
    if (better !== css) style.textContent = better;
  }
  for (const { style } of root.querySelectorAll<HTMLElement>('[style]')) {
    if (style.fontFamily) style.fontFamily = betterFonts(style.fontFamily, defaultParagraph);
    if (style.lineHeight) style.lineHeight = normalLineHeight(style.lineHeight);
    if (style.textAlign.toLowerCase() === 'justify' && !style.getPropertyValue('text-justify')) {
      style.setProperty('text-justify', 'inter-ideograph');
    }
  }

  if (!root.querySelector(`[${THEME_MARK}]`)) {
    root.prepend(styleElement(THEME_MARK, themeCss(fonts)));
  }
  if (defaultParagraph && !root.querySelector(`[${DEFAULT_MARK}]`)) {
    const list = expandDocxFontFamily(quoteFont(defaultParagraph));
    root.append(styleElement(DEFAULT_MARK, `:where(.docx) :where(p) { font-family: ${list} }`));
  }
}

/** Without a font in the theme, a reference to it falls through to the names behind it. */
function themeCss({ major, minor }: ThemeFonts): string {
  const value = (font: string | undefined, family: string) => quoteFont(font || family);
  return `.docx, .docx-wrapper { ${MAJOR_EAST_ASIAN}: ${value(major, '方正小标宋简体')}; ${MINOR_EAST_ASIAN}: ${value(minor, '仿宋')} }`;
}

function styleElement(mark: string, css: string): HTMLStyleElement {
  const style = document.createElement('style');
  style.setAttribute(mark, '');
  style.textContent = css;
  return style;
}
