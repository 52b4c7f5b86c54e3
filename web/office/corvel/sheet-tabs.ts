/*
 * Draws a button for every visible sheet and one for adding a sheet, and redraws them when the
 * workspace reports something other than a new selection. Rendering replaces all tabs, so they
 * keep nothing between two renders, and focus has to be carried over by hand. The index that a tab
 * hands to show(), drag() and move() is the sheet's place in `wb.sheets`, with hidden sheets
 * counted.
 */
import { h } from '../suite/core/dom.ts';
import { cmds, exec } from '../suite/ui/commands.ts';
import { drag } from '../suite/ui/drag.ts';
import { contextMenu } from '../suite/ui/menus.ts';
import type { MenuEntry } from '../suite/contract.ts';
import { hexOf } from './model/colors.ts';
import type { Workspace } from './workspace.ts';

/** The row of sheets under the grid. */
export class SheetTabs {
  private readonly workspace: Workspace;
  private readonly list = h('div', { class: 'sheet-tabs', role: 'tablist', 'aria-label': 'Sheets' });
  /** What a right click on a sheet offers. */
  menu: () => MenuEntry[] = () => [];
  /** Asked before another sheet shows. */
  mayLeave: () => boolean = () => true;
  /** Puts a sheet in the place of another. */
  move: (from: number, to: number) => void = () => {};

  constructor(element: HTMLElement, workspace: Workspace) {
    this.workspace = workspace;
    const add = h('button', {
      type: 'button',
      class: 'sheet-add',
      'aria-label': 'New sheet',
      'data-tip': 'New sheet',
      text: '+',
      onclick: () => exec('insertSheet'),
    });
    element.append(this.list, add);
    // Selection events are frequent and leave the tabs as they are, so they skip the redraw. The
    // add button is checked at each event all the same.
    workspace.on((event) => {
      if (event !== 'selection') this.render();
      add.hidden = workspace.readOnly || workspace.wb.isLocked || !cmds.insertSheet;
    });
    // The listener sits on the list because the tabs themselves are replaced by render().
    this.list.addEventListener('keydown', (event) => {
      const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
      if (by === undefined) return;
      event.preventDefault();
      const tabs = [...this.list.querySelectorAll<HTMLElement>('.sheet-tab')];
      // Beyond either end there is no tab, and the click is skipped. A click may lead to render(),
      // which throws `next` away, so the selected tab is looked up again to get the focus. That
      // also holds when mayLeave() refuses and the old sheet stays.
      const next = tabs[tabs.indexOf(document.activeElement as HTMLElement) + by];
      next?.click();
      this.list.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
    });
  }

  /**
   * False means that the sheet shown has not changed; the right click then opens no menu.
   */
  private show(i: number): boolean {
    if (!this.mayLeave()) return false;
    this.workspace.activate(i);
    return true;
  }

  /** A tab that is dragged shows where it will be. */
  private drag(press: PointerEvent, from: number): void {
    if (this.workspace.readOnly || this.workspace.wb.isLocked) return;
    const tab = press.currentTarget as HTMLElement;
    // Turns the position of a tab into the index of its sheet: visible, hidden, visible gives [0,
    // 2].
    const places = this.workspace.wb.sheets.flatMap(({ state }, i) => (state === 'visible' ? [i] : []));
    // Measured once at the press, before the dragged tab is shifted, so its own movement doesn't
    // change the places.
    const boxes = Array.from(this.list.children, (element) => element.getBoundingClientRect());
    // Takes the last tab that starts at or before x. With left edges at 0, 80 and 160, x = 100
    // gives tab 1; a point left of all tabs gives -1, which is raised to 0.
    const placeAt = (x: number) =>
      places[
        Math.max(
          0,
          boxes.findLastIndex(({ left }) => x >= left),
        )
      ] ?? from;
    drag(press, {
      threshold: 6,
      capture: false,
      move: (_, { dx }) => {
        tab.style.translate = `${dx}px`;
      },
      // The shift is undone in any case. A press that didn't move, or that ends on its own place,
      // reorders nothing.
      up: (event, { moved }) => {
        tab.style.translate = '';
        const to = placeAt(event.clientX);
        if (moved && to !== from) this.move(from, to);
      },
      cancel: () => {
        tab.style.translate = '';
      },
    });
  }

  render(): void {
    const { wb } = this.workspace;
    // Asked before the tabs are replaced, since removing the focused button loses the focus.
    const hadFocus = this.list.contains(document.activeElement);
    const tabs = wb.sheets.flatMap((sheet, i) => {
      if (sheet.state !== 'visible') return [];
      const isActive = sheet === wb.activeSheet;
      const color = hexOf(wb, sheet.tab);
      return h('button', {
        type: 'button',
        class: 'sheet-tab',
        role: 'tab',
        translate: 'no',
        text: sheet.name,
        tabindex: isActive ? 0 : -1,
        'aria-selected': String(isActive),
        style: color ? { boxShadow: `inset 0 -3px ${color}` } : {},
        onclick: () => this.show(i),
        onpointerdown: (event: PointerEvent) => this.drag(event, i),
        ondblclick: () => exec('renameSheet'),
        oncontextmenu: (event: MouseEvent) => {
          // The sheet is shown first, so that the menu's commands act on the one that was clicked.
          if (this.show(i)) contextMenu(event, this.menu);
        },
      });
    });
    this.list.replaceChildren(...tabs);
    const active = this.list.querySelector<HTMLElement>('[aria-selected="true"]');
    active?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    if (hadFocus) active?.focus();
  }
}
