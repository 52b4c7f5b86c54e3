import type { HLJSApi } from 'highlight.js';
import type Katex from 'katex';
import { copyText } from '../../widgets/clipboard.ts';
import { icon } from '../config.ts';
import { officeLib } from '../libraries.ts';
import { DIAGRAM_LANGUAGES, drawDiagram } from './diagrams.ts';
import { loadScript } from './library-script.ts';
import { inLanguage } from './texts.ts';

const LANGUAGE = /^language-(\S+)$/;

export function languageOf(element: Element): string {
  const name = [...element.classList].find((className) => LANGUAGE.test(className));
  return LANGUAGE.exec(name ?? '')?.[1] ?? '';
}

/** Gives each diagram a box of its own, which shows the source as code until it is drawn. */
export function prepareDiagrams(root: ParentNode): void {
  for (const element of root.querySelectorAll<HTMLElement>('div[class^="language-"], pre > code[class*="language-"]')) {
    const language = languageOf(element);
    if (!DIAGRAM_LANGUAGES.includes(language)) continue;
    const box = Object.assign(document.createElement('div'), { className: `language-${language}` });
    const code = Object.assign(document.createElement('code'), { textContent: element.textContent });
    const block = document.createElement('pre');
    block.append(code);
    box.append(block);
    // Beside a mind map's text the library has put its tree.
    if (element.dataset.code) box.dataset.code = element.dataset.code;
    // Exports need it where a drawing can't be had.
    box.dataset.source = element.textContent;
    (element.localName === 'code' ? element.parentElement : element)?.replaceWith(box);
  }
}

/** Draws all diagrams below `root`, which must be on the page. */
export async function drawDiagrams(root: ParentNode, dark: boolean): Promise<void> {
  const boxes = root.querySelectorAll<HTMLElement>('div[class^="language-"]:not([data-processed], .language-math)');
  await Promise.all([...boxes].map((box) => drawDiagram(box, languageOf(box), diagramSource(box), dark)));
}

export function diagramSource({ dataset, textContent }: HTMLElement): string {
  return dataset.code ? decodeURIComponent(dataset.code) : textContent;
}

export async function typesetFormulas(root: ParentNode): Promise<void> {
  const formulas = [...root.querySelectorAll<HTMLElement>('.language-math:not([data-math])')];
  if (formulas.length === 0) return;
  const katex = (await officeLib('katex')) as typeof Katex;
  if (formulas.some(({ textContent }) => /\\(?:ce|pu)\b/.test(textContent))) {
    await loadScript('katex/mhchem.min.js', 'katex');
  }
  const typeset = (formula: HTMLElement) => {
    // Another call may have found it too.
    if (formula.dataset.math !== undefined) return;
    const source = formula.textContent.replaceAll('\u00a0', ' ');
    const displayMode = formula.localName === 'div' || formula.closest('[data-marker="$$"]') !== null;
    formula.dataset.math = source;
    formula.innerHTML = katex.renderToString(source, { displayMode, throwOnError: false, strict: 'ignore' });
  };
  await Promise.all(formulas.map((formula) => inTurn(() => typeset(formula))));
}

/** So long may formulas keep the page from answering. After each pause, the page is laid out anew. */
const SLICE_MS = 100;
const waiting: (() => void)[] = [];

function inTurn(work: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    waiting.push(() => {
      try {
        resolve(work());
      } catch (error) {
        reject(error as Error);
      }
    });
    if (waiting.length === 1) void workOff();
  });
}

async function workOff(): Promise<void> {
  // Each formula of the editor comes by itself, all in the same moment.
  await Promise.resolve();
  let start = performance.now();
  while (waiting.length > 0) {
    waiting[0]?.();
    waiting.shift();
    // Nobody waits for a page in the background, whose timers are slow.
    if (document.hidden || performance.now() - start < SLICE_MS) continue;
    await new Promise((resolve) => setTimeout(resolve));
    start = performance.now();
  }
}

export async function highlightCode(root: ParentNode): Promise<void> {
  const blocks = root.querySelectorAll('pre > code');
  if (blocks.length === 0) return;
  const hljs = (await officeLib('hljs')) as HLJSApi;
  for (const code of blocks) highlightBlock(code, hljs);
}

export function highlightBlock(code: Element, hljs: HLJSApi): void {
  const language = languageOf(code);
  if (hljs.getLanguage(language)) {
    code.innerHTML = hljs.highlight(code.textContent, { language, ignoreIllegals: true }).value;
  }
  code.classList.add('hljs');
}

/** Exports leave out what has the class of the library's own copy button. */
export function addCopyButtons(root: ParentNode): void {
  for (const code of root.querySelectorAll('pre > code')) {
    const label = inLanguage('复制', 'Copy');
    const button = Object.assign(document.createElement('button'), { type: 'button', title: label });
    button.className = 'omd-copy';
    button.setAttribute('aria-label', label);
    button.innerHTML = icon('copy');
    button.addEventListener('click', () => void copy(button, code.textContent));
    const holder = Object.assign(document.createElement('div'), { className: 'vditor-copy' });
    holder.append(button);
    code.before(holder);
  }
}

async function copy(button: HTMLButtonElement, text: string): Promise<void> {
  await copyText(text);
  button.innerHTML = icon('check');
  setTimeout(() => (button.innerHTML = icon('copy')), 1500);
}
