import { inLanguage } from '../../markdown/texts.ts';

export interface ZoomItem {
  id: string;
  label: string;
  /** Neighbours of one group stand together in the menu. */
  group?: string;
  kbd?: string;
}

const PRESETS = [200, 150, 100, 75, 50];
const MIN = 10;
const MAX = 500;

/** How a kind of document names a preset, and the fits that it offers besides. */
const FORMATS: Readonly<Record<string, { idOf: (percent: number) => string; width?: string; page?: string }>> = {
  word: { idOf: (percent) => `${percent}%`, width: 'page width', page: 'whole page' },
  xlsx: { idOf: String },
  pptx: { idOf: ratioText },
  pdf: { idOf: ratioText, width: 'page-width', page: 'page-fit' },
  md: { idOf: ratioText, width: 'width', page: 'page' },
};

function ratioText(percent: number): string {
  return String(percent / 100);
}

/** The zoom menu of a kind of document; Markdown's for a kind that isn't known. */
export function zoomMenu(format: string): ZoomItem[] {
  const { idOf, width, page } = FORMATS[format] ?? { ...FORMATS.md, idOf: ratioText };
  const menu: ZoomItem[] = PRESETS.map((percent) => ({ id: idOf(percent), label: `${percent}%`, group: 'percent' }));
  if (width) menu.push({ id: width, label: inLanguage('适应页宽', 'Page width'), group: 'fit' });
  if (page) menu.push({ id: page, label: inLanguage('整页', 'Whole page'), group: 'fit' });
  return menu;
}

/** The menu's entry for a percentage where ratios name the entries; empty for none. */
export function presetPick(percent: number): string {
  return PRESETS.includes(percent) ? ratioText(percent) : '';
}

export type ZoomChoice = { pct: number } | { id: string };

/** Reads what the status bar's `zoom` event tells: a percentage, or an entry of the menu. */
export function parseZoomId(id: unknown): ZoomChoice | null {
  if (typeof id !== 'string' || !id) return null;
  if (!id.startsWith('pct:')) return { id };
  const pct = Number(id.slice(4));
  return pct > 0 && Number.isFinite(pct) ? { pct } : null;
}

/** The whole percentage that a user typed; nothing for what is none, or out of reach. */
export function customZoom(text: string): number | null {
  const percent = Math.round(Number(text.replace(/[%％]\s*$/, '')));
  return percent >= MIN && percent <= MAX ? percent : null;
}

export function pctFromLabel(label: string): number {
  return Number.parseFloat(label) || 100;
}

/** The slider has 100 % in its middle. Equal ways change the zoom by equal factors, on either side. */
export function sliderPosition(percent: number): number {
  const zoom = Math.min(MAX, Math.max(MIN, percent || 100));
  return zoom < 100
    ? Math.log(zoom / MIN) / Math.log(100 / MIN) / 2
    : 0.5 + Math.log(zoom / 100) / Math.log(MAX / 100) / 2;
}

export function sliderPercent(position: number): number {
  const percent = position < 0.5 ? MIN * (100 / MIN) ** (position * 2) : 100 * (MAX / 100) ** (position * 2 - 1);
  return Math.round(percent);
}
