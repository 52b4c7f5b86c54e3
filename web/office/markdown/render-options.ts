import { isPaper, type MarkdownView } from './look.ts';

const MARKDOWN_RENDER = {
  autoSpace: true,
  callout: true,
  gfmAutoLink: true,
  codeBlockPreview: true,
  fixTermTypo: true,
  footnotes: true,
  imageCaption: true,
  linkBase: '',
  linkPrefix: '',
  listStyle: true,
  mark: true,
  mathBlockPreview: true,
  paragraphBeginningSpace: false,
  sanitize: true,
  sub: true,
  sup: true,
  toc: true,
};

export interface RenderRequest {
  view: Pick<MarkdownView, 'contentTheme'>;
  /** The host's own options. */
  markdown?: Record<string, unknown> | null;
  math?: boolean;
  toc?: boolean;
  /** Where the document's file lies, for its pictures. */
  folder?: string;
}

/** How the library reads Markdown. A host can change all of it but the removal of scripts. */
export function markdownRenderOptions({ view, markdown, math, toc }: RenderRequest): Record<string, unknown> {
  return {
    ...MARKDOWN_RENDER,
    ...markdown,
    sanitize: true,
    ...(isPaper(view.contentTheme) && { autoSpace: false }),
    ...(typeof math === 'boolean' && { mathBlockPreview: math }),
    ...(typeof toc === 'boolean' && { toc }),
  };
}

export const MATH_OPTIONS = { engine: 'KaTeX', inlineDigit: false, macros: {} };

/** The library's name for a language of the interface. */
export function libraryLang(lang = ''): 'zh_CN' | 'en_US' {
  return !lang || /^zh/i.test(lang) ? 'zh_CN' : 'en_US';
}
