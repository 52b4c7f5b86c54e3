/*
 * Turns the packages that end up in the pages into rows of credits, one per project. Packages are
 * grouped by the name that the table of known projects gives them, one package then speaks for its
 * group, and the rows are sorted by name.
 */
import type { Credit } from '../../apps/ostrel-demo-app/panels/credits.ts';
import { type Component, pageComponents } from './notices.ts';

/** What a component is called, and what it is for. One that is not here is named after its package. */
const KNOWN: readonly (readonly [packages: RegExp, name: string, role: Credit['role']])[] = [
  [/^vue$/, 'Vue', 'framework'],
  [/^sortablejs$/, 'Sortable', 'framework'],
  [/^@fontsource.*\/caladea$/, 'Caladea', 'fonts'],
  [/^@fontsource.*\/carlito$/, 'Carlito', 'fonts'],
  [/^@fontsource.*\/gelasio$/, 'Gelasio', 'fonts'],
  [/^lucide/, 'Lucide', 'icons'],
  [/^simple-icons$/, 'Simple Icons', 'icons'],
  [/^@lobehub\//, 'Lobe Icons', 'icons'],
  [/^@codemirror\//, 'CodeMirror', 'editing'],
  [/^@lezer\//, 'Lezer', 'editing'],
  [/^quill$/, 'Quill', 'editing'],
  [/^vditor$/, 'Vditor', 'editing'],
  [/^@xterm\//, 'xterm.js', 'editing'],
  [/^highlight\.js$/, 'highlight.js', 'editing'],
  [/^marked$/, 'Marked', 'documents'],
  [/^katex$/, 'KaTeX', 'documents'],
  [/^pdfjs-dist$/, 'PDF.js', 'documents'],
  [/^docx$/, 'docx', 'documents'],
  [/^docx-preview$/, 'docx-preview', 'documents'],
  [/^pptxgenjs$/, 'PptxGenJS', 'documents'],
  [/^pptx-preview$/, 'pptx-preview', 'documents'],
  [/^@e965\/xlsx$/, 'SheetJS', 'documents'],
  [/^utif2$/, 'UTIF', 'documents'],
  [/^dingbat-to-unicode$/, 'dingbat-to-unicode', 'documents'],
  [/^(?:@echarts-x\/.*|echarts)$/, 'Apache ECharts', 'drawing'],
  [/^(?:@mermaid-js\/.*|mermaid)$/, 'Mermaid', 'drawing'],
  [/^three$/, 'Three.js', 'drawing'],
  [/^@excalidraw\//, 'Excalidraw Laser Pointer', 'drawing'],
  [/^qrcode-generator$/, 'QR Code Generator', 'drawing'],
  [/^@zumer\/snapdom$/, 'SnapDOM', 'drawing'],
  [/^@noble\//, 'noble cryptography', 'tools'],
  [/^jszip$/, 'JSZip', 'tools'],
  [/^json5$/, 'JSON5', 'tools'],
];

/** The rows of the credits in the feature tour. Packages of one project share a row. */
export function credits(): Credit[] {
  // The first pattern that matches wins, so a narrower one has to stand before a broader one.
  const known = ({ name }: Component) => KNOWN.find(([packages]) => packages.test(name));
  const projects = Map.groupBy(pageComponents(), (component) => known(component)?.[1] ?? component.name);
  return [...projects]
    .flatMap(([name, components]) => {
      // The shortest name is that of the project's main package.
      const [main] = components.toSorted((a, b) => a.name.length - b.name.length);
      if (!main) return [];
      // Version, licence and address come from the main package alone; those of the others in the
      // group don't appear.
      const { version: ver, licence, url } = main;
      // Takes off the brackets around a licence expression: "(MIT OR Apache-2.0)" becomes "MIT OR
      // Apache-2.0". A package without an entry in the table counts among the tools.
      return [{ name, ver, lic: licence.replace(/^\((.*)\)$/, '$1'), url, role: known(main)?.[2] ?? 'tools' }];
    })
    .sort((a, b) => a.name.localeCompare(b.name, 'en'));
}
