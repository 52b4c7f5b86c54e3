import { lazyComponent } from '../widgets/lazy-component.ts';
import { configureOffice, type OfficeHost } from './config.ts';
import { officeLib } from './libraries.ts';

export { pageChrome } from './markdown/page-chrome.ts';
export { patchDocxPreview } from './hosting/fonts/docx-preview.ts';
export { diagramSvgXml } from './markdown/zoom-preview.ts';

export interface OfficePackOptions {
  base?: string;
  host?: OfficeHost;
}

/**
 * The one object through which the shell reaches the office pack, which is built apart from it. Its components are
 * `lazyComponent(() => import(…))`, so that each comes with the first template that uses it.
 */
export function createOfficeComponents({ base = 'lib/ostrel-office/', host }: OfficePackOptions = {}) {
  configureOffice({ ...host, base });
  return {
    lib: officeLib,
    markdownEditor: lazyComponent(() => import('./markdown/editor/MarkdownEditor.vue')),
    markdownPreview: lazyComponent(() => import('./markdown/MarkdownPreview.vue')),
    officeEditor: lazyComponent(() => import('./hosting/office/OfficeEditor.vue')),
    docToolbar: lazyComponent(() => import('./hosting/toolbar/DocToolbar.vue')),
    pdfViewer: lazyComponent(() => import('./hosting/pdf/PdfViewer.vue')),
    toolbarMode: lazyComponent(() => import('./hosting/toolbar/ToolbarMode.vue')),
  };
}
