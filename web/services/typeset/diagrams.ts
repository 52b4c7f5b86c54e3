import type { MermaidConfig } from 'mermaid';
import { store } from '../../core/store.ts';
import { appShadowRoots } from '../styles/lib-sheets.ts';
import { drawDiagram } from './diagram-frame.ts';
import { diagramContent } from './diagram-markup.ts';

export const DIAGRAM_BLOCKS = 'pre code.lang-mermaid';

/** "elk" is the layered layout engine, which routes edges itself; the others are shapes of curve. */
export const MERMAID_CURVES = ['elk', 'stepAfter', 'stepBefore', 'step', 'linear', 'basis'] as const;

let mermaidSeq = 0;

export async function typesetDiagramsIn(root: Element): Promise<void> {
  for (const code of root.querySelectorAll(DIAGRAM_BLOCKS)) {
    const block = code.closest('pre');
    const box = Object.assign(document.createElement('div'), { className: 'diagram-box' });
    if (await renderDiagramBox(box, code.textContent)) block?.replaceWith(box);
    else block?.classList.add('diagram-error');
  }
}

/** To be called after every change of the appearance: a diagram has its theme and its edges drawn into it. */
export async function refreshDiagramTheme(): Promise<void> {
  const look = mermaidConfigKey();
  const boxes = [document, ...appShadowRoots].flatMap((root) => [
    ...root.querySelectorAll<HTMLElement>('.diagram-box[data-src]'),
  ]);
  const outdated = boxes.filter((box) => box.dataset.look !== look);
  await Promise.all(outdated.map((box) => renderDiagramBox(box, box.dataset.src ?? '')));
}

/** Tells whether the source could be drawn. If not, the box keeps what it held. */
async function renderDiagramBox(box: HTMLElement, source: string): Promise<boolean> {
  const look = mermaidConfigKey();
  try {
    box.replaceChildren(await diagramPicture(source));
    Object.assign(box.dataset, { src: source, look });
    return true;
  } catch {
    // A model's diagram is often wrong, and the caller shows the source instead.
    return false;
  }
}

/** The diagram, fit for the page; rejects when it can't be drawn. */
export async function diagramPicture(source: string, dark = isDark()): Promise<DocumentFragment> {
  const svg = await drawDiagram({ id: `ostrel-diagram-${++mermaidSeq}`, source, config: diagramConfig(dark) });
  return diagramContent(svg);
}

function diagramConfig(dark: boolean): MermaidConfig {
  const curve = diagramCurve();
  return {
    startOnLoad: false,
    securityLevel: 'strict',
    theme: dark ? 'dark' : 'neutral',
    // Always named, or the engine of an earlier set-up would stay in force.
    layout: curve === 'elk' ? 'elk' : 'dagre',
    ...(curve === 'elk' && { elk: { mergeEdges: false } }),
    htmlLabels: false,
    // Steps need wider gaps than the defaults, and the padding keeps arrow heads from being cut off.
    flowchart: {
      htmlLabels: false,
      curve: curve === 'elk' ? 'stepAfter' : curve,
      nodeSpacing: 50,
      rankSpacing: 60,
      padding: 16,
    },
  };
}

function diagramCurve() {
  return MERMAID_CURVES.find((name) => name === store.appearance.mermaidCurve) ?? 'elk';
}

function isDark(): boolean {
  return (document.documentElement.dataset.theme ?? 'dark') === 'dark';
}

function mermaidConfigKey(): string {
  return `${isDark() ? 'dark' : 'light'}|${diagramCurve()}`;
}
