import type { ZoomItem } from './zoom.ts';

/** An item at the left of a status bar. */
export interface Stat {
  id: string;
  text: string;
  /** What its panel says; line breaks count. */
  detail?: string;
  /** The panel asks for a page to go to. */
  jump?: boolean;
  page?: number;
  pages?: number;
  /** Gives way first in a narrow bar. */
  minor?: boolean;
  /** Shows in place of the text, which becomes the tool tip. */
  icon?: string;
}

export interface ViewButton {
  id: string;
  title: string;
  icon: string;
  on: boolean;
}

export interface ThemeItem {
  id: string;
  label: string;
}

/** What a status bar shows of a document. */
export interface BarModel {
  stats: Stat[];
  views: ViewButton[];
  menu: ZoomItem[];
  zoomLabel: string;
  zoomPct: number;
  /** The entry of `menu` that stands for the zoom. */
  zoomPick: string;
  fitTitle: string;
  showFit: true;
}
