import { clamp } from '../../../src/common/clamp.ts';
import { positiveOr } from '../../../src/common/numbers.ts';
import { dragSeparator } from './separator-drag.ts';
import {
  DEFAULT_RULES,
  type DragRange,
  shownSideWidth,
  sideDragRange,
  type SideGeometry,
  type SidePaneRules,
  sidePaneRules,
} from './side-widths.ts';

export interface SidePaneState {
  /** A pane is declared. */
  active: boolean;
  preferred: number;
  /** The width to show now, 0 when hidden. */
  shown: number;
  gutter: number;
  /** In a narrow window the pane is an overlay. */
  narrow: boolean;
  overlayOpen: boolean;
  collapsed: boolean;
  /** The stored preferences are applied, or the wait for them is over. */
  ready: boolean;
  dragging: boolean;
  dragRange: DragRange;
}

/** The part of a media query list that tells a narrow window, in its current or its older form. */
export interface NarrowSignal {
  readonly matches: boolean;
  addEventListener?(type: 'change', listener: () => void): void;
  removeEventListener?(type: 'change', listener: () => void): void;
  addListener?(listener: () => void): void;
  removeListener?(listener: () => void): void;
}

export interface SidePaneHost {
  reactive?: (state: SidePaneState) => SidePaneState;
  storage: { get(key: string, fallback: unknown): unknown; set(key: string, value: unknown): unknown };
  /** Keeps the window hidden until the returned operation is called. */
  holdLayout(): () => void;
  geometry(): SideGeometry;
  /** Calls `update` whenever a measurement changes, until the returned operation is called. */
  observe(update: () => void): () => void;
  media: NarrowSignal;
  /** How long to wait for the stored preferences, in milliseconds. */
  timeout?: number;
  onChange?(state: SidePaneState): void;
}

interface Declaration {
  rules: SidePaneRules;
  /** What the user has changed since, which a late answer of the storage must not undo. */
  edited: { width: boolean; collapsed: boolean };
  /** Ends the wait for the storage; absent once it is over. */
  stopWaiting?: () => void;
  stopObserving?: () => void;
}

/** The controller of one window's left pane: its width, its collapsing, and their memory. */
export function createSidePane(host: SidePaneHost) {
  const { media, storage, timeout = 800, reactive = (record) => record } = host;
  const state = reactive({
    active: false,
    preferred: DEFAULT_RULES.default,
    shown: 0,
    gutter: DEFAULT_RULES.gutter,
    narrow: media.matches,
    overlayOpen: false,
    collapsed: false,
    ready: false,
    dragging: false,
    dragRange: { min: DEFAULT_RULES.min, max: Infinity },
  });
  const hideReasons = new Set<string>();
  let current: Declaration | undefined;
  let drag: { width: number; abandon: () => void } | undefined;

  const collapsedKey = (rules: SidePaneRules) => `${rules.storeKey}.collapsed`;
  const rangeOf = (geometry: SideGeometry, rules: SidePaneRules) =>
    sideDragRange({ ...geometry, ...rules, titleButtonsMin: geometry.titleMin, zoom: 1 });

  function remember(key: string, value: unknown) {
    // A preference that cannot be stored still holds for this window.
    new Promise((resolve) => resolve(storage.set(key, value))).catch(() => {});
  }

  function update() {
    if (!current) return;
    const geometry = host.geometry();
    const available = geometry.mainHidden ? 0 : geometry.appWidth;
    const width = shownSideWidth(drag?.width ?? state.preferred, available, current.rules);
    const hidden = state.narrow || state.collapsed || hideReasons.size > 0;
    state.dragRange = rangeOf(geometry, current.rules);
    state.shown = hidden ? 0 : Math.max(geometry.titleMin ?? 0, width);
    host.onChange?.(state);
  }

  function declare(options: Partial<SidePaneRules> = {}) {
    release();
    const rules = sidePaneRules(options);
    const declaration: Declaration = { rules, edited: { width: false, collapsed: false } };
    current = declaration;
    Object.assign(state, { active: true, preferred: rules.default, gutter: rules.gutter, collapsed: false });

    const releaseHold = host.holdLayout();
    const timer = setTimeout(() => becomeReady(declaration), timeout);
    declaration.stopWaiting = () => {
      declaration.stopWaiting = undefined;
      clearTimeout(timer);
      releaseHold();
    };
    declaration.stopObserving = host.observe(update);
    update();
    void restore(declaration);
  }

  async function restore(declaration: Declaration) {
    const { rules, edited } = declaration;
    try {
      const [width, collapsed] = await Promise.all([
        storage.get(rules.storeKey, rules.default),
        storage.get(collapsedKey(rules), false),
      ]);
      if (!declaration.stopWaiting) return;
      if (!edited.width) state.preferred = positiveOr(width, rules.default);
      if (!edited.collapsed) state.collapsed = collapsed === true;
    } catch {
      // Without the stored preferences the defaults stand.
    }
    becomeReady(declaration);
  }

  function becomeReady({ stopWaiting }: Declaration) {
    if (!stopWaiting) return;
    state.ready = true;
    update();
    stopWaiting();
  }

  /** Shows (`true`), hides (`false`) or flips the pane; in a narrow window, its overlay. */
  function toggle(force?: unknown) {
    if (!current) return;
    const shownNow = state.narrow ? state.overlayOpen : !state.collapsed;
    const show = typeof force === 'boolean' ? force : !shownNow;
    if (state.narrow) {
      state.overlayOpen = show;
      return;
    }
    state.collapsed = !show;
    current.edited.collapsed = true;
    remember(collapsedKey(current.rules), state.collapsed);
    update();
  }

  /** The pane stays hidden while any reason is on. */
  function hide(reason: string, on: boolean) {
    if (on) hideReasons.add(reason);
    else hideReasons.delete(reason);
    update();
  }

  function reset() {
    if (!current) return;
    current.edited.width = true;
    prefer(current.rules.default, current.rules);
    update();
  }

  function prefer(width: number, rules: SidePaneRules) {
    state.preferred = width;
    remember(rules.storeKey, width);
  }

  /** To be bound to the separator's pointer-down. */
  function startDrag(event: PointerEvent) {
    if (!current || state.narrow || !(event.currentTarget instanceof Element)) return;
    const { rules, edited } = current;
    drag?.abandon();
    event.preventDefault();
    const abandon = dragSeparator(event, event.currentTarget, {
      move(clientX) {
        const geometry = host.geometry();
        const { min, max } = rangeOf(geometry, rules);
        edited.width = true;
        drag = { abandon, width: clamp((clientX - (geometry.appLeft ?? 0)) / (geometry.zoom || 1), min, max) };
        update();
      },
      end(keep) {
        if (keep && drag) prefer(drag.width, rules);
        drag = undefined;
        state.dragging = false;
        update();
      },
    });
    drag = { abandon, width: state.preferred };
    state.dragging = true;
  }

  function release() {
    const declaration = current;
    current = undefined;
    drag?.abandon();
    declaration?.stopWaiting?.();
    declaration?.stopObserving?.();
    hideReasons.clear();
    Object.assign(state, { active: false, ready: false, shown: 0, overlayOpen: false });
    host.onChange?.(state);
  }

  function followNarrow() {
    state.narrow = media.matches;
    state.overlayOpen = false;
    update();
  }

  function dispose() {
    release();
    if (media.removeEventListener) media.removeEventListener('change', followNarrow);
    else media.removeListener?.(followNarrow);
  }

  if (media.addEventListener) media.addEventListener('change', followNarrow);
  else media.addListener?.(followNarrow);

  return { state, declare, toggle, hide, reset, startDrag, release, dispose, update };
}
