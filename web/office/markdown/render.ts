import { officeHost } from '../config.ts';
import { officeLib } from '../libraries.ts';
import { editorAssetUrls } from './assets.ts';
import { hideCjkBold, showCjkBold } from './cjk-bold.ts';
import { captionImages } from './images.ts';
import { markLeadingRule } from './leading-rule.ts';
import { showLoneMarks } from './lone-marks.ts';
import type { MarkdownView } from './look.ts';
import { libraryLang, markdownRenderOptions, MATH_OPTIONS, type RenderRequest } from './render-options.ts';
import { safeContent } from './safe-markup.ts';
import { addCopyButtons, highlightCode, prepareDiagrams, typesetFormulas } from './typeset.ts';

interface MarkdownLibrary {
  md2html(markdown: string, options: Record<string, unknown>): Promise<string>;
}

/** The library's constructor, which carries its renderers. */
export function libraryCtor<Library extends MarkdownLibrary>(library: unknown): Library {
  const { default: inner, Vditor: named } = Object(library) as { default?: unknown; Vditor?: unknown };
  const found = named ?? inner ?? library;
  if (typeof found !== 'function' || !('preview' in found)) throw new Error('The Markdown editor runtime is missing');
  return found as unknown as Library;
}

export interface RenderOptions extends RenderRequest {
  view: MarkdownView;
  hljs?: boolean;
}

/**
 * Markdown as elements that are fit for the page, with formulas and code in place. Diagrams need to be on the page to be
 * drawn, and stand there as code until then.
 */
export async function renderMarkdown(markdown: string, options: RenderOptions): Promise<DocumentFragment> {
  const library = libraryCtor(await officeLib('vditor'));
  const { cdn } = editorAssetUrls(document.baseURI);
  const reading = markdownRenderOptions(options);
  const html = await library.md2html(hideCjkBold(markLeadingRule(markdown)), {
    cdn,
    emojiPath: `${cdn}/dist/images/emoji`,
    lang: libraryLang(officeHost().lang?.()),
    anchor: 0,
    // For captions the library puts the pictures into the page, which would fetch them from where they aren't.
    markdown: { ...reading, imageCaption: false },
    math: MATH_OPTIONS,
  });
  const content = safeContent(showLoneMarks(showCjkBold(html)), options.folder);
  if (reading.imageCaption !== false) captionImages(content);
  prepareDiagrams(content);
  await Promise.all([typesetFormulas(content), options.hljs !== false && highlightCode(content)]);
  addCopyButtons(content);
  return content;
}
