import { type LibrarySpec, loadLibrary, unknownLibrary } from '../widgets/library-loader.ts';
import { loadOnce } from '../widgets/load-once.ts';
import { loadCss, officeUrl } from './config.ts';

/** Addresses are below the pack's root. */
const SPECS = new Map<string, LibrarySpec>([
  ['echarts', { url: 'shared/echarts.min.js', global: 'echarts' }],
  ['echartsExtras', { url: 'shared/echarts-extras.min.js', global: 'ostrelEchartsExtras', deps: ['echarts'] }],
  ['katex', { url: 'shared/katex.min.js', global: 'katex', css: 'shared/katex.css' }],
  ['hljs', { url: 'shared/highlight.min.js', global: 'hljs' }],
  ['mermaid', { url: 'shared/mermaid.min.js', global: 'mermaid' }],
  ['mermaidElk', { url: 'shared/mermaid-elk.bundle.min.js', module: true }],
  ['vditor', { url: 'markdown/dist/index.min.js', global: 'Vditor', css: 'markdown/dist/index.css' }],
]);

const cache = new Map<string, Promise<unknown>>();

/** One of the pack's libraries. The shell asks here too, so that the page holds one copy of each. */
export function officeLib(name: string): Promise<unknown> {
  const spec = SPECS.get(name);
  if (!spec) return unknownLibrary(name);
  const located = { ...spec, url: officeUrl(spec.url), css: spec.css && officeUrl(spec.css) };
  return loadOnce(cache, name, () => loadLibrary(name, located, { loadDependency: officeLib, loadCss }));
}
