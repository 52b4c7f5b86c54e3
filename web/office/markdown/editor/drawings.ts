import type { HLJSApi } from 'highlight.js';
import { DIAGRAM_LANGUAGES, drawDiagram } from '../diagrams.ts';
import { markImageParagraphs } from '../images.ts';
import { isOnDark } from '../look.ts';
import { renderMarkdown, type RenderOptions } from '../render.ts';
import { diagramSource, drawDiagrams, highlightBlock, languageOf, typesetFormulas } from '../typeset.ts';
import type { EditorInstance, EditorLibrary } from './library.ts';

const SOURCE = '.vditor-wysiwyg__pre, .vditor-ir__marker--pre';

/** Draws the formulas and diagrams of the text being edited as the preview does, in place of the library. */
export function takeOverDrawings(library: EditorLibrary, isDark: () => boolean): void {
  for (const [name, adapter] of Object.entries(library.adapterRender)) {
    const { getElements } = adapter;
    adapter.getElements = (root) => {
      if (name === 'mathRenderAdapter') {
        void typesetFormulas(root);
      } else {
        for (const element of Array.from(getElements(root)) as HTMLElement[]) drawElement(element, isDark());
      }
      return [];
    };
  }
}

function drawElement(element: HTMLElement, dark: boolean): void {
  if (element.dataset.processed || element.closest(SOURCE)) return;
  const language = languageOf(element);
  const source = diagramSource(element);
  let box = element;
  if (element.localName === 'code') {
    // A line of code is no place for a drawing. The library goes by the class.
    box = element.ownerDocument.createElement('div');
    box.className = element.className;
    box.append(...element.childNodes);
    element.replaceWith(box);
  }
  void drawDiagram(box, language, source, dark);
}

/** Draws all diagrams anew, as on another ground they need other colours. */
export function redrawDiagrams(content: Element, dark: boolean): void {
  for (const box of content.querySelectorAll<HTMLElement>('[data-processed]')) {
    const source = box.closest('[data-type="code-block"]')?.querySelector(SOURCE)?.textContent;
    if (source) void drawDiagram(box, languageOf(box), source, dark);
  }
}

/** Colours blocks of code with the page's own highlighter, language by language. */
export function codeRenders(hljs: HLJSApi) {
  const names = hljs.listLanguages().flatMap((name) => [name, ...(hljs.getLanguage(name)?.aliases ?? [])]);
  return ['', 'text', ...names]
    .filter((language) => !DIAGRAM_LANGUAGES.includes(language))
    .map((language) => ({
      language,
      render(panel: HTMLElement) {
        const code = panel.querySelector('code');
        if (code) highlightBlock(code, hljs);
      },
    }));
}

/** Has the library's preview pane show what the preview component shows. */
export function takeOverPreview(
  { vditor }: EditorInstance,
  options: () => RenderOptions,
  delayMs: number,
  onRendered: (pane: HTMLElement) => void,
): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let newest = 0;
  vditor.preview.render = (inner, value) => {
    const pane = inner.preview.previewElement;
    if (inner.preview.element.style.display === 'none') return;
    clearTimeout(timer);
    timer = setTimeout(async () => {
      const own = ++newest;
      const { value: source } = inner.sv.element;
      const markdown =
        value ?? (inner.currentMode === 'sv' ? source : inner.lute.VditorDOM2Md(inner.wysiwyg.element.innerHTML));
      const content = await renderMarkdown(markdown, options());
      if (own !== newest || !pane.isConnected) return;
      markImageParagraphs(content);
      pane.replaceChildren(content);
      onRendered(pane);
      await drawDiagrams(pane, isOnDark(options().view));
    }, delayMs);
  };
}
