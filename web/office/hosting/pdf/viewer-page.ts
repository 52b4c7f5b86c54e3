/** What the PDF viewer page offers to the page around it, as `PDFViewerApplication` of its window. */
export interface PdfViewerPage {
  readonly initializedPromise: Promise<void>;
  /** Tells of "documenterror", and of all that the status bar and the toolbar show. Takes the viewer's commands. */
  readonly eventBus: {
    on: (name: string, listener: (event: unknown) => void) => void;
    off: (name: string, listener: (event: unknown) => void) => void;
    dispatch: (name: string, data: object) => void;
  };
  readonly pdfLoadingTask?: { promise: Promise<unknown> };
  readonly pdfViewer: {
    readonly currentPageNumber: number;
    readonly pagesCount: number;
    /** 1 is 100 %. */
    readonly currentScale: number;
    /** A ratio, or the name of a fit. */
    currentScaleValue: string;
    /** 0 for single pages, 1 for two side by side. */
    spreadMode: number;
    getPageView: (index: number) => { viewport?: { viewBox: readonly number[] } } | undefined;
  };
  /** Counts from 1. */
  page: number;
  readonly findBar: PdfPanel;
  readonly sideBar: PdfPanel;
}

export interface PdfPanel {
  readonly isOpen: boolean;
  toggle: () => void;
}

export type PdfWindow = Window & { PDFViewerApplication?: PdfViewerPage };

/** After these, what the viewer shows of itself may be another. */
export const REFRESH_EVENTS = [
  'pagesinit',
  'pagesloaded',
  'pagechanging',
  'scalechanging',
  'spreadmodechanged',
  'panelchanged',
];

/** Stands on the viewer's root element while the page around it has the toolbar. */
export const EMBEDDED = 'data-embedded';

/** The shell's design tokens that the viewer uses, each as `--v-` and its name. */
export const PDF_TOKENS = [
  'font',
  'fg',
  'fg-dim',
  'fg-faint',
  'accent',
  'accent-text',
  'accent-soft',
  'on-accent',
  'bg-2',
  'bg-hover',
  'bg-strong',
  'bg-input',
  'surface-page',
  'surface-panel',
  'line',
  'line-strong',
  'mask',
  'shadow-1',
  'shadow-2',
  'danger',
  'scrollbar',
];
