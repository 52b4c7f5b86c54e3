import { clamp } from '../../../src/common/clamp.ts';
import type { ContextMenu, MenuItem, MenuRow } from '../records/menu.ts';
import { store } from '../store.ts';
import { normalizeMenuItems } from './rows.ts';

const MARGIN = 8;
const GAP_BELOW_TABS = 2;
const GAP_ABOVE_LINE = 6;
const MIN_HEIGHT_BELOW_TABS = 120;

/** Sizes to place the menu by until it has been drawn and can be measured. */
const GUESS = { row: 34, separator: 9, width: 202, anchoredWidth: 190 };

const TAB_STRIP = '.doc-tabs, .win-pick-tabs, .np-tabs, .t-center-tabs';
const TAB = '.doc-tab, .win-pick-tab, .np-tab';

/** A mouse event, or as much of one as a button makes up to say where its menu goes. */
export type MenuTrigger = Partial<
  Pick<MouseEvent, 'clientX' | 'clientY' | 'target' | 'preventDefault' | 'stopPropagation' | 'composedPath'>
> & { anchorRight?: number };

export interface MenuOptions {
  /** Keeps the menu's right edge at this x. */
  anchorRight?: number;
  maxHeight?: number;
  /** Opens the menu upwards from this y, with its left edge at `x`. */
  above?: number;
  x?: number;
}

/** Opens the shell's one context menu in place of any other. With nothing to show it does nothing. */
export function openCtxMenu(
  event: MenuTrigger | null | undefined,
  items: readonly MenuItem[],
  options: MenuOptions = {},
): void {
  event?.preventDefault?.();
  event?.stopPropagation?.();
  const rows = normalizeMenuItems(items);
  if (rows.length === 0) return;
  store.ctxMenu = placeByGuess(event ?? {}, rows, options);
  clampCtxMenu();
}

export function closeCtxMenu(): void {
  store.ctxMenu = null;
}

function placeByGuess(event: MenuTrigger, items: MenuRow[], options: MenuOptions): ContextMenu {
  const target = event.target instanceof Element ? event.target : null;
  const strip = target?.closest(TAB_STRIP)?.getBoundingClientRect();
  const tab = target?.closest(TAB)?.getBoundingClientRect();
  const above = strip ? undefined : finite(options.above);
  const anchorRight = tab ? 0 : positive(options.anchorRight ?? event.anchorRight);

  const maxHeight = heightLimit(options, strip);
  const cap = maxHeight || innerHeight - 2 * MARGIN;
  const height = items.reduce((sum, row) => sum + (row.sep ? GUESS.separator : GUESS.row), 0);

  const pointer = { x: event.clientX ?? 0, y: event.clientY ?? 0 };
  const start =
    above === undefined ? pointer : { x: finite(options.x) ?? pointer.x, y: above - height - GAP_ABOVE_LINE };
  const { minX, maxR } = horizontalBounds(event);
  const x = anchorRight
    ? Math.min(anchorRight, maxR) - GUESS.anchoredWidth
    : Math.min(tab?.left ?? start.x, maxR - GUESS.width);
  const y = Math.min(strip ? strip.bottom + GAP_BELOW_TABS : start.y, innerHeight - Math.min(height, cap) - 2 * MARGIN);

  return {
    x: Math.max(minX, x),
    y: Math.max(MARGIN, y),
    items,
    openSub: -1,
    subFlip: false,
    subDy: 0,
    anchorRight,
    maxHeight,
    scroll: maxHeight > 0 && height > cap,
    above: above ?? 0,
    minX,
    maxR,
  };
}

function heightLimit(options: MenuOptions, strip: DOMRect | undefined): number {
  const asked = positive(options.maxHeight);
  if (asked) return Math.min(asked, innerHeight - 2 * MARGIN);
  // A long list of tabs scrolls below their strip instead of moving up over it.
  return strip ? Math.max(MIN_HEIGHT_BELOW_TABS, innerHeight - strip.bottom - GAP_BELOW_TABS - MARGIN) : 0;
}

/** A menu stays inside the window that it was opened from. */
function horizontalBounds(event: MenuTrigger): Pick<ContextMenu, 'minX' | 'maxR'> {
  const elements = (event.composedPath?.() ?? []).filter((node) => node instanceof Element);
  const frame = elements.find((element) => element.classList.contains('window'))?.getBoundingClientRect();
  return {
    minX: Math.max(0, frame?.left ?? 0) + MARGIN,
    maxR: Math.min(innerWidth, frame?.right ?? innerWidth) - MARGIN,
  };
}

/** Places the menu again by its real size, once it has been drawn. */
export function clampCtxMenu(): void {
  adjustOnceDrawn('.ctx-menu', (menu, element) => {
    const box = element.getBoundingClientRect();
    const limit = menu.maxHeight || innerHeight - 2 * MARGIN;
    const height = Math.min(box.height, limit);
    const left = menu.anchorRight ? menu.anchorRight - box.width : menu.x;
    const top = menu.above ? menu.above - height - GAP_ABOVE_LINE : Math.min(menu.y, innerHeight - height - MARGIN);
    return {
      x: clamp(left, menu.minX, menu.maxR - box.width),
      y: Math.max(MARGIN, top),
      scroll: element.scrollHeight > limit,
    };
  });
}

/** Keeps the open submenu on screen, once it has been drawn. */
export function placeCtxSub(): void {
  adjustOnceDrawn('.ctx-menu .cm-sub', (menu, element) => {
    const box = element.getBoundingClientRect();
    return {
      subFlip: box.right + MARGIN > innerWidth && box.width + MARGIN < box.left,
      subDy: Math.min(0, innerHeight - MARGIN - box.bottom + menu.subDy),
    };
  });
}

function adjustOnceDrawn(selector: string, measure: (menu: ContextMenu, element: Element) => Partial<ContextMenu>) {
  requestAnimationFrame(() => {
    const menu = store.ctxMenu;
    const element = document.querySelector(selector);
    if (!menu || !element) return;
    const changes = measure(menu, element);
    // An unchanged menu is left alone, or drawing and measuring could chase each other for ever.
    const moved = Object.entries(changes).some(([field, value]) => Reflect.get(menu, field) !== value);
    if (moved) store.ctxMenu = { ...menu, ...changes };
  });
}

function finite(value: number | undefined): number | undefined {
  return Number.isFinite(value) ? value : undefined;
}

function positive(value: number | undefined): number {
  return Math.max(0, finite(value) ?? 0);
}
