// How the preview marks what plain HTML has no elements for.

const DIAGRAM = [
  'mermaid',
  'flowchart',
  'graphviz',
  'markmap',
  'abc',
  'plantuml',
  'smiles',
  'wavedrom',
  'echarts',
  'mindmap',
]
  .map((language) => `div.language-${language}`)
  .join();
const DRAWING = 'svg:not(button svg), canvas, img';
const FORMULA = '.language-math';
/** Buttons, and what stands in the text for screen readers or as a way back. */
const SKIPPED =
  'script, style, template, input, button, svg, [hidden], .vditor-copy, .kb-cite-ico, .vditor-footnotes__goto-ref, .katex-mathml';

export const isSkipped = (element: Element) => element.matches(SKIPPED);

export const isDiagram = (element: Element) => element.matches(DIAGRAM);
/** The picture of a diagram; null for one that could not be drawn. */
export const drawingIn = (diagram: HTMLElement) =>
  diagram.dataset.processed === undefined ? null : diagram.querySelector(DRAWING);

export const isFormula = (element: Element) => element.matches(FORMULA);
export const isChapter = ({ classList }: Element) => classList.contains('odoc-chapter');
export const isCitation = ({ classList }: Element) => classList.contains('kb-cite');

export const isTask = ({ classList }: Element) => classList.contains('vditor-task');
export const isTaskDone = ({ classList }: Element) => classList.contains('vditor-task--done');

export const isCallout = ({ classList }: Element) => classList.contains('callout');
export const isCalloutTitle = ({ classList }: Element) => classList.contains('callout-info');
