import type { Libraries } from '../libs/library-types.ts';

type Katex = Libraries['katex'];

/** The Markdown renderer's placeholders. Only they can stand for a formula between single dollar signs. */
const MATH_SPAN_SEL = 'span.math[data-tex]:not(.math-done)';

const CLOSERS = new Map([
  ['$$', '$$'],
  ['\\[', '\\]'],
  ['\\(', '\\)'],
]);

interface BareFormula {
  start: number;
  end: number;
  tex: string;
  display: boolean;
}

/** The formulas written out in a text. An opener without a closer is looked for only once, so this is linear. */
function* bareFormulas(text: string): Generator<BareFormula, void> {
  const openers = /\$\$|\\[[(]/g;
  const closers = new Map(CLOSERS);
  for (let match; (match = openers.exec(text));) {
    const [opener] = match;
    const closer = closers.get(opener);
    const close = closer ? text.indexOf(closer, openers.lastIndex + 1) : -1;
    if (close < 0) {
      closers.delete(opener);
      continue;
    }
    const tex = text.slice(openers.lastIndex, close);
    openers.lastIndex = close + opener.length;
    yield { start: match.index, end: openers.lastIndex, tex, display: opener !== '\\(' };
  }
}

export function holdsMath(root: Element): boolean {
  return root.querySelector(MATH_SPAN_SEL) !== null || textsWithFormulas(root).length > 0;
}

export function typesetMathIn(root: Element, katex: Katex): void {
  for (const placeholder of root.querySelectorAll<HTMLElement>(MATH_SPAN_SEL)) {
    const { tex = '', display } = placeholder.dataset;
    render(katex, placeholder, tex, display === '1');
    placeholder.classList.add('math-done');
  }
  for (const node of textsWithFormulas(root)) node.replaceWith(...typesetText(node.data, katex));
}

function textsWithFormulas(root: Element): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let node; (node = walker.nextNode());) {
    if (!(node instanceof Text) || bareFormulas(node.data).next().done) continue;
    if (!node.parentElement?.closest('pre, code, .katex, .katex-error, .math')) texts.push(node);
  }
  return texts;
}

function typesetText(text: string, katex: Katex): (string | Node)[] {
  const pieces: (string | Node)[] = [];
  let done = 0;
  for (const { start, end, tex, display } of bareFormulas(text)) {
    const span = document.createElement('span');
    if (!render(katex, span, tex, display)) continue;
    pieces.push(text.slice(done, start), span);
    done = end;
  }
  return [...pieces, text.slice(done)];
}

/** A browser needs about a second to lay out so many characters, which are more than any page has in one formula. */
const MAX_FORMULA = 5000;
const DEFINITION = /\\(?:[gex]?def|(?:re)?newcommand|providecommand)(?![a-z])/i;

/** A formula with errors is drawn as such; false is for one that could not be drawn at all. */
function render(katex: Katex, target: HTMLElement, tex: string, displayMode: boolean): boolean {
  if (tex.length > MAX_FORMULA) return false;
  // A formula that brings its own commands could use each a thousand times.
  const maxExpand = DEFINITION.test(tex) ? Math.ceil((4 * MAX_FORMULA) / tex.length) : 1000;
  try {
    target.innerHTML = katex.renderToString(tex, { displayMode, throwOnError: false, strict: 'ignore', maxExpand });
    return true;
  } catch {
    // The source stays readable in its place.
    return false;
  }
}
