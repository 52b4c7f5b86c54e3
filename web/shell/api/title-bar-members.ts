import { type MenuSpec, normalizeMenus } from '../../core/keys/app-menus.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { windowEl } from '../../core/windows/elements.ts';
import { nextTitleSearchCenter } from '../../widgets/title-search.ts';
import { type ListSpec, present, text } from './declarations.ts';
import * as declared from './title-bar-specs.ts';

type Removable<Spec> = Spec | null | undefined;

/** Each setter replaces what it set before, and null removes it. The window frame draws the result. */
export function titleBarMembers(win: WindowRecord) {
  return {
    setTitle(title: string): void {
      win.title = title;
      win.titleFromMeta = false;
    },
    setSub(subtitle: string, hoverText?: string): void {
      win.sub = subtitle;
      win.subTitle = text(hoverText);
    },
    setStatus(spec: Removable<declared.StatusSpec>): void {
      win.status = spec ? declared.status(spec) : null;
    },
    setSubSelect(spec: Removable<declared.ModelSelectSpec>): void {
      win.subSelect = spec ? declared.modelSelect(spec) : null;
      if (!spec) win.subSelectOpen = false;
    },
    setSubPlan(spec: Removable<declared.PlanBadgeSpec>): void {
      win.subPlan = spec ? declared.planBadge(spec) : null;
    },
    /** The menus of the menu bar. The accelerators of their items work while the window has the focus. */
    setMenu(menus: ListSpec<MenuSpec>): void {
      win.menus = normalizeMenus(menus);
    },
    /** The app's entries in the title bar's "⋯" menu. */
    setTitleMenu(items: ListSpec<declared.TitleMenuSpec>): void {
      win.titleMenu = present(items).map(declared.titleMenuEntry);
    },
    setTitleActions(items: ListSpec<declared.TitleActionSpec>): void {
      win.titleActions = present(items).map(declared.titleAction);
    },
    /** False in the Windows style, where an app draws its tabs itself. */
    titleTabsOn: () => store.osStyle !== 'windows',
    setTitleTabs(spec: Removable<declared.TitleTabsSpec>): void {
      win.tabsCfg = spec ? declared.titleTabs(spec) : null;
    },
    setTitleSearch(spec: Removable<declared.TitleSearchSpec>): void {
      win.titleSearch = spec ? declared.titleSearch(spec) : null;
      if (!spec) win.titleSearchOpen = false;
    },
    focusTitleSearch(options: { center?: boolean } = {}): void {
      if (!win.titleSearch) return;
      win.titleSearchCenter = nextTitleSearchCenter(win.titleSearchOpen, win.titleSearchCenter === true, options);
      win.titleSearchOpen = true;
      // A popover that is only opening now focuses its input itself.
      const input = windowEl(win)?.querySelector<HTMLInputElement>('input.t-search-input');
      input?.focus();
      input?.select();
    },
  };
}
