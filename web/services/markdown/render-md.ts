import { Marked, type TokenizerExtension } from 'marked';
import { escapeHtml, unescapeHtml } from '../../../src/common/escape-html.ts';
import { cjkBold } from '../../widgets/markdown/cjk-bold.ts';
import { externalLinkHtml } from '../../widgets/markdown/linkify.ts';
import { codeBlockHtml, renderMarkdown } from '../../widgets/markdown/render-markdown.ts';
import { safeHref, safeImgSrc } from '../../widgets/markdown/safe-urls.ts';
import { fileUrl } from '../files/file-urls.ts';
import { type MathSegment, protectMath, restoreMath } from './math-segments.ts';
import { pictureHtml } from './outside-pictures.ts';

/** Web addresses pass, scripts and inline data are refused, and anything else is a workspace path. */
function resolveImgSrc(url: string): string {
  return safeImgSrc(url, (address) => (/^data:/i.test(address) ? '' : fileUrl(filePath(address))));
}

/** The document editor refers to a workspace picture by its address on the server. */
function filePath(address: string): string {
  const [, query] = /^\/api\/files\?(.+)/.exec(address) ?? [];
  return new URLSearchParams(query).get('path') ?? address;
}

/** For each star or underscore the parser reads on to the end of the paragraph. What is beyond this stays as written. */
const MAX_READ_FOR_EMPHASIS = 5_000_000;
let readForEmphasis = 0;

/** The stars in "138****5678" stand for what was masked. As emphasis they would be gone, and more text with them. */
const maskedValue: TokenizerExtension = {
  name: 'maskedValue',
  level: 'inline',
  tokenizer(source, tokens) {
    const [raw] = /^\*{3,}(?=\d)/.exec(source) ?? [];
    return raw && /\d$/.test(tokens.at(-1)?.raw ?? '') ? { type: 'text', raw, text: raw } : undefined;
  },
};

/**
 * In "3~5" a tilde stands for a range, in "~50" for "about", and in "~/a" for a folder. A single one strikes out only whole
 * words.
 */
const STRUCK_OUT = /~~|(?<![\p{L}\p{N}%])~(?!\/[^~]*~\/)[^~]+~(?![\p{L}\p{N}])/uy;

const parser = new Marked({
  gfm: true,
  breaks: true,
  extensions: [maskedValue],
  tokenizer: {
    emStrong(source, masked) {
      readForEmphasis += source.length;
      return readForEmphasis > MAX_READ_FOR_EMPHASIS ? undefined : cjkBold.call(this, source, masked);
    },
    // False leaves the text to the usual rules.
    del(source, masked) {
      STRUCK_OUT.lastIndex = masked.length - source.length;
      return STRUCK_OUT.test(masked) ? false : undefined;
    },
  },
  renderer: {
    html: ({ text, raw }) => escapeHtml(text || raw),
    // After an inline <code> or <script> the parser takes text for markup that is escaped already.
    text: (token) => ('escaped' in token && token.escaped ? escapeHtml(token.text) : false),
    code({ text, lang = '' }) {
      const [language = ''] = lang.trim().split(/\s/);
      return codeBlockHtml(`${text.replace(/\n$/, '')}\n`, language);
    },
    // A box that cannot be operated and has no label is named by its own look.
    checkbox: ({ checked }) =>
      `<input type="checkbox" disabled${checked ? ' checked' : ''} aria-label="${checked ? '☑' : '☐'}"> `,
    link({ href, title, tokens }) {
      const label = this.parser.parseInline(tokens);
      const address = safeHref(href);
      return address ? externalLinkHtml(address, label, title) : label;
    },
    image({ href, text }) {
      const src = resolveImgSrc(href);
      return src ? pictureHtml(src, text) : escapeHtml(text);
    },
  },
});

/** Markdown from anywhere as HTML that is safe to put into the page; formulas wait for the typesetter. */
export function renderMd(src?: string | null): string {
  const formulas: MathSegment[] = [];
  const text = protectMath(src ?? '', formulas);
  return restoreMath(parse(text), formulas);
}

function parse(text: string): string {
  readForEmphasis = 0;
  try {
    return parser.parse(text, { async: false });
  } catch {
    // Thousands of nested quotes overflow the parser's stack; the text is still worth showing.
    const html = renderMarkdown(text, { resolveImageUrl: resolveImgSrc });
    return html.replace(/<img alt="([^"]*)" src="([^"]*)"[^>]*>/g, (_, alt: string, src: string) =>
      pictureHtml(unescapeHtml(src), unescapeHtml(alt)),
    );
  }
}
