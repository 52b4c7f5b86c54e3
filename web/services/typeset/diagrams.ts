import type { Mermaid } from 'mermaid';
import { store } from '../../core/store.ts';
import { loadLib } from '../libs/load-lib.ts';
import { appShadowRoots } from '../styles/lib-sheets.ts';

export const DIAGRAM_BLOCKS = 'pre code.lang-mermaid';

/** "elk" is the layered layout engine, which routes edges itself; the others are shapes of curve. */
export const MERMAID_CURVES = ['elk', 'stepAfter', 'stepBefore', 'step', 'linear', 'basis'] as const;

type Curve = (typeof MERMAID_CURVES)[number];

let initialised: { mermaid: Mermaid; mermaidThemeKey: string } | undefined;
let mermaidElkRegistered = false;
let mermaidSeq = 0;

export async function typesetDiagramsIn(root: Element, mermaid: Mermaid): Promise<void> {
  await ensureDiagramInit(mermaid);
  for (const code of root.querySelectorAll(DIAGRAM_BLOCKS)) {
    const source = code.textContent;
    const block = code.closest('pre');
    if (asksForElk(source)) await ensureMermaidElk(mermaid);
    const box = Object.assign(document.createElement('div'), { className: 'diagram-box' });
    if (await renderDiagramBox(mermaid, box, source)) block?.replaceWith(box);
    else block?.classList.add('diagram-error');
  }
}

/** To be called after every change of the appearance: a diagram has its theme and its edges drawn into it. */
export async function refreshDiagramTheme(): Promise<void> {
  const mermaid = initialised?.mermaid;
  if (!mermaid || !(await ensureDiagramInit(mermaid))) return;
  for (const root of [document, ...appShadowRoots]) {
    for (const box of root.querySelectorAll<HTMLElement>('.diagram-box[data-src]')) {
      void renderDiagramBox(mermaid, box, box.dataset.src ?? '');
    }
  }
}

function asksForElk(source: string): boolean {
  return source.split('\n').some((line) => {
    const layout = line.search(/\blayout\b/);
    return line.includes('flowchart-elk') || (layout >= 0 && /\belk\b/.test(line.slice(layout)));
  });
}

/** Tells whether the source could be drawn. If not, the box keeps what it held. */
async function renderDiagramBox(mermaid: Mermaid, box: HTMLElement, source: string): Promise<boolean> {
  const id = `ostrel-diagram-${++mermaidSeq}`;
  try {
    // The renderer's strict security level has sanitised it.
    box.innerHTML = (await mermaid.render(id, source)).svg;
    box.dataset.src = source;
    return true;
  } catch {
    // A model's diagram is often wrong, and the caller shows the source instead.
    return false;
  } finally {
    // After a syntax error the renderer leaves its scratch element on the desktop.
    document.getElementById(`d${id}`)?.remove();
  }
}

/** Tells whether the renderer had to be set up anew. */
async function ensureDiagramInit(mermaid: Mermaid): Promise<boolean> {
  let curve = MERMAID_CURVES.find((name) => name === store.appearance.mermaidCurve) ?? 'elk';
  if (curve === 'elk' && !(await ensureMermaidElk(mermaid))) curve = 'stepAfter';
  const mermaidThemeKey = mermaidConfigKey(curve);
  if (mermaidThemeKey === initialised?.mermaidThemeKey) return false;

  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    theme: isDark() ? 'dark' : 'neutral',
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
  });
  initialised = { mermaid, mermaidThemeKey };
  return true;
}

function isDark(): boolean {
  return (document.documentElement.dataset.theme ?? 'dark') === 'dark';
}

function mermaidConfigKey(curve: Curve): string {
  return `${isDark() ? 'dark' : 'light'}|${curve}`;
}

/** Tells whether the layered engine is there. */
async function ensureMermaidElk(mermaid: Mermaid): Promise<boolean> {
  if (mermaidElkRegistered) return true;
  try {
    mermaid.registerLayoutLoaders((await loadLib('mermaidElk')).default);
    mermaidElkRegistered = true;
  } catch {
    // The default layout serves until a later attempt succeeds.
  }
  return mermaidElkRegistered;
}
