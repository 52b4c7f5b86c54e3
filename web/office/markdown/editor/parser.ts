import { officeHost } from '../../config.ts';
import { hideCjkBold, hideCjkBoldInPage, showCjkBold } from '../cjk-bold.ts';
import { besideDocument, filesAddress, workspacePath } from '../images.ts';
import { markLeadingRule } from '../leading-rule.ts';
import { showLoneMarks } from '../lone-marks.ts';
import type { FrameWindow } from './frame.ts';
import { tidyPastedHtml } from './pasted-html.ts';

/** What turns Markdown or HTML into the editor's page. */
const WRITERS = ['Md2VditorDOM', 'SpinVditorDOM', 'HTML2VditorDOM', 'Md2VditorIRDOM', 'SpinVditorIRDOM'];

/** A letter that the library doesn't know, and nobody sees. */
const LETTER = '\uFDD2';

/** Those of the page without marks, with what prepares their text. */
const BOLD_READERS = [
  ['Md2VditorDOM', (markdown: string) => hideCjkBold(markLeadingRule(markdown))],
  ['SpinVditorDOM', (html: string) => keepFormatAtCaret(caretIntoItem(withPlainEnds(hideCjkBoldInPage(html))))],
] as const;

type Parser = Record<string, (text: string) => string>;

/** Adapts the library's parser, before the library makes its first one. */
export function adaptParser(win: FrameWindow, folder: () => string | undefined): void {
  const Lute = Reflect.get(win, 'Lute') as { New: () => Parser; Sanitize: (html: string) => string };
  const { New, Sanitize } = Lute;
  // What is pasted passes here, and so does Markdown that has been turned into the editor's own HTML.
  Lute.Sanitize = (html) => Sanitize(html.includes(' data-block="') ? html : tidyPastedHtml(html));
  Lute.New = () => {
    const parser = New();
    for (const [name, hide] of BOLD_READERS) {
      const write = parser[name]?.bind(parser);
      if (write)
        parser[name] = (text) =>
          caretBehindScript(showLoneMarks(showCjkBold(write(hide(text)).replaceAll(LETTER, ''))));
    }
    for (const name of WRITERS) {
      const write = parser[name]?.bind(parser);
      if (write) parser[name] = (text) => withAddresses(write(text), folder());
    }
    const read = parser.VditorDOM2Md?.bind(parser);
    if (read) parser.VditorDOM2Md = rememberLast((html) => read(withPlainEnds(html)));
    return parser;
  };
}

/**
 * A format that ends in a space or a punctuation mark is none in Markdown if a letter follows. While one writes there, the
 * library would put its asterisks into the text, and the next Ctrl+B could not end it.
 */
function keepFormatAtCaret(html: string): string {
  return html
    .replace(/(?<=[^>\u200b])<wbr>(?=<\/(?:strong|b|em|i|s|strike)>)/, `${LETTER}<wbr>`)
    .replace(/(?<=<(?:strong|b|em|i|s|strike)(?: [^<>]*)?>)<wbr>(?=[^<\u200b])/, `<wbr>${LETTER}`);
}

/** Browsers would go on writing in a subscript that one has closed. Behind highlights and code the library prevents that. */
function caretBehindScript(html: string): string {
  return html.replace(/(?<=<\/su[bp]>)(?=<wbr>|<\/)/g, '\u200b');
}

/** In a table, browsers write a protected space at the end of a format. The library puts only plain ones behind its marks. */
function withPlainEnds(html: string): string {
  return html.replace(/(?:&nbsp;|\u00a0)(?=<\/(?:strong|b|em|i|s|strike)>)/g, ' ');
}

/** Behind a pasted list the caret stands beside the last item, which would get a line break for it. */
function caretIntoItem(html: string): string {
  return html.replace(/((?:<\/p>)?(?:<\/li><\/[uo]l>)*<\/li>)<wbr>(?=<\/[uo]l>)/, '<wbr>$1');
}

/** The library reads the whole page after each rest, and so do we, a moment later. */
function rememberLast(read: (html: string) => string): (html: string) => string {
  let last = { html: '', markdown: read('') };
  return (html) => {
    if (html !== last.html) last = { html, markdown: read(html) };
    return last.markdown;
  };
}

/**
 * Shows the pictures of the workspace. Their address in the document carries no access token, as that is anew at each
 * start; the one with the token goes where the library doesn't save it. It has to be there from the beginning, for a
 * picture is fetched as soon as it is on the page.
 */
function withAddresses(html: string, folder?: string): string {
  if (!html.includes(folder === undefined ? '/api/files?' : '<img')) return html;
  return html.replace(/<img\b[^>]*>/g, (tag) => {
    const template = document.createElement('template');
    template.innerHTML = tag;
    const picture = template.content.querySelector('img');
    const src = picture?.getAttribute('src') ?? '';
    const path = URL.parse(src, location.href)?.origin === location.origin ? workspacePath(src) : '';
    const near = folder === undefined || path ? '' : besideDocument(folder, src);
    const address = (path || near) && officeHost().fileUrl?.(path || near);
    if (!picture || !address) return tag;
    if (path) picture.setAttribute('src', filesAddress(path));
    picture.srcset = address;
    return template.innerHTML;
  });
}
