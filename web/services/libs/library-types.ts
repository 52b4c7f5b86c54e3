/*
 * Ties the names of libraries to the types they load as, which gives a call of the loader its
 * result type from the name alone. The imports are types only, so nothing here fetches a library.
 */
import type { snapdom } from '@zumer/snapdom';
import type * as echarts from 'echarts';
import type { HLJSApi } from 'highlight.js';
import type JSZip from 'jszip';
import type katex from 'katex';
import type { Mermaid } from 'mermaid';
import type qrcode from 'qrcode-generator';
import type Quill from 'quill';
import type Sortable from 'sortablejs';

/** The types of the libraries that the shell itself drives; the others reach apps untyped. */
export interface Libraries {
  echarts: typeof echarts;
  katex: typeof katex;
  hljs: HLJSApi;
  mermaid: Mermaid;
  /**
   * Its default export is what mermaid's `registerLayoutLoaders` takes.
   */
  mermaidElk: { default: Parameters<Mermaid['registerLayoutLoaders']>[0] };
  sortable: typeof Sortable;
  qrcode: typeof qrcode;
  three: typeof import('../../libs/three.entry.ts');
  codemirror: typeof import('../../libs/codemirror.entry.ts');
  xterm: typeof import('../../libs/xterm.entry.ts');
  quill: typeof Quill;
  snapdom: typeof snapdom;
  jszip: typeof JSZip;
}
