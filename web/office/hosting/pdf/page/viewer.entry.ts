// The page that shows a PDF. Whoever embeds it gives the file's address, the language and, after a "#", a page and a
// phrase to find; see viewer-page.ts for what it can do from outside.

import { getDocument, GlobalWorkerOptions, type PDFDocumentProxy, ResponseException } from 'pdfjs-dist';
// This has to run after the module above, whose parts it takes from the page.
import { EventBus, LinkTarget, PDFFindController, PDFLinkService, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { downloadBlob } from '../../../../widgets/download-link.ts';
import type { PdfViewerPage, PdfWindow } from '../viewer-page.ts';
import { element, name } from './elements.ts';
import { createFindBar } from './find-bar.ts';
import { askPassword } from './password.ts';
import { printDocument } from './print.ts';
import { createSideBar } from './side-bar.ts';
import { isChinese, text } from './texts.ts';

/**
 * The folder above the page's own: for a page at /pdf/web/viewer.html this is /pdf/. The worker,
 * character maps, fonts and other library resources are found from here.
 */
const LIBRARY = new URL('../', location.href);
GlobalWorkerOptions.workerSrc = new URL('build/pdf.worker.min.mjs', LIBRARY).href;

/**
 * The library's reason for asking again after a password failed; the first request comes with
 * another one.
 */
const WRONG_PASSWORD = 2;
/**
 * Used both as option values and, times 100, as labels. The strings have to match the viewer's
 * scale value for the toolbar to select them.
 */
const SCALES = ['0.5', '0.75', '1', '1.25', '1.5', '2', '3'];

const eventBus = new EventBus();
const links = new PDFLinkService({
  eventBus,
  externalLinkTarget: LinkTarget.BLANK,
  externalLinkRel: 'noopener noreferrer nofollow',
});
const findController = new PDFFindController({ eventBus, linkService: links });
const pdfViewer = new PDFViewer({
  container: element<HTMLDivElement>('#viewerContainer'),
  viewer: element<HTMLDivElement>('#viewer'),
  eventBus,
  linkService: links,
  findController,
  imageResourcesPath: 'images/',
});
// The viewer needs the link service when it is constructed, so the service can get the viewer only
// afterwards.
links.setViewer(pdfViewer);
const findBar = createFindBar(eventBus);
const sideBar = createSideBar(eventBus, links);

let loading: PdfViewerPage['pdfLoadingTask'];
let shown: PDFDocumentProxy | undefined;

const application: PdfViewerPage = {
  initializedPromise: Promise.resolve(),
  eventBus,
  pdfViewer,
  // A getter, because every attempt to open the file replaces the task.
  get pdfLoadingTask() {
    return loading;
  },
  get page() {
    return pdfViewer.currentPageNumber;
  },
  set page(number) {
    const last = pdfViewer.pagesCount;
    // Zero, NaN and anything set before there are pages is ignored. The rest is rounded and
    // clamped: of 12 pages, 40 gives 12, -3 gives 1 and 2.6 gives 3.
    if (last > 0 && number) pdfViewer.currentPageNumber = Math.min(last, Math.max(1, Math.round(number)));
  },
  findBar,
  sideBar,
};
(window as PdfWindow).PDFViewerApplication = application;

/* The document */

const file = new URL(new URLSearchParams(location.search).get('file') ?? '', location.href);

/**
 * Loads the file and hands it to the viewer, the link service and the side bar. It runs at the
 * start and again from the button of the locked panel, each time with a new loading task.
 */
async function open(): Promise<void> {
  element('#locked').hidden = true;
  const progress = element<HTMLProgressElement>('#progress');
  progress.hidden = false;
  const task = getDocument({
    url: file.href,
    cMapUrl: new URL('cmaps/', LIBRARY).href,
    standardFontDataUrl: new URL('standard_fonts/', LIBRARY).href,
    wasmUrl: new URL('wasm/', LIBRARY).href,
    iccUrl: new URL('iccs/', LIBRARY).href,
  });
  // Whoever waits for this promise, in here or outside, gets the reworded error.
  loading = { promise: task.promise.catch(failed) };
  let gaveUp = false;
  // Called again after each wrong password. Answering with an error instead of a password makes
  // the loading fail, and the flag is set before that so that the failure is recognised as the
  // user's choice.
  task.onPassword = async (answer: (password: string | Error) => void, reason: number) => {
    const password = await askPassword(reason === WRONG_PASSWORD);
    gaveUp = password === null;
    answer(password ?? new Error('No password'));
  };
  task.onProgress = ({ loaded, total }: { loaded: number; total: number }) => {
    // The total can be unknown, and then there is no fraction to show.
    if (total > 0) progress.value = Math.min(1, loaded / total);
  };
  try {
    // Awaited before the task itself, so that a failure reaches the handler below with its
    // reworded message.
    await loading.promise;
    shown = await task.promise;
  } catch (error) {
    // Giving up isn't reported as an error; it shows the panel from which the user can try again.
    if (gaveUp) element('#locked').hidden = false;
    else if (error instanceof Error) {
      const { name: kind, message } = error;
      eventBus.dispatch('documenterror', { source: application, name: kind, message });
    }
    return;
  } finally {
    progress.hidden = true;
  }
  pdfViewer.setDocument(shown);
  links.setDocument(shown, null);
  void sideBar.show(shown);
}

/** The library's own messages hold the file's address, which may have a key in it and words that mean something else. */
function failed(error: unknown): never {
  // A response with status 404 becomes "Unexpected server response (404)"; errors without a status
  // pass through unchanged.
  const status = error instanceof ResponseException ? error.status : 0;
  if (status) throw new Error(`Unexpected server response (${status})`);
  throw error;
}

/** The cited page comes first, and the search goes on from there. */
function showCited(): void {
  if (!shown) return;
  // URLSearchParams reads "+" as a space, so a search for "C++" would lose its signs. Encoding
  // them first keeps them; spaces have to come as %20.
  const cited = new URLSearchParams(location.hash.slice(1).replaceAll('+', '%2B'));
  // Without a page in the hash this is 0, which the setter ignores, so the viewer stays where it
  // is.
  application.page = Number(cited.get('page'));
  const phrase = cited.get('search');
  if (phrase) findBar.search(phrase);
}

/**
 * Takes the last part of the file's "path" parameter, or else of its address, split at either kind
 * of slash. "/docs/report" gives "report.pdf", and an address ending in a slash gives
 * "document.pdf".
 */
function fileName(): string {
  const path = file.searchParams.get('path') ?? decodeURIComponent(file.pathname);
  const last = path.split(/[/\\]/).at(-1) || 'document';
  return /\.pdf$/i.test(last) ? last : `${last}.pdf`;
}

/** With what the user has filled in. */
async function download(): Promise<void> {
  if (!shown) return;
  // Saving writes the filled-in values into a new copy; with nothing stored, the file's bytes are
  // passed on as they were loaded.
  const bytes = shown.annotationStorage.size > 0 ? await shown.saveDocument() : await shown.getData();
  downloadBlob(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'application/pdf' }), fileName());
}

/* Commands, from this page's toolbar and from outside */

const COMMANDS: Readonly<Record<string, () => unknown>> = {
  sidebar: sideBar.toggle,
  // Wrapped in functions because methods of the viewer need it as their "this".
  previouspage: () => pdfViewer.previousPage(),
  nextpage: () => pdfViewer.nextPage(),
  zoomin: () => pdfViewer.increaseScale(),
  zoomout: () => pdfViewer.decreaseScale(),
  find: findBar.toggle,
  print: () => shown && printDocument(shown),
  download,
};
const LABELS = {
  sidebar: 'Outline and pages',
  previouspage: 'Previous page',
  nextpage: 'Next page',
  zoomin: 'Zoom in',
  zoomout: 'Zoom out',
  find: 'Find',
  print: 'Print',
  download: 'Download',
} as const;

// The names here have to match both the commands and the data-command attributes of the buttons,
// since one string looks up all of them.
for (const [command, label] of Object.entries(LABELS)) {
  const button = element(`[data-command="${command}"]`);
  name(button, label);
  const run = COMMANDS[command];
  button.addEventListener('click', () => void run?.());
  // "find" is the search itself.
  if (command !== 'find' && command !== 'sidebar') eventBus.on(command, () => void run?.());
}

const pageField = element<HTMLInputElement>('#page');
const scaleField = element<HTMLSelectElement>('#scale');
name(pageField, 'Page');
name(scaleField, 'Zoom');
element('#toolbar').setAttribute('aria-label', text('Viewer toolbar'));
scaleField.append(
  new Option(text('Automatic'), 'auto'),
  new Option(text('Page width'), 'page-width'),
  new Option(text('Whole page'), 'page-fit'),
  ...SCALES.map((scale) => new Option(`${Number(scale) * 100}%`, scale)),
);
// An emptied field gives NaN, which the setter ignores.
pageField.addEventListener('change', () => (application.page = pageField.valueAsNumber));
scaleField.addEventListener('change', () => (pdfViewer.currentScaleValue = scaleField.value));

/**
 * Copies the viewer's page and scale into the toolbar; the fields hold no state of their own.
 */
function refreshToolbar(): void {
  pageField.value = String(pdfViewer.currentPageNumber);
  pageField.max = String(pdfViewer.pagesCount);
  element('#pages').textContent = `/ ${pdfViewer.pagesCount}`;
  const scale = pdfViewer.currentScaleValue;
  const percent = `${Math.round(pdfViewer.currentScale * 100)}%`;
  // A select can only show a value it has an option for. A scale of 1.1 from zooming gets a
  // temporary "110%", and the one from the last refresh goes first so that they don't pile up.
  scaleField.querySelector('[data-own]')?.remove();
  if (![...scaleField.options].some(({ value }) => value === scale)) {
    const own = new Option(percent, scale);
    own.dataset.own = '';
    scaleField.append(own);
  }
  scaleField.value = scale;
}

// Scale and page can be set only now that the viewer has its pages; a page set earlier would be
// ignored.
eventBus.on('pagesinit', () => {
  pdfViewer.currentScaleValue = 'auto';
  showCited();
});
// Another citation of the same document doesn't load it again.
addEventListener('hashchange', showCited);
for (const event of ['pagesinit', 'pagechanging', 'scalechanging']) eventBus.on(event, refreshToolbar);

/**
 * Shortcuts held with Ctrl or Cmd, in place of the browser's own. "=" is there because on many
 * keyboards "+" is the same key with Shift.
 */
const KEYS: Readonly<Record<string, () => unknown>> = {
  f: findBar.open,
  p: () => COMMANDS.print?.(),
  s: download,
  '+': () => pdfViewer.increaseScale(),
  '=': () => pdfViewer.increaseScale(),
  '-': () => pdfViewer.decreaseScale(),
  '0': () => (pdfViewer.currentScaleValue = 'auto'),
};

// The keys that turn the pages are the container's.
window.addEventListener('focus', () => {
  // Focus goes to the pages only if nothing else has it, so a field in use keeps it.
  if (document.activeElement === document.body) element('#viewerContainer').focus({ preventScroll: true });
});

document.addEventListener('keydown', (event) => {
  // Alt is excluded because AltGr may report itself as Ctrl and Alt while typing a character.
  // Lower case makes the letters work with Caps Lock too.
  const run = (event.ctrlKey || event.metaKey) && !event.altKey ? KEYS[event.key.toLowerCase()] : undefined;
  if (!run) return;
  event.preventDefault();
  void run();
});

document.addEventListener(
  'wheel',
  (event) => {
    // Browsers also report a pinch on a touchpad as a wheel with Ctrl, so this serves both. The
    // listener can't be passive, or the page itself would zoom.
    if (!event.ctrlKey) return;
    event.preventDefault();
    // Exponential, so that equal turns cancel out: a delta of -100 scales by about 1.40, and 100
    // by about 0.72.
    const scaleFactor = Math.exp(-event.deltaY / 300);
    // The pages are stretched at once around the pointer and drawn sharply only after 400 ms
    // without further zooming.
    pdfViewer.updateScale({ scaleFactor, drawingDelay: 400, origin: [event.clientX, event.clientY] });
  },
  { passive: false },
);

/** A named fit fits anew. */
const resizes = new ResizeObserver(() => {
  const scale = pdfViewer.currentScaleValue;
  // "auto" or "page-width" is no number, and setting it again computes it for the new size. A
  // fixed scale such as "1.25" stays as it is.
  if (shown && Number.isNaN(Number(scale))) pdfViewer.currentScaleValue = scale;
  pdfViewer.update();
});
resizes.observe(element('#viewerContainer'));

document.documentElement.lang = isChinese ? 'zh-CN' : 'en';
element('#locked p').textContent = text('This PDF is locked with a password.');
element('#locked button').textContent = text('Enter password');
element('#locked button').addEventListener('click', () => void open());

// A file of another origin would let any site put its pages under this one's name.
if (file.origin === location.origin) void open();
else {
  // Nothing is opened in this case, so the bar has to be hidden here.
  element('#progress').hidden = true;
  loading = { promise: Promise.reject(new Error('Invalid file: it is of another origin')) };
  // Whoever embeds the page asks for the failure, and may do so later.
  loading.promise.catch(() => {});
}
