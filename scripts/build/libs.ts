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
  // Of the text of a link by reference, it showed and kept only the first plain part: [`code`][ref] was gone. The text
  // now stands there with its marks, and a picture with its description.
  [
    'if(0<g.$length){h=($bytesToString((0>=g.$length?($throwRuntimeError("index out of range"),undefined):g.$array[g.$offset+0]).Tokens));}i=($bytesToString(a.LinkRefLabel));',
    'i=($bytesToString(a.LinkRefLabel));(function add(n,inImage){for(var x=n.FirstChild;x!==EB.nil;x=x.Next){var t=x.Type;if(t===40||!inImage&&(t<35||t>43)&&t!==201&&t!==202)h+=(t===401?"\\\\":t===305||t===307?"$":"")+$bytesToString(x.Tokens);add(x,inImage||t===34);}})(a,false);h=$bytesToString(E.EscapeHTML(new CY($stringToBytes(h||i))));',
  ],
  // A linked picture by reference began with a space of no width, which it took for an empty link and dropped.
  [
    'if(""===e){c.BaseRenderer.WriteString("\\xE2\\x80\\x8B");}c.BaseRenderer.WriteString("<img src=\\"");f=',
    'if(""===e&&33!==a.Parent.Type){c.BaseRenderer.WriteString("\\xE2\\x80\\x8B");}c.BaseRenderer.WriteString("<img src=\\"");f=',
  ],
  // It decoded blocks of code and HTML twice, so that &lt; in them became <.
  [
    '((j===(10))||(j===(27))||(j===(304))||(j===(9))||(j===(15))||(j===(302))){h.Tokens=F.UnescapeHTML(h.Tokens);if(!(BJ.nil===h.Next)&&(27===h.Next.Type)',
    '((j===(10))||(j===(27))||(j===(304))||(j===(9))||(j===(15))||(j===(302))){if(j!==9&&j!==10&&j!==15)h.Tokens=F.UnescapeHTML(h.Tokens);if(!(BJ.nil===h.Next)&&(27===h.Next.Type)',
  ],
  // Code with a line of ``` ended there. Its fence is now longer than any in it.
  [
    '}else{z.Type=11;z.IsFencedCodeBlock=true;',
    '}else{while(new RegExp("^[ \\t]*"+as,"m").test($bytesToString(at).replace("\\xE2\\x80\\xB8","")))as+="`";z.Type=11;z.IsFencedCodeBlock=true;',
  ],
  // A tag that a block of HTML leaves open, as <b>, went on in all of the text after it. An object keeps it in.
  [
    'e=g;c.BaseRenderer.Write(e);c.BaseRenderer.WriteString("</pre></div>");',
    'e=g;c.BaseRenderer.WriteString("<object>");c.BaseRenderer.Write(e);c.BaseRenderer.WriteString("</object></pre></div>");',
  ],
  // It left out the title of a link's definition, and the <> of one without an address, which then took the next text.
  [
    'if(!("\\xE2\\x80\\xB8"===e)){c.BaseRenderer.WriteString(" ");}c.BaseRenderer.WriteString(e+"\\n");}return 1;};$ptrType(O)',
    'if(!("\\xE2\\x80\\xB8"===e)){c.BaseRenderer.WriteString(" ");}var t=a.FirstChild.ChildByType(42);t=t===EB.nil?"":$bytesToString(E.EscapeHTML(t.Tokens));c.BaseRenderer.WriteString((e||"&lt;&gt;")+(t&&!/&quot;|\\\\/.test(t)?" \\""+t+"\\"":"")+"\\n");}return 1;};$ptrType(O)',
  ],
  // It took <br/> out of code in a table.
  ['d=A.ReplaceAll(d,(new CY($stringToBytes("<br/>"))),CY.nil);}c.BaseRenderer.Write(d);', '}c.BaseRenderer.Write(d);'],
  // What stands below a numbered task was moved in so far that it became code, and more of it with each key.
  ['if((0===a.ListData.BulletChar)||(((42===a.ListData.BulletChar)', 'if((((42===a.ListData.BulletChar)'],
  // Of an item's number, it read the first digit.
  ['ar=O.Atoi(($encodeRune(an.charCodeAt(0))));', 'ar=[parseInt(an,10)||0];'],
  // It didn't find the end of a formula of one sign, as in $$x$$, and lost the marks.
  ['i=false;j=f+g>>0;k=0;', 'i=false;j=f;k=0;'],
  // A formula between $$ was written on lines of its own, also in a table, which ended there.
  [
    'if(av===("math-block")){z.Type=300;',
    'if(av===("math-block")&&(function(n){for(;n!==BI.nil;n=n.Parent)if(n.Data==="td"||n.Data==="th")return true;return false;})(a)){z.Type=16;z.Tokens=(new AZ($stringToBytes("$$"+$bytesToString(at).trim()+"$$")));b.Context.Tip.AppendChild(z);}else if(av===("math-block")){z.Type=300;',
  ],
  // Within a sentence, such a formula was a block as well, which cut the sentence in three. Now it is one like $x$, and
  // keeps its marks as an attribute.
  [
    'if(b){c.BaseRenderer.WriteString("<div class=\\"vditor-wysiwyg__block\\" data-type=\\"math-block\\" data-block=\\"0\\">");}',
    'if(a.ParentIs(1,new EN([2]))){if(b){var z="\\xE2\\x80\\x8B",w="\\xE2\\x80\\xB8",t=$bytesToString(E.EscapeHTML(a.FirstChild.Next.Tokens)).replaceAll(z,"");c.BaseRenderer.WriteString((a.Previous===EB.nil?z:"")+"<span class=\\"vditor-wysiwyg__block\\" data-type=\\"math-inline\\" data-marker=\\"$$\\"><code data-type=\\"math-inline\\""+(t.includes(w)?"":" style=\\"display: none\\"")+">"+z+t+"</code><span class=\\"vditor-wysiwyg__preview\\" data-render=\\"2\\"><span class=\\"language-math\\">"+t.replace(w,"")+"</span></span></span>"+z);}return 1;}if(b){c.BaseRenderer.WriteString("<div class=\\"vditor-wysiwyg__block\\" data-type=\\"math-block\\" data-block=\\"0\\">");}',
  ],
  [
    'if("math-inline"===e){z.Type=304;',
    'if("math-inline"===e){if(K.DomAttrValue(a,"data-marker")==="$$")cv=new AZ($stringToBytes("$"+$bytesToString(cv)+"$"));z.Type=304;',
  ],
  // While one wrote such a formula, it took $$x$ for one that begins with a dollar sign, and the next key lost the marks.
  ['q=d.matchInlineMathEnd(', 'q=2===g?-1:d.matchInlineMathEnd('],
  // A sentence that began with one was taken for a formula, and so was all that followed.
  [
    'if(2>i){return[b,c];}l=true;m=d.Context.indent;',
    'if(2>i||/^\\$\\$[^$]+\\$\\$(?!\\$)\\s*\\S/.test($bytesToString($subslice(d.Context.currentLine,d.Context.nextNonspace)).replace("\\xE2\\x80\\xB8",""))){return[b,c];}l=true;m=d.Context.indent;',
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
