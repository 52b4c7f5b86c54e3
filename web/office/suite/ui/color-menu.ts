/*
 * Offers colours in two steps: a menu with theme, recent and standard swatches, and a dialog for
 * any other colour. A pick closes the menu and goes to the caller's callback, while the dialog
 * reports through its own callback once it closes. The recent colours and the theme hooks are
 * module state, shared by all menus in the page.
 */
import { h } from '../core/dom.ts';
import { hexToRgb, hslToRgb, rgbToHex, STANDARD } from '../core/color.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import type { MenuAnchor } from '../contract.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';
import { field, spin, tabs } from './fields.ts';
import { closeMenus, openMenu } from './menus.ts';
import { below } from './toolbar.ts';

/** In the order of the standard colours. */
const NAMES = `
  Black, Brown, Olive Green, Dark Green, Dark Teal, Dark Blue, Indigo, Gray-80%,
  Dark Red, Orange, Dark Yellow, Green, Teal, Blue, Blue-Gray, Gray-50%,
  Red, Light Orange, Lime, Sea Green, Aqua, Light Blue, Violet, Gray-40%,
  Pink, Gold, Yellow, Bright Green, Turquoise, Sky Blue, Plum, Gray-25%,
  Rose, Tan, Light Yellow, Light Green, Light Turquoise, Pale Blue, Lavender, White
`
  .trim()
  .split(/,\s*/);
const MOST_RECENT = 8;

/** A colour of the document's theme. What is picked is the reference, so that it follows the theme. */
export interface SchemeColor {
  hex: string;
  tip?: string;
  /**
   * Handed to the caller as it is when the swatch is picked; hex only paints the swatch.
   */
  ref: unknown;
}

/** Set by an app whose documents have themes. */
export const scheme: {
  /**
   * While this is null, menus have no theme row and fall back to the standard grid.
   */
  schemeColors: ((design: unknown) => SchemeColor[]) | null;
  currentDesign: (() => unknown) | null;
} = { schemeColors: null, currentDesign: null };

export interface ColorMenuOptions {
  design?: unknown;
  /** Show the theme's colours. */
  scheme?: boolean;
  /**
   * 'fill' and 'line' add a choice for none, 'font' adds Automatic, and 'plain' brings the
   * standard grid even beside theme colours.
   */
  mode?: 'fill' | 'line' | 'font' | 'plain';
  automatic?: boolean;
  /** Show the standard colours beside the theme's. */
  grid?: boolean;
  effects?: boolean;
}

/** A colour as text, `{ none: true }`, `{ auto: true }`, `{ effects: true }`, or the reference of a theme's colour. */
export type ColorPick = unknown;

/**
 * Newest first, without duplicates, and gone when the page is reloaded.
 */
let recentColors: string[] = [];

/**
 * A colour used again moves to the front instead of appearing twice; a ninth pushes out the
 * oldest. Values are compared as written, so case matters. Anything that is not a hex text is
 * ignored.
 */
export function addRecentColor(hex: string): void {
  if (!hex.startsWith('#')) return;
  recentColors = [hex, ...recentColors.filter((other) => other !== hex)].slice(0, MOST_RECENT);
}

export function colorName(hex: string): string {
  const upper = hex.toUpperCase();
  // An unknown colour gives index -1, hence no name, and its hex text is shown instead.
  const name = NAMES[STANDARD.indexOf(upper)];
  return name ? t(name) : upper;
}

function swatch(hex: string, name: string, onPick: () => void, tip?: string): HTMLElement {
  return h('button', {
    type: 'button',
    class: 'cp-sw',
    style: { background: hex },
    translate: 'no',
    'aria-label': name,
    'data-tip': tip,
    onclick: onPick,
  });
}

export function colorMenu(
  anchor: HTMLElement | { left: number; bottom: number },
  options: ColorMenuOptions,
  onPick: (pick: ColorPick) => void,
): void {
  const { mode, effects } = options;
  // Makes a click handler. The menu closes before the callback runs, so whatever the callback
  // opens or focuses is not closed along with it.
  const pick = (value: ColorPick) => () => {
    closeMenus();
    onPick(value);
  };
  const wide = (label: string, run: () => void) =>
    h('button', { type: 'button', class: 'cp-wide', onclick: run }, label);
  const line = () => h('div', { class: 'cp-sep' });
  // Leaving the option out means yes; only false hides the theme's colours.
  const colors = (options.scheme ?? true) ? scheme.schemeColors : null;
  const panel = h('div', { class: 'color-panel' });

  if (mode === 'fill') panel.append(wide('No Fill', pick({ none: true })));
  if (mode === 'line') panel.append(wide('No Line', pick({ none: true })));
  if (mode === 'font' || options.automatic) panel.append(wide('Automatic', pick({ auto: true })));
  panel.append(line());
  if (colors) {
    const entries = colors(options.design ?? scheme.currentDesign?.());
    const swatches = entries.map(({ hex, tip, ref }) => swatch(hex, tip ?? String(ref), pick(ref), tip));
    panel.append(h('div', { class: 'cp-row' }, swatches));
  }
  if (recentColors.length > 0) {
    // Picking a recent colour does not change the order of the list.
    const swatches = recentColors.map((hex) => swatch(hex, hex, pick(hex)));
    panel.append(line(), h('div', { class: 'cp-row' }, swatches));
  }
  if (mode === 'plain' || options.grid || !colors) {
    if (colors) panel.append(line());
    const swatches = STANDARD.map((hex) => {
      // Standard colours are remembered as recent; theme colours are not, since their pick is a
      // reference and not a hex text.
      const choose = () => {
        addRecentColor(hex);
        pick(hex)();
      };
      return swatch(hex, colorName(hex), choose, colorName(hex));
    });
    panel.append(h('div', { class: 'cp-grid' }, swatches));
  }
  const more = mode === 'fill' ? 'More Fill Colors...' : mode === 'line' ? 'More Line Colors...' : 'More Colors...';
  // Null means the dialog was left, so the caller hears nothing and its colour stays.
  const choose = (hex: string | null) => {
    if (!hex) return;
    addRecentColor(hex);
    onPick(hex);
  };
  const openMore = () => {
    closeMenus();
    moreColors(null, choose);
  };
  panel.append(line(), wide(more, openMore));
  if (effects) {
    panel.append(wide(mode === 'line' ? 'Patterned Lines...' : 'Fill Effects...', pick({ effects: true })));
  }
  panel.addEventListener('keydown', (event) => moveAmongSwatches(event, panel));
  const place: MenuAnchor = anchor instanceof HTMLElement ? below(anchor) : anchor;
  openMenu([{ custom: () => panel }], place, { cls: 'color-menu' });
}

/** The arrows walk the swatches as they lie on the screen. */
function moveAmongSwatches(event: KeyboardEvent, panel: HTMLElement): void {
  // Up and down step by eight, the width of a row of standard colours: from the button at index 3,
  // down goes to index 11. The wide buttons count as stops too.
  const by = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 8, ArrowUp: -8 }[event.key];
  if (by === undefined) return;
  const stops = [...panel.querySelectorAll<HTMLElement>('button')];
  const at = stops.indexOf(document.activeElement as HTMLElement);
  // At either end the focus stays put instead of wrapping around. When no button has the focus,
  // `at` is -1 and the right arrow lands on the first.
  stops[clamp(at + by, 0, stops.length - 1)]?.focus();
  event.preventDefault();
  event.stopPropagation();
}

/** 127 colours in a honeycomb: hues around it, pale above and dark below. */
function honeycomb(): string[][] {
  return Array.from({ length: 13 }, (_, r) => {
    // Rows grow from 7 cells to 13 in the middle one and shrink back to 7.
    const n = r < 7 ? 7 + r : 19 - r;
    // The distance from the middle row, 0 to 1. Lightness runs from 0.85 at the top through 0.5 to
    // 0.25 at the bottom, and saturation falls from 1 to 0.6 at both edges.
    const k = Math.abs(r - 6) / 6;
    const lightness = clamp(r < 6 ? 0.5 + 0.35 * k : 0.5 - 0.25 * k, 0.1, 0.92);
    return Array.from({ length: n }, (_cell, c) => {
      // Each row spreads its cells evenly over the whole circle and starts 23 degrees further on
      // than the row above.
      const hue = ((c / n) * 360 + r * 23) % 360;
      return rgbToHex(...hslToRgb(hue / 360, 1 - 0.4 * k, lightness));
    });
  });
}

/** Lets the user choose any colour. `done` gets it, or null when the dialog was left. */
export function moreColors(current: string | null, done: (hex: string | null) => void): void {
  const start = current?.startsWith('#') ? current : '#3366FF';
  let chosen = start;

  const native = h('input', { type: 'color', 'aria-label': 'Pick:' });
  const hexField = h('input', { type: 'text', id: 'cp-hex', maxlength: 7, spellcheck: 'false' });
  const channels = [0, 1, 2].map((i) =>
    spin({ value: hexToRgb(start)[i] ?? 0, min: 0, max: 255, dec: 0, onChange: () => fromChannels() }),
  );
  const sample = h('div', { class: 'cp-sample' });

  // Every way of choosing ends here, which keeps the sample, the hex field, the native picker and
  // the channels on the same colour. The result is kept in upper case.
  function show(hex: string): void {
    chosen = hex.toUpperCase();
    sample.style.background = chosen;
    hexField.value = chosen;
    native.value = chosen.toLowerCase();
    for (const [i, value] of hexToRgb(chosen).entries()) channels[i]?.set(value);
  }
  function fromChannels(): void {
    const [r = 0, g = 0, b = 0] = channels.map((channel) => channel.get());
    show(rgbToHex(r, g, b));
  }
  const cell = (hex: string) => swatch(hex, hex, () => show(hex));

  native.addEventListener('input', () => show(native.value));
  hexField.addEventListener('input', () => {
    // Half-typed text is left alone: "36f" changes nothing, while "ff8000" becomes #FF8000. The
    // leading # is optional.
    const digits = /^#?([\da-f]{6})$/i.exec(hexField.value.trim())?.[1];
    if (digits) show(`#${digits}`);
  });
  show(start);

  const rows = honeycomb().map((row) => h('div', { class: 'cp-hexrow' }, row.map(cell)));
  // Sixteen levels from black to white in steps of 17.
  const greys = Array.from({ length: 16 }, (_, i) => Math.round((255 * i) / 15)).map((level) =>
    cell(rgbToHex(level, level, level)),
  );
  const [red, green, blue] = channels;
  const standard = h(
    'div',
    null,
    h('p', null, 'Colors:'),
    h('div', { class: 'cp-honey' }, rows),
    h('div', { class: 'cp-greys' }, greys),
  );
  const custom = h('div', null, field('Pick:', native));
  if (red && green && blue) custom.append(field('&Red:', red), field('&Green:', green), field('&Blue:', blue));
  custom.append(field('He&x:', hexField));
  const samples = h(
    'div',
    { class: 'cp-samples' },
    h('span', null, 'New color'),
    sample,
    h('div', { class: 'cp-sample', style: { background: start } }),
    h('span', null, 'Current'),
  );
  const pages = tabs([
    { label: 'Standard', body: standard },
    { label: 'Custom', body: custom },
  ]);
  // Set by OK alone, so any other way of closing reports null, even after a colour was tried out.
  let accepted: string | null = null;
  const accept = () => {
    accepted = chosen;
  };
  dialog({
    title: 'Colors',
    width: 440,
    body: h('div', { class: 'cp-more' }, pages, samples),
    buttons: [{ label: 'OK', primary: true, onClick: accept }, { label: 'Cancel' }],
    onClose: () => done(accepted),
  });
}
