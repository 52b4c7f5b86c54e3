/** How a sheet is printed. Lengths are in inches, as files have them. */
export interface PageSetup {
  readonly landscape: boolean;
  /** The file format's number of the paper: 1 is Letter, 9 is A4. */
  readonly paper: number;
  /** Percent; unused when the pages are fitted. */
  readonly scale: number;
  /** At most so many pages across and down; 0 is any number. */
  readonly fit: { readonly width: number; readonly height: number } | null;
  readonly margins: {
    readonly left: number;
    readonly right: number;
    readonly top: number;
    readonly bottom: number;
    readonly header: number;
    readonly footer: number;
  };
  readonly centerAcross: boolean;
  readonly centerDown: boolean;
  readonly gridLines: boolean;
  readonly headings: boolean;
  readonly overThenDown: boolean;
  readonly blackAndWhite: boolean;
  readonly firstPage: number | null;
  /** In the file's own marks, as "&CPage &P". */
  readonly header: HeaderFooter;
  readonly footer: HeaderFooter;
  /** Rows and columns that begin a new page. */
  readonly rowBreaks: readonly number[];
  readonly columnBreaks: readonly number[];
}

export interface HeaderFooter {
  readonly odd: string;
  /** Where they differ from the others. */
  readonly even?: string;
  readonly first?: string;
}

export const PAGE_SETUP: PageSetup = {
  landscape: false,
  paper: 9,
  scale: 100,
  fit: null,
  margins: { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 },
  centerAcross: false,
  centerDown: false,
  gridLines: false,
  headings: false,
  overThenDown: false,
  blackAndWhite: false,
  firstPage: null,
  header: { odd: '' },
  footer: { odd: '' },
  rowBreaks: [],
  columnBreaks: [],
};
