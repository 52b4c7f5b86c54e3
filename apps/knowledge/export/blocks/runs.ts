import type { ExportRun, TextRun, TextStyle } from './blocks.ts';
import { isCitation, isFormula, isSkipped } from './markup.ts';

const STYLES: Readonly<Record<string, TextStyle>> = {
  strong: { bold: true },
  b: { bold: true },
  em: { italic: true },
  i: { italic: true },
  u: { underline: true },
  ins: { underline: true },
  del: { strike: true },
  s: { strike: true },
  strike: { strike: true },
  sup: { sup: true },
  sub: { sub: true },
  mark: { mark: true },
  code: { code: true },
  kbd: { code: true },
};

const STYLE_KEYS = ['bold', 'italic', 'underline', 'strike', 'sup', 'sub', 'mark', 'code', 'href'] as const;

/** Adds a picture or a formula to the media, and gives its id. */
export type AddInline = (element: HTMLElement, kind: 'image' | 'math') => string;

/** The text of a paragraph, with its formats. */
export function inlineRuns(nodes: Iterable<Node>, addMedia: AddInline): ExportRun[] {
  return tidyRuns([...runsOf(nodes, {}, addMedia)]);
}

function* runsOf(nodes: Iterable<Node>, style: TextStyle, addMedia: AddInline): Generator<ExportRun> {
  for (const node of nodes) {
    if (node instanceof Text) {
      if (node.data) yield { ...style, text: node.data };
    } else if (!(node instanceof HTMLElement) || isSkipped(node)) {
      continue;
    } else if (node.localName === 'br') {
      yield { br: true };
    } else if (node.localName === 'img') {
      yield { media: addMedia(node, 'image') };
    } else if (isFormula(node)) {
      yield { media: addMedia(node, 'math') };
    } else {
      yield* runsOf(node.childNodes, { ...style, ...STYLES[node.localName], ...linkStyle(node) }, addMedia);
    }
  }
}

/** Only what leads out of the document is a link in the exported file. */
function linkStyle(element: Element): TextStyle {
  const href = element.localName === 'a' && !isCitation(element) && element.getAttribute('href');
  return href && /^(?:https?|mailto):/i.test(href) ? { href } : {};
}

const CJK = '[\\u2E80-\\u9FFF\\uF900-\\uFAFF\\uFF00-\\uFFEF\\u3000-\\u303F]';
const CJK_BREAK = new RegExp(`(?<=${CJK})[^\\S\\n\\u3000]*\\n\\s*(?=${CJK})`, 'g');

/** Blanks as a browser shows them. Between Chinese characters, the end of a line in the source is none. */
function normalised({ text, code }: TextRun): string {
  return (code ? text : text.replaceAll(CJK_BREAK, '')).replaceAll(/[^\S\u3000\u00a0]+/g, ' ');
}

const sameStyle = (a: TextRun, b: TextRun) => STYLE_KEYS.every((key) => (a[key] ?? false) === (b[key] ?? false));
const isBreak = (run?: ExportRun) => run === undefined || 'br' in run;

/** Joins texts of one style, and takes the blanks away that a browser doesn't show at the ends of lines. */
export function tidyRuns(runs: readonly ExportRun[]): ExportRun[] {
  const joined: ExportRun[] = [];
  for (const run of runs) {
    const last = joined.at(-1);
    if (!('text' in run)) joined.push(run);
    else if (last && 'text' in last && sameStyle(last, run)) last.text += normalised(run);
    else joined.push({ ...run, text: normalised(run) });
  }
  return joined.flatMap((run, at): ExportRun[] => {
    if (!('text' in run)) return [run];
    let { text } = run;
    if (isBreak(joined[at - 1])) text = text.replace(/^ +/, '');
    if (isBreak(joined[at + 1])) text = text.trimEnd();
    return text ? [{ ...run, text }] : [];
  });
}
