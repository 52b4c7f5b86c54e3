/*
 * Builds the ribbon from a spec and keeps its tabs in step with the selection. `select` is the way
 * to another tab: it puts the tab's row into the panel, marks the tab, starts a peek if the ribbon
 * is collapsed and then folds what doesn't fit. A refresh of the page's commands leads to
 * `#followSets`, which refills the strip and may call `select` itself. `ribbonControls` is the
 * outer face and creates the one `Ribbon` when the layout first calls for it.
 */
import type { RibbonContext, RibbonControls, RibbonSpec, RibbonTab } from '../contract.ts';
import { bus } from '../core/bus.ts';
import { rafThrottle } from '../core/data.ts';
import { $, $$, h } from '../core/dom.ts';
import { onLook } from '../core/look-colors.ts';
import { store } from '../core/store.ts';
import { refresh } from '../ui/commands.ts';
import { ampHTML } from '../ui/labels.ts';
import { openMenu } from '../ui/menus.ts';
import { below, keepFocus } from '../ui/toolbar.ts';
import { ribbonControl, ribbonGroup } from './controls.ts';
import { endsPopup, FoldedGroups } from './folding.ts';
import { followSelection, toolsPanel } from './task-tools.ts';

const CHEVRON =
  '<svg width="12" height="12" viewBox="0 0 12 12" fill="none" stroke="currentColor" stroke-width="1.4" aria-hidden="true"><path d="m2.5 7.5 3.5-3.5 3.5 3.5"/></svg>';
const STORED = 'ribbonCollapsed';
/**
 * It isn't part of a spec's tabs and has no panel: pressing it opens a menu.
 */
export const FILE_TAB = { id: 'file', label: '&File' };

/**
 * Read afresh at each call, since the look can change while the page is open.
 */
export const hasRibbonLayout = (): boolean => document.documentElement.dataset.layout === 'ribbon';

function isActive({ when }: RibbonContext): boolean {
  try {
    return Boolean(when());
  } catch {
    // What the set is about may just have gone, and its tabs with it.
    return false;
  }
}

/** The commands of a page in tabs and groups. There is at most one in a page, and it stays once it is there. */
export class Ribbon {
  readonly spec: RibbonSpec;
  readonly root: HTMLElement;
  readonly quickAccess = h('div', { class: 'rb-qat', role: 'toolbar', 'aria-label': 'Quick Access Toolbar' });
  readonly strip = h('div', { class: 'rb-tabs', role: 'tablist' });
  readonly panel = h('div', { class: 'rb-panel' });
  readonly #folded = new FoldedGroups();
  /**
   * The row of each tab by id, made on first use and kept, so that its controls hold their state
   * while another tab is shown.
   */
  readonly #rows = new Map<string, HTMLElement>();
  #tab = 'home';
  /** Where the user was before the tabs of a set took over. */
  #left: string | null = null;
  /**
   * Ids of the sets that were active at the last change. It starts empty, so a set that is active
   * at the first refresh counts as new.
   */
  #active: string[] = [];
  /**
   * Set exactly while a collapsed ribbon is peeking; aborting it takes away the listener for
   * presses outside.
   */
  #peek: AbortController | null = null;

  constructor(spec: RibbonSpec, search: HTMLElement) {
    this.spec = spec;
    const pin = h('button', {
      type: 'button',
      class: 'rb-pin',
      'aria-label': 'Collapse the Ribbon (Ctrl+F1)',
      'data-tip': 'Collapse the Ribbon (Ctrl+F1)',
      html: CHEVRON,
      onclick: () => this.collapse(),
    });
    keepFocus(pin);
    this.quickAccess.append(...(spec.qat ?? []).map((item) => ribbonControl(item, spec.icons ?? {}, 'small')));
    this.root = h(
      'div',
      { class: 'ribbon' },
      h('div', { class: 'rb-bar' }, this.quickAccess, this.strip, search),
      h('div', { class: 'rb-panelwrap' }, this.panel, pin),
    );
    // The root goes into the page before `select`, because fitting the groups needs measured
    // widths.
    $('.cmdbars')?.prepend(this.root);
    this.#fillStrip();
    this.root.classList.toggle('collapsed', store.get(STORED, false));
    this.select(this.#tab);
    this.#listen();
  }

  #listen(): void {
    bus.on('ui-refresh', () => this.#followSets());
    window.addEventListener(
      'resize',
      rafThrottle(() => this.fit()),
    );
    this.panel.addEventListener('click', (event) => {
      // The timeout lets the button's own work finish first. A button that opens a menu doesn't
      // end the peek.
      if (this.#peek && endsPopup(event.target)) setTimeout(() => this.endPeek());
    });
    document.addEventListener(
      'keydown',
      (event) => {
        const isPlain = event.ctrlKey && !event.altKey && !event.shiftKey;
        // The listener stays when the look changes, so the layout is checked at each press. Other
        // looks keep the browser's own Ctrl+F1.
        if (event.key !== 'F1' || !isPlain || !hasRibbonLayout()) return;
        event.preventDefault();
        event.stopPropagation();
        this.collapse();
      },
      true,
    );
  }

  get #sets(): readonly RibbonContext[] {
    return this.spec.contextual ?? [];
  }

  #fillStrip(): void {
    const sets = this.#sets.filter(isActive).flatMap((set) => {
      const tabs = set.tabs.map((tab) => this.#tabButton(tab, set.plain ? '' : ' ctx'));
      // Tabs of a plain set stand in the strip like the ribbon's own; others are wrapped under the
      // name of their set.
      if (set.plain) return tabs;
      const name = h('span', { class: 'rb-ctx-name' }, set.set);
      return [h('div', { class: 'rb-ctx' }, name, h('div', { class: 'rb-ctx-tabs' }, tabs))];
    });
    const tabs = this.spec.tabs.map((tab) => this.#tabButton(tab));
    this.strip.replaceChildren(this.#tabButton(FILE_TAB, ' file'), ...tabs, ...sets);
    // The buttons are all new, so the current one has to be marked again.
    this.#markTab();
  }

  #tabButton({ id, label }: Pick<RibbonTab, 'id' | 'label'>, classes = ''): HTMLElement {
    const isFile = id === FILE_TAB.id;
    const button = h('button', {
      type: 'button',
      class: `rb-tab${classes}`,
      role: 'tab',
      dataset: { tab: id },
      html: ampHTML(label),
      onclick: () => (isFile ? this.openFileMenu() : this.select(id)),
      // Both clicks of a double click have selected the tab before this runs.
      ondblclick: () => !isFile && this.collapse(),
    });
    keepFocus(button);
    return button;
  }

  #markTab(): void {
    for (const button of $$('.rb-tab', this.strip)) {
      const isCurrent = button.dataset.tab === this.#tab;
      button.classList.toggle('on', isCurrent);
      button.setAttribute('aria-selected', String(isCurrent));
    }
  }

  openFileMenu(): void {
    // Closing first puts the controls of an open popup back into their group.
    this.#folded.close();
    const tab = $('.rb-tab.file', this.strip);
    if (tab) openMenu(this.spec.file(), below(tab));
  }

  select(id: string): void {
    const all = [...this.spec.tabs, ...this.#sets.flatMap(({ tabs }) => tabs)];
    // An unknown id, also the empty one, leads to the first tab.
    const tab = all.find((each) => each.id === id) ?? all[0];
    if (!tab) return;
    this.#tab = tab.id;
    // Must come before the row is exchanged, so that the popup's controls are back in their group
    // when it leaves the panel.
    this.#folded.close();
    this.panel.replaceChildren(this.#rowOf(tab));
    this.#markTab();
    // The peek comes before `fit`, which can only measure a panel that is shown.
    if (this.root.classList.contains('collapsed')) this.#startPeek();
    this.fit();
    refresh();
  }

  #rowOf({ id, groups }: RibbonTab): HTMLElement {
    const made = this.#rows.get(id);
    if (made) return made;
    // Looks at `#folded` on each press, so all rows share one popup and opening one closes the
    // other.
    const open = (group: HTMLElement, button: HTMLElement) => this.#folded.open(group, button);
    const row = h(
      'div',
      { class: 'rb-groups', role: 'tabpanel' },
      groups.map((group) => ribbonGroup(group, this.spec.icons ?? {}, open)),
    );
    this.#rows.set(id, row);
    return row;
  }

  fit(): void {
    this.#folded.fit(this.panel);
  }

  /**
   * Without an argument it toggles. The new state is stored, and any peek ends whichever way it
   * goes.
   */
  collapse(collapsed = !this.root.classList.contains('collapsed')): void {
    this.root.classList.toggle('collapsed', collapsed);
    this.endPeek();
    store.set(STORED, collapsed);
    this.fit();
  }

  /** Shows the panel of a collapsed ribbon over the document, until something else is pressed. */
  #startPeek(): void {
    this.root.classList.add('peek');
    // Going from tab to tab during a peek keeps the first listener instead of adding another.
    if (this.#peek) return;
    this.#peek = new AbortController();
    const onPress = (event: Event) => {
      const target = event.target instanceof Element ? event.target : null;
      // Menus and popups of folded groups lie outside the ribbon's element but belong to its use,
      // so a press there keeps the peek.
      if (!target?.closest('.ribbon,.menu,.rb-pop')) this.endPeek();
    };
    document.addEventListener('pointerdown', onPress, { capture: true, signal: this.#peek.signal });
  }

  /**
   * Does no harm when there is no peek, so callers needn't check.
   */
  endPeek(): void {
    this.root.classList.remove('peek');
    this.#peek?.abort();
    this.#peek = null;
  }

  /** Brings the tabs up to date with what is selected in the document. */
  #followSets(): void {
    const active = this.#sets.filter(isActive);
    const before = this.#active;
    // Refreshes come often and mostly change no set. Leaving here spares the strip, whose buttons
    // would otherwise be replaced each time.
    if (active.map(({ id }) => id).join(' ') === before.join(' ')) return;
    // Recorded before `select` below, so that a refresh it sets off finds nothing new.
    this.#active = active.map(({ id }) => id);
    this.#fillStrip();
    // Only a set that wasn't active before may take over, and only if it asks to be opened or the
    // user is on Insert. The first such set wins, with its first tab.
    const next = active.find(({ id, open }) => !before.includes(id) && (open || this.#tab === 'insert'))?.tabs[0];
    const isOwn = this.spec.tabs.some(({ id }) => id === this.#tab);
    if (next) {
      // Only the ribbon's own tabs are remembered. Going from Insert to one set and on to another
      // still leads back to Insert.
      if (isOwn) this.#left = this.#tab;
      this.select(next.id);
    } else if (!isOwn && !active.some(({ tabs }) => tabs.some(({ id }) => id === this.#tab))) {
      // The current tab went with its set. If no set has taken over yet, the empty id brings up
      // the first tab.
      this.select(this.#left ?? '');
    } else {
      this.fit();
    }
  }
}

/** `ribbonUI` of the page's `L`, which makes the ribbon as soon as the page has a look with one. */
export function ribbonControls(
  spec: () => RibbonSpec | undefined,
  searchBox: () => HTMLElement,
): RibbonControls & { readonly ribbon: Ribbon | null } {
  let ribbon: Ribbon | null = null;

  function build(): void {
    const tabs = spec();
    // `??=` keeps a ribbon that is already there, so changing looks back and forth doesn't lose
    // its state.
    if (tabs && hasRibbonLayout()) ribbon ??= new Ribbon(tabs, searchBox());
  }

  return {
    // A getter, because the ribbon may be made long after this object.
    get ribbon() {
      return ribbon;
    },
    init: () => {
      // A page without a spec isn't made to listen for looks, so a spec that appears later builds
      // nothing.
      if (!spec()) return;
      build();
      onLook(() => {
        build();
        // Another look can change the width of the controls, so what is folded has to be worked
        // out again.
        if (hasRibbonLayout()) ribbon?.fit();
        refresh();
      });
    },
    built: () => ribbon !== null,
    select: (tab) => ribbon?.select(tab),
    collapse: (collapsed) => ribbon?.collapse(collapsed),
    // This and `follow` need only the spec, so they also work in a look without a ribbon.
    toolsPanel: (set) => toolsPanel(set, spec()?.icons ?? {}),
    follow: (link) => {
      const tabs = spec();
      if (tabs) followSelection(tabs, link);
    },
  };
}
