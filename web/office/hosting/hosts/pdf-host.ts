/*
 * Drives the PDF viewer in a frame through its application object. Commands go out as bus events,
 * panel toggles or plain assignments, and the viewer's refresh events come back as calls to the
 * subscriber, who then reads the state again. The window is asked for at each call; while the
 * viewer isn't there, commands are dropped and the state is blank.
 */
import { EMBEDDED, type PdfViewerPage, type PdfWindow, REFRESH_EVENTS } from '../pdf/viewer-page.ts';
import { normalizeToolbarMode, type ToolbarMode } from '../toolbar/modes.ts';
import { attachWhenReady, type CommandHost, type ToolbarState } from './command-host.ts';

/** About twenty seconds. */
const ATTACH_RETRIES = 400;

/** The toolbar's commands that the viewer takes as an event. */
const EVENT_OF: Readonly<Record<string, string>> = {
  download: 'download',
  print: 'print',
  prevPage: 'previouspage',
  nextPage: 'nextpage',
  zoomIn: 'zoomin',
  zoomOut: 'zoomout',
};

/**
 * The values are property names of the viewer, so one entry serves both the toggle and the check
 * whether the panel is open.
 */
const PANEL_OF: Readonly<Record<string, 'findBar' | 'sideBar'>> = { find: 'findBar', pdfSidebar: 'sideBar' };

function viewerOf(win: PdfWindow | null | undefined): PdfViewerPage | undefined {
  return win?.PDFViewerApplication;
}

export function runPdfCommand(win: PdfWindow | null | undefined, id: string, arg = ''): void {
  const viewer = viewerOf(win);
  if (!viewer) return;
  // An id in neither table must be page or zoom, or it does nothing. Zoom passes on as text, since
  // the viewer takes names such as 'page-width' as well as numbers.
  const event = EVENT_OF[id];
  const panel = PANEL_OF[id];
  if (event) viewer.eventBus.dispatch(event, { source: viewer });
  else if (panel) viewer[panel].toggle();
  else if (id === 'page') viewer.page = Number(arg);
  else if (id === 'zoom') viewer.pdfViewer.currentScaleValue = arg;
}

function pdfState(win: PdfWindow | null | undefined): ToolbarState {
  const view = viewerOf(win)?.pdfViewer;
  if (!view?.pagesCount) return { page: '', pages: 0, zoom: '', zoomLabel: '' };
  // zoom may be a name such as 'page-width', while zoomLabel is a percentage: a scale of 1.25
  // gives '125%'.
  return {
    page: String(view.currentPageNumber),
    pages: view.pagesCount,
    zoom: view.currentScaleValue,
    zoomLabel: `${Math.round(view.currentScale * 100)}%`,
  };
}

/** The command host of a PDF, which the viewer page shows in a frame. */
export function createPdfHost(getWin: () => PdfWindow | null | undefined): CommandHost {
  return {
    exec: (id, arg) => runPdfCommand(getWin(), id, arg),
    checked(id) {
      const panel = PANEL_OF[id];
      return !!panel && viewerOf(getWin())?.[panel].isOpen === true;
    },
    enabled: () => true,
    state: () => pdfState(getWin()),
    subscribe: (callback) =>
      attachWhenReady(() => {
        const bus = viewerOf(getWin())?.eventBus;
        if (!bus) return undefined;
        // The same function must be handed to off later, since the bus finds a listener by
        // identity.
        for (const event of REFRESH_EVENTS) bus.on(event, callback);
        callback();
        return () => {
          for (const event of REFRESH_EVENTS) bus.off(event, callback);
        };
      }, ATTACH_RETRIES),
  };
}

/** The viewer's own toolbar shows only where no document toolbar stands above it. */
export function applyPdfChrome(
  win: PdfWindow | null | undefined,
  mode: ToolbarMode,
  { keepNative = false }: { keepNative?: boolean } = {},
): void {
  const hides = !keepNative && normalizeToolbarMode(mode) !== 'pro';
  // The second argument sets the attribute outright instead of flipping it, so repeated calls with
  // the same mode change nothing.
  win?.document?.documentElement?.toggleAttribute(EMBEDDED, hides);
}
