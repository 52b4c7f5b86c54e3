/*
 * Builds the reactive record of a window from its options, its app's list entry and built-in
 * defaults, in that order of preference for size and title. It raises the shared `zTop` but does
 * not add the record to `store.windows`; that is left to the caller.
 */
import { reactive } from 'vue';
import { appGlyph, appIconFromRemote, FALLBACK_EMOJI, isSystemOsApp } from '../apps/catalogue.ts';
import type { Size, WindowOptions, WindowRecord } from '../records/window.ts';
import { findApp, store } from '../store.ts';
import { appDisplayTitle } from '../titles.ts';
import { windowViewport } from './desktop-area.ts';
import { cascadeRect } from './geometry.ts';

const DEFAULT_SIZE: Size = { width: 560, height: 480 };

let windowCount = 0;

/** The record of a new window, in front of all others. */
export function createWindowRecord(appId: string, options: WindowOptions): WindowRecord {
  // Only ever counts up, so an id is not reused after its window closes. The same number goes into
  // the cascade position.
  const nth = ++windowCount;
  const app = findApp(appId);
  const icon = appIconFromRemote(app);
  // Width and height fall back separately: options with only a width of 800, for an app without a
  // size, give 800 × 480.
  const size = {
    width: options.size?.width ?? app?.window?.width ?? DEFAULT_SIZE.width,
    height: options.size?.height ?? app?.window?.height ?? DEFAULT_SIZE.height,
  };

  const record: WindowRecord = {
    id: `w${nth}`,
    appId,
    remote: true,
    system: isSystemOsApp(appId),
    options,

    ...cascadeRect(size, windowViewport(), nth),
    z: ++store.zTop,
    minimized: false,
    layout: null,
    prevRect: null,
    restored: false,
    layoutHolds: 0,

    title: options.title || appDisplayTitle(app) || appId,
    titleFromMeta: !options.title,
    icon: icon.emoji || FALLBACK_EMOJI,
    logoUrl: icon.logoUrl,
    ...appGlyph(appId, icon),
    sub: '',
    subTitle: '',
    subSelect: null,
    subSelectOpen: false,
    subPlan: null,
    status: null,
    tabsCfg: null,
    // A getter, so the tabs follow a later change of `osStyle` or `tabsCfg`; a copied value would
    // not.
    get titleTabs() {
      return store.osStyle === 'windows' ? null : this.tabsCfg;
    },
    menus: [],
    titleMenu: [],
    titleMenuOpen: false,
    titleActions: [],
    titleSearch: null,
    titleSearchOpen: false,

    pickChatOpen: false,
    pickChatWide: false,
    dashOn: false,
    pickInspect: false,
    pickInspecting: false,
    pickReveal: null,
    pickContext: null,
    pickOnPick: null,
    pickInspectOnStop: null,

    appError: null,
    shortcuts: new Map(),
    cleanup: null,
  };
  // Callers must change the window through this proxy, as Vue does not notice writes to the plain
  // record.
  return reactive(record);
}
