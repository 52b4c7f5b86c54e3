import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import vue from '@vitejs/plugin-vue';
import { build } from 'vite';
import { buildSheets } from './styles.ts';
import { ROOT, WEB_OUT } from './tree.ts';
import { vueGlobal } from './vue-global.ts';

const PACKAGES = join(ROOT, 'node_modules');
const LIB_OUT = join(WEB_OUT, 'lib');
const SHARED = 'ostrel-office/shared';
const PDF = 'ostrel-office/pdf';
const OFFICE_PACK = 'ostrel-office/index.js';

/** Files that their packages ship ready for a page: the path below lib/, and the source. */
const COPIES: Record<string, string> = {
  'sortable.min.js': 'sortablejs/Sortable.min.js',
  'qrcode.min.js': 'qrcode-generator/dist/qrcode.js',
  'quill.min.js': 'quill/dist/quill.js',
  'quill.snow.css': 'quill/dist/quill.snow.css',
  'pptxgen.min.js': 'pptxgenjs/dist/pptxgen.bundle.js',
  'snapdom.min.js': '@zumer/snapdom/dist/snapdom.js',
  'jszip.min.js': 'jszip/dist/jszip.min.js',
  'docx-preview.min.js': 'docx-preview/dist/docx-preview.min.js',
  'xlsx.min.js': '@e965/xlsx/dist/xlsx.full.min.js',
  [`${SHARED}/echarts.min.js`]: 'echarts/dist/echarts.min.js',
  [`${SHARED}/katex.min.js`]: 'katex/dist/katex.min.js',
  [`${SHARED}/katex.css`]: 'katex/dist/katex.min.css',
  [`${SHARED}/fonts`]: 'katex/dist/fonts',
  [`${SHARED}/mermaid.min.js`]: 'mermaid/dist/mermaid.min.js',
  'ostrel-office/markdown/dist': 'vditor/dist',
  [`${PDF}/build/pdf.worker.min.mjs`]: 'pdfjs-dist/build/pdf.worker.min.mjs',
  [`${PDF}/cmaps`]: 'pdfjs-dist/cmaps',
  [`${PDF}/iccs`]: 'pdfjs-dist/iccs',
  [`${PDF}/standard_fonts`]: 'pdfjs-dist/standard_fonts',
  [`${PDF}/wasm`]: 'pdfjs-dist/wasm',
  [`${PDF}/web/images`]: 'pdfjs-dist/web/images',
  [`${PDF}/web/pdf_viewer.css`]: 'pdfjs-dist/web/pdf_viewer.css',
};

/** The page around the PDF viewer. */
const PDF_PAGE = join(ROOT, 'web/office/hosting/pdf/page');

/**
 * Type declarations, unminified twins, older font formats, what the editor library has but we do ourselves, and the
 * engine for scripts in PDFs, which never run.
 */
const NOT_SERVED =
  /\.d\.ts$|^pdfjs-dist.wasm.(quickjs|LICENSE_(PDFJS_)?QUICKJS)|^vditor.dist.(ts|types|index\.js|method.*|js.(mathjax|mermaid|echarts|plantuml))$|^katex.*\.(ttf|woff)$/;

/** Files that we bundle. One with a `global` is a classic script, any other a module. */
const BUNDLES: Record<string, { entry: string; global?: string }> = {
  'three.min.js': { entry: 'web/libs/three.entry.ts' },
  'codemirror.min.js': { entry: 'web/libs/codemirror.entry.ts', global: 'OstrelCodeMirror' },
  'xterm.min.js': { entry: 'web/libs/xterm.entry.ts', global: 'OstrelXterm' },
  'md-docx.min.js': { entry: 'web/libs/md-docx.entry.ts', global: 'ostrelMdDocx' },
  'pptx-preview.min.js': { entry: 'node_modules/pptx-preview/dist/pptx-preview.es.js', global: 'pptxPreview' },
  [`${SHARED}/echarts-extras.min.js`]: { entry: 'web/libs/echarts-extras.entry.ts', global: 'ostrelEchartsExtras' },
  [`${SHARED}/highlight.min.js`]: { entry: 'web/libs/highlight.entry.ts', global: 'hljs' },
  [`${SHARED}/mermaid-elk.bundle.min.js`]: {
    entry: 'node_modules/@mermaid-js/layout-elk/dist/mermaid-layout-elk.esm.min.mjs',
  },
  [`${PDF}/web/viewer.js`]: { entry: 'web/office/hosting/pdf/page/viewer.entry.ts' },
  [OFFICE_PACK]: { entry: 'web/office/index.ts' },
};

/** The libraries that the shell loads on demand, and the office pack. */
export async function buildLibs(): Promise<void> {
  for (const [file, source] of Object.entries(COPIES)) {
    const filter = (path: string) => !NOT_SERVED.test(relative(PACKAGES, path));
    cpSync(join(PACKAGES, source), join(LIB_OUT, file), { recursive: true, filter });
  }
  mendParser(join(LIB_OUT, 'ostrel-office/markdown/dist/js/lute/lute.min.js'));
  buildSheets(join(ROOT, 'web/office/styles'), join(LIB_OUT, 'ostrel-office/styles'));
  cpSync(join(ROOT, 'web/office/styles/editor-frame.html'), join(LIB_OUT, 'ostrel-office/styles/editor-frame.html'));
  buildSheets(join(ROOT, 'web/office/skins'), join(LIB_OUT, 'ostrel-office/markdown/dist/css/content-theme'));
  buildSheets(PDF_PAGE, join(LIB_OUT, PDF, 'web'));
  cpSync(join(PDF_PAGE, 'viewer.html'), join(LIB_OUT, PDF, 'web/viewer.html'));
  await Promise.all(Object.entries(BUNDLES).map(([file, { entry, global }]) => bundle(file, entry, global)));
}

/** What the editor library's parser does, and what it does instead. */
const PARSER_MENDS: readonly [written: string, mended: string][] = [
  // For each block, it goes through all that follow. Once is enough, and a long text opens.
  ['b.removeWbr(c);c=c.NextSibling;', 'b.removeWbr(c);c=BI.nil;'],
  // The ^ of a footnote's mark paired up with the next one in the paragraph, and that one was gone from the text.
  [
    'if(!(DN.nil===av)){c.removeBracket(b);',
    'if(!(DN.nil===av)){c.removeBracket(b);b.delimiters=h.previousDelimiter;if(!(HM.nil===b.delimiters)){b.delimiters.next=HM.nil;}',
  ],
  // It dropped every line break of a paragraph before a list, a quotation or another item. Only a last one means nothing.
  [
    'if(3073===a.Parent.DataAtom){if(!(BI.nil===a.Parent.NextSibling)',
    'if(3073===a.Parent.DataAtom&&BI.nil===a.NextSibling){if(!(BI.nil===a.Parent.NextSibling)',
  ],
];

function mendParser(file: string): void {
  let source = readFileSync(file, 'utf8');
  for (const [written, mended] of PARSER_MENDS) {
    if (!source.includes(written)) throw new Error(`The editor library's parser has changed: is "${written}" mended?`);
    source = source.replaceAll(written, () => mended);
  }
  writeFileSync(file, source);
}

async function bundle(file: string, entry: string, global?: string): Promise<void> {
  await build({
    configFile: false,
    root: ROOT,
    logLevel: 'warn',
    publicDir: false,
    plugins: [vueGlobal(), vue()],
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: LIB_OUT,
      emptyOutDir: false,
      reportCompressedSize: false,
      lib: { entry: join(ROOT, entry), name: global, formats: [global ? 'iife' : 'es'], fileName: () => file },
      rolldownOptions: {
        checks: { bundlerTimings: false },
        // The page holds one chart library, which the loader puts before those that need it.
        external: ['echarts'],
        output: {
          globals: { echarts: 'echarts' },
          // The office pack loads its components one by one; every other library is a single file.
          codeSplitting: file === OFFICE_PACK,
          chunkFileNames: 'ostrel-office/chunks/[name]-[hash].js',
          minify: true,
        },
      },
    },
  });
}
