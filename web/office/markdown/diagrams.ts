import type * as ECharts from 'echarts';
import { officeHost } from '../config.ts';
import { officeLib } from '../libraries.ts';
import { chartOptions, mindMapOptions, readRecord } from './chart-options.ts';
import { drawGraph } from './graph.ts';
import { loadScript } from './library-script.ts';
import { drawMindMap } from './mind-map.ts';
import { plantUmlPicture } from './plantuml.ts';
import { makeSafe } from './safe-markup.ts';

// The editor library can draw all of these, but it runs the text of some as a program, sends others to a public server
// and replaces the page's own libraries. So they are drawn here, for the preview and for the editor alike.

/** Puts the picture into `box`, which lies in the page and has a width. */
type Put = (box: HTMLElement) => void;
type Draw = (source: string, dark: boolean) => Promise<Put>;

const DRAWERS: Readonly<Record<string, Draw>> = {
  mermaid: async (source, dark) => putNode(await fromHost(source, dark)),
  plantuml: async (source) => putNode(await plantUmlPicture(source)),
  graphviz: async (source) => putNode(safe(await drawGraph(source))),
  markmap: drawMindMap,
  echarts: async (source, dark) => putChart(chartOptions(source), dark),
  mindmap: async (source, dark) => putChart(mindMapOptions(JSON.parse(source), dark), dark),
  wavedrom: async (source) => {
    const record = readRecord(source);
    const wavedrom = await loadScript<WaveDrom>('wavedrom/wavedrom.min.js', 'wavedrom');
    return putDrawing((page) => wavedrom.renderWaveElement(waves++, record, page, wavedrom.waveSkin, false));
  },
  flowchart: async (source) => {
    const flowchart = await loadScript<FlowChart>('flowchart.js/flowchart.min.js', 'flowchart');
    return putDrawing((page) => flowchart.parse(source).drawSVG(page));
  },
  abc: async (source) => {
    const abc = await loadScript<AbcJs>('abcjs/abcjs_basic.min.js', 'ABCJS');
    return putDrawing((page) => abc.renderAbc(page, source));
  },
  smiles: async (source) => {
    const Drawer = await loadScript<SmilesDrawer>('smiles-drawer/smiles-drawer.min.js', 'SmiDrawer');
    return putDrawing((page) => {
      const svg = page.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'svg'));
      new Drawer({}, {}).draw(source, svg, 'light');
    });
  },
};

interface WaveDrom {
  waveSkin: object;
  renderWaveElement(index: number, source: object, element: HTMLElement, skin: object, notFirst: boolean): void;
}
interface FlowChart {
  parse(source: string): { drawSVG(element: HTMLElement): void };
}
interface AbcJs {
  renderAbc(element: HTMLElement, source: string): void;
}
type SmilesDrawer = new (
  molecule: object,
  reaction: object,
) => {
  draw(source: string, svg: SVGElement, theme: string): void;
};

let waves = 0;

export const DIAGRAM_LANGUAGES: readonly string[] = Object.keys(DRAWERS);

/**
 * Draws a diagram into `box`, an element on the page that shows its source, which stays when that can't be done. A drawn
 * box has `data-processed`; exports find the diagram by the class that the box has for its language.
 */
export async function drawDiagram(box: HTMLElement, language: string, source: string, dark: boolean): Promise<boolean> {
  const draw = DRAWERS[language];
  if (!draw || !source.trim()) return false;
  const shown = [...box.childNodes];
  try {
    const put = await draw(source.trim(), dark);
    if (!box.isConnected) return false;
    box.replaceChildren();
    put(box);
    box.dataset.processed = 'true';
    return true;
  } catch {
    // A diagram is often half written, and its source says more than the library's complaint.
    box.replaceChildren(...shown);
    return false;
  }
}

async function fromHost(source: string, dark: boolean): Promise<Node> {
  const { diagram } = officeHost();
  if (!diagram) throw new Error('No diagrams here');
  return diagram(source, dark);
}

function safe(drawing: Element): Element {
  makeSafe(drawing);
  return drawing;
}

function putNode(picture: Node): Put {
  return (box) => box.append(picture);
}

/**
 * For libraries that draw only into the document itself, where texts can be measured. What they leave is copied, without
 * the listeners that a source can ask for.
 */
function putDrawing(draw: (page: HTMLElement) => void): Put {
  return (box) => {
    const page = document.createElement('div');
    page.style.cssText = `position: fixed; left: -10000px; width: ${box.clientWidth || 800}px`;
    document.body.append(page);
    try {
      draw(page);
      const svg = page.querySelector('svg');
      if (!svg?.childElementCount) throw new Error('Nothing drawn');
      const { width, height } = svg.getBoundingClientRect();
      const copy = svg.cloneNode(true) as SVGElement;
      if (!copy.hasAttribute('viewBox')) copy.setAttribute('viewBox', `0 0 ${width} ${height}`);
      makeSafe(copy);
      box.append(copy);
    } finally {
      page.remove();
    }
  };
}

async function putChart(options: object, dark: boolean): Promise<Put> {
  const echarts = (await officeLib('echarts')) as typeof ECharts;
  return (box) => {
    echarts.getInstanceByDom(box)?.dispose();
    const chart = echarts.init(box, dark ? 'dark' : undefined, { renderer: 'svg' });
    chart.setOption({ backgroundColor: 'transparent', ...options });
    const resized = new ResizeObserver(() => {
      if (box.isConnected) {
        chart.resize();
      } else {
        resized.disconnect();
        chart.dispose();
      }
    });
    resized.observe(box);
  };
}
