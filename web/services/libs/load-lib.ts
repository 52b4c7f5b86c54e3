/*
 * Turns a library's name into a promise of that library. Names on the office list are passed to
 * the office pack; the others are looked up in a registry and loaded through a shared map of
 * promises. Dependencies come back through the same function, and an entry's `init` has run before
 * a caller receives the library.
 */
import { type LibrarySpec, loadLibrary, unknownLibrary } from '../../widgets/library-loader.ts';
import { loadOnce } from '../../widgets/load-once.ts';
import { loadLibCss, shareLibCss } from '../styles/lib-sheets.ts';
import type { Libraries } from './library-types.ts';
import { getOfficePack } from './office-pack.ts';

/**
 * This list is consulted before the registry, so an entry there under one of these names would not
 * be reached.
 */
const OFFICE_LIBS: readonly string[] = ['echarts', 'echartsExtras', 'katex', 'hljs', 'mermaid', 'mermaidElk', 'vditor'];

type RegistryEntry = LibrarySpec & { init?(library: unknown): void };

const LIB_REGISTRY = new Map<string, RegistryEntry>([
  ['sortable', { url: 'lib/sortable.min.js', global: 'Sortable' }],
  ['qrcode', { url: 'lib/qrcode.min.js', global: 'qrcode', init: encodeAsUtf8 }],
  ['three', { url: 'lib/three.min.js', module: true }],
  ['codemirror', { url: 'lib/codemirror.min.js', global: 'OstrelCodeMirror' }],
  ['xterm', { url: 'lib/xterm.min.js', global: 'OstrelXterm', init: adoptTerminalCss }],
  ['quill', { url: 'lib/quill.min.js', global: 'Quill', css: 'lib/quill.snow.css' }],
  ['pptxgen', { url: 'lib/pptxgen.min.js', global: 'PptxGenJS' }],
  ['snapdom', { url: 'lib/snapdom.min.js', global: 'snapdom' }],
  ['jszip', { url: 'lib/jszip.min.js', global: 'JSZip' }],
  ['docxPreview', { url: 'lib/docx-preview.min.js', global: 'docx', deps: ['jszip'] }],
  ['mdDocx', { url: 'lib/md-docx.min.js', global: 'ostrelMdDocx' }],
  ['xlsx', { url: 'lib/xlsx.min.js', global: 'XLSX' }],
  ['pptxPreview', { url: 'lib/pptx-preview.min.js', global: 'pptxPreview', deps: ['echarts'] }],
]);

const libPromises = new Map<string, Promise<unknown>>();

/** A built-in library, fetched from our own server the first time that anything in the page asks for it. */
export function loadLib<Name extends keyof Libraries>(name: Name): Promise<Libraries[Name]>;
/**
 * For names known only as strings, such as a dependency's, and for libraries that have no type
 * here.
 */
export function loadLib(name: string): Promise<unknown>;
export function loadLib(name: string): Promise<unknown> {
  if (OFFICE_LIBS.includes(name)) return getOfficePack().then((pack) => pack.lib(name));
  const entry = LIB_REGISTRY.get(name);
  if (!entry) return unknownLibrary(name);
  return loadOnce(libPromises, name, async () => {
    // For pptxPreview the dependency echarts is thus found in the office pack, although the
    // registry has no such entry.
    const library = await loadLibrary(name, entry, { loadDependency: loadLib, loadCss: loadLibCss });
    entry.init?.(library);
    return library;
  });
}

/** The generator's default keeps one byte of each character, which garbles all but Latin text. */
function encodeAsUtf8(qrcode: Libraries['qrcode']): void {
  // Without a UTF-8 converter the generator keeps the function it has.
  qrcode.stringToBytes = qrcode.stringToBytesFuncs['UTF-8'] ?? qrcode.stringToBytes;
}

/**
 * A failure is only logged, because an error thrown from here would reject the load and withhold
 * the terminal for want of its styles.
 */
function adoptTerminalCss({ css }: Libraries['xterm']): void {
  try {
    shareLibCss(css);
  } catch (error) {
    console.warn('[xterm css]', error);
  }
}
