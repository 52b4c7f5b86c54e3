/*
 * Assembles SVG icons as finished strings when the module loads. Small helpers return bare shape
 * markup, the shapes are joined by plain concatenation, and `lineIcon` wraps the result in a root
 * that sets size, stroke and an empty fill. Shapes inherit these, so one that must be solid has to
 * say so itself. Persona icons start from the shoulders that `person` draws and add a head and a
 * trade.
 */
import { lineIcon } from './svg.ts';

/**
 * Reverses both root settings, fill and stroke. With the inherited stroke of 1.8 the disc would
 * grow by 0.9 on every side, so `r` is its true radius only without one.
 */
const dot = (x: number, y: number, r = 1.6) =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="currentColor" stroke="none"/>`;

const path = (d: string) => `<path d="${d}"/>`;

/**
 * Spans x 4 to 20 and y 2 to 22, with the fold ending at y 8. The symbols put on it stay between y
 * 11.5 and 18.5, clear of the fold.
 */
const SHEET = path('M14 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8zM14 2v5a1 1 0 0 0 1 1h5');

/** A person, whose trade is drawn on head and chest. */
const person = (trade: string) => lineIcon(path('M4 21.5a8 8 0 0 1 16 0') + trade);

/**
 * Same centre line and radius as `FACE`, which keeps just the half below y 8. Headgear can
 * therefore replace the upper half without moving the chin.
 */
const HEAD = '<circle cx="12" cy="8" r="4.5"/>';
/** The head below something that is worn. */
const FACE = path('M7.5 8a4.5 4.5 0 0 0 9 0');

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
  actualSize: lineIcon(
    `<rect x="3" y="5" width="18" height="14" rx="2"/>${path('M8 9.5v5M16 9.5v5')}${dot(12, 10.4, 1)}${dot(12, 13.6, 1)}`,
  ),
  laser: lineIcon(path('m3.5 17.5 3 3 6.5-6.5-3-3zM13.5 10.5l2-2M18.5 2v1M22 5.5h-1M21 3l-.7.7') + dot(18.2, 5.8)),
  personaAdvisor: person(HEAD + path('M9.5 7.8h.01M14.5 7.8h.01M10.3 10c1 .8 2.4.8 3.4 0')),
  personaExpert: person(FACE + path('m4 6 8-3.5L20 6l-8 3.2zM20 6v4')),
  personaAnalyst: person(HEAD + path('M9 21.5v-2M12 21.5V17M15 21.5v-3')),
  personaDesigner: person(FACE + path('M6.5 8c-.8-3.5 2-5.5 5.5-5.5S18.5 4.5 17.5 8zM12 2.500V1.5')),
  personaArchitect: person(FACE + path('M5.5 8h13M7.5 8a4.5 4.5 0 0 1 9 0M12 3.500V6')),
  personaPm: person(HEAD + path('m10.8 13.6 1.2 1.6 1.2-1.600M12 15.200l-1.3 4 1.3 2.3 1.3-2.300z')),
  personaWriter: person(HEAD + path('m9 21.5.5-2.2 4.5-4 1.6 1.7-4.5 4z')),
  personaReviewer: person(HEAD + path('m9 18 2.2 2.200L15.2 16')),
  personaResearcher: person(HEAD + '<circle cx="13.8" cy="8" r="1.9"/>' + path('m15.2 9.4 3.8 3.8')),
  personaCustom: person(HEAD + path('M12 15.800v4.400M9.8 18h4.4')),
  winClose: lineIcon(path('m6 6 12 12M18 6 6 18')),
  winMinimize: lineIcon(path('M6 12h12')),
  winMaximize: lineIcon('<rect x="5.5" y="5.5" width="13" height="13" rx="2"/>'),
  winRestore: lineIcon(`<rect x="5" y="8.5" width="10.5" height="10.5" rx="2"/>${path('M9 5h7a3 3 0 0 1 3 3v7')}`),
  winMinimizeOthers: lineIcon(`<rect x="5" y="4" width="14" height="11" rx="2"/>${path('M3 20h5M16 20h5')}`),
  winTwoThirds: lineIcon(
    '<rect x="3" y="4" width="18" height="16" rx="2"/><rect x="7.5" y="8.5" width="9" height="7" rx="1"/>',
  ),
};
