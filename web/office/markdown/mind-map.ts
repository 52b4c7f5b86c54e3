/*
 * Turns Markdown into a tree of topics, passes the HTML of each through makeSafe, and returns a
 * function that draws the tree into a box. Loading and cleaning are over before that function
 * exists, so drawing itself waits for nothing.
 */
import { officeLib } from '../libraries.ts';
import { loadScript } from './library-script.ts';
import { makeSafe } from './safe-markup.ts';

interface Topic {
  /** HTML. */
  content: string;
  children?: Topic[];
}

interface MindMaps {
  builtInPlugins: { name: string }[];
  Transformer: new (plugins: unknown[]) => {
    transform(source: string): { root: Topic; frontmatter?: { markmap?: object } };
  };
  Markmap: { create(svg: SVGElement, options: object | null, root: Topic): unknown };
  deriveOptions(options?: object): object;
}

/** The library that colours code fetches itself from somewhere else. */
const LEFT_OUT = 'prism';

/** Draws Markdown as a mind map whose branches fold. */
export async function drawMindMap(source: string): Promise<(box: HTMLElement) => void> {
  const { Transformer, Markmap, deriveOptions, builtInPlugins } = await loadMindMaps();
  const plugins = builtInPlugins.filter(({ name }) => name !== LEFT_OUT);
  const { root, frontmatter } = new Transformer(plugins).transform(source);
  cleanTopics(root);
  return (box) => {
    const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    box.append(svg);
    // Options from the document's front matter may replace the duration, but not autoFit and zoom,
    // which come after them.
    Markmap.create(svg, { duration: 0, ...deriveOptions(frontmatter?.markmap), autoFit: true, zoom: false }, root);
  };
}

/**
 * Content parsed into a template stays inert, so its scripts do not run and its pictures do not
 * load before makeSafe has seen them.
 */
function cleanTopics(topic: Topic): void {
  const template = document.createElement('template');
  template.innerHTML = topic.content;
  makeSafe(template.content);
  topic.content = template.innerHTML;
  topic.children?.forEach(cleanTopics);
}

let loading: Promise<MindMaps> | undefined;

/** The script brings an older typesetter of formulas, which must not take the place of the page's own. */
function loadMindMaps(): Promise<MindMaps> {
  loading ??= loadBeside();
  // A failed load is forgotten, so the next call tries again; the present callers still get the
  // rejection.
  loading.catch(() => (loading = undefined));
  return loading;
}

async function loadBeside(): Promise<MindMaps> {
  const katex = await officeLib('katex');
  // The empty setter swallows the script's own assignment, and configurable lets the finally block
  // restore a plain property.
  Object.defineProperty(globalThis, 'katex', { configurable: true, get: () => katex, set() {} });
  try {
    return await loadScript<MindMaps>('markmap/markmap.min.js', 'markmap');
  } finally {
    Object.defineProperty(globalThis, 'katex', { configurable: true, writable: true, value: katex });
  }
}
