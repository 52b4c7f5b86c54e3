/** A row of the context menu. */
export interface MenuRow {
  label?: string;
  icon?: string;
  fn?: () => unknown;
  danger?: boolean;
  disabled?: boolean;
  checked?: boolean;
  selected?: boolean;
  children?: MenuRow[];
  /** The action has to run within the click itself, as opening a file chooser does. */
  gesture?: boolean;
  /** The current entry in a list of tabs. */
  current?: boolean;
  /** Gives the row a close button. */
  close?: () => unknown;
  closeTitle?: string;
  sep?: boolean;
  /** A heading. */
  head?: boolean;
  /** The heading of a provider's models, with `count`, `collapsed` and `brand`. */
  prov?: boolean;
  count?: number;
  collapsed?: boolean;
  brand?: string;
}

/** A row as callers write it. Empty values are dropped, so that `condition && row` works. */
export type MenuItem =
  | (Omit<MenuRow, 'children'> & { children?: readonly MenuItem[] })
  | '-'
  | 'separator'
  | ''
  | false
  | null
  | undefined;

/** The open context menu. Lengths are viewport pixels. */
export interface ContextMenu {
  x: number;
  y: number;
  items: MenuRow[];
  /** The row whose submenu is open, or -1. */
  openSub: number;
  /** The submenu opens to the left. */
  subFlip: boolean;
  /** How far the submenu is moved up to stay on screen; never positive. */
  subDy: number;
  /** Where the right edge stays, or 0. */
  anchorRight: number;
  /** 0 leaves the viewport as the only limit. */
  maxHeight: number;
  scroll: boolean;
  /** The line that the menu stays above, or 0. */
  above: number;
  minX: number;
  maxR: number;
}

export interface AppMenuEntry {
  sep?: false;
  label: string;
  icon: string;
  /** The accelerator's signature, such as "mod+shift+k". */
  accel: string;
  accelLabel: string;
  onClick: (() => unknown) | null;
  enabled: boolean;
  checked: boolean;
  danger: boolean;
}

/** One of an app's menus in the menu bar. */
export interface AppMenu {
  label: string;
  items: (AppMenuEntry | { sep: true })[];
}

/** A window's mark in the menu bar, such as a recording dot. */
export interface Indicator {
  winId: string;
  appId: string;
  icon: string;
  title: string;
  pulse: boolean;
  state: 'recording' | 'paused';
  menu: { label: string; accel: string; onClick: (() => unknown) | null; danger: boolean }[];
  onClick: (() => unknown) | null;
}
