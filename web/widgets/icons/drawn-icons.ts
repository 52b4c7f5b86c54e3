import { lineIcon } from './svg.ts';

const dot = (x: number, y: number, r = 1.6) =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="currentColor" stroke="none"/>`;

const path = (d: string) => `<path d="${d}"/>`;

const SHEET = path('M14 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8zM14 2v5a1 1 0 0 0 1 1h5');

/** Line icons of our own, where the stock set has none that fits. */
export const DRAWN_ICONS = {
  dots: lineIcon(dot(12, 5) + dot(12, 12) + dot(12, 19)),
  dotsH: lineIcon(dot(5, 12) + dot(12, 12) + dot(19, 12)),
  rec: lineIcon(`<circle cx="12" cy="12" r="9"/>${dot(12, 12, 4.5)}`),
  stop: lineIcon('<rect x="6" y="6" width="12" height="12" rx="2.5" fill="currentColor"/>'),
  fileMd: lineIcon(SHEET + path('M8.5 18v-6l3.5 3.6 3.5-3.6v6')),
  filePdf: lineIcon(SHEET + path('M10 18.5v-7h2.5a2.2 2.2 0 0 1 0 4.4H10')),
  mivo: lineIcon(
    path('M5.5 7h13l1.3 11.8a2 2 0 0 1-2 2.2H6.2a2 2 0 0 1-2-2.2zM9 7V6a3 3 0 0 1 6 0v1M9 17v-5l3 3 3-3v5'),
  ),
  winClose: lineIcon(path('m6 6 12 12M18 6 6 18')),
  winMinimize: lineIcon(path('M6 12h12')),
  winMaximize: lineIcon('<rect x="5.5" y="5.5" width="13" height="13" rx="2"/>'),
  winRestore: lineIcon(`<rect x="5" y="8.5" width="10.5" height="10.5" rx="2"/>${path('M9 5h7a3 3 0 0 1 3 3v7')}`),
  winMinimizeOthers: lineIcon(`<rect x="5" y="4" width="14" height="11" rx="2"/>${path('M3 20h5M16 20h5')}`),
  winTwoThirds: lineIcon(
    '<rect x="3" y="4" width="18" height="16" rx="2"/><rect x="7.5" y="8.5" width="9" height="7" rx="1"/>',
  ),
};
