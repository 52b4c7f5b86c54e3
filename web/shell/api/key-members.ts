import { accelLabel, normalizeAccel } from '../../core/keys/accelerators.ts';
import { globalHotkeys } from '../../core/keys/hotkeys.ts';
import type { Indicator } from '../../core/records/menu.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { clearIndicatorForWin } from '../../core/windows/indicators.ts';
import { callback, type ListSpec, present, text } from './declarations.ts';

type KeyHandler = (event: KeyboardEvent) => unknown;

interface IndicatorSpec extends Partial<Omit<Indicator, 'winId' | 'appId' | 'menu'>> {
  menu?: ListSpec<Partial<Indicator['menu'][number]>>;
}

/** The ways in which the user reaches an app from outside its window's body. */
export function keyMembers(win: WindowRecord) {
  return {
    /** Keys that work while this window has the focus. */
    shortcuts: keyTable('[shortcuts]', (signature, handler) => {
      win.shortcuts.set(signature, handler);
      return () => void win.shortcuts.delete(signature);
    }),

    /** Keys that work anywhere, also while this window is minimised. The window that asked last has the key. */
    hotkeys: keyTable('[hotkeys]', (signature, fn) => {
      globalHotkeys.set(signature, { appId: win.appId, winId: win.id, title: text(win.title || win.appId), fn });
      return () => {
        if (globalHotkeys.get(signature)?.winId === win.id) globalHotkeys.delete(signature);
      };
    }),

    /** This window's mark in the menu bar, such as a recording dot; null removes it. */
    setIndicator(spec?: IndicatorSpec | null): void {
      clearIndicatorForWin(win.id);
      if (spec) store.indicators = [...store.indicators, indicatorOf(win, spec)];
    },
  };
}

function keyTable(tag: string, register: (signature: string, handler: KeyHandler) => () => void) {
  return {
    /** Returns the function that removes the key again. */
    add(accel: string, handler: KeyHandler): () => void {
      const signature = normalizeAccel(accel);
      if (typeof handler !== 'function') return () => {};
      if (signature) return register(signature, handler);
      if (accel) console.warn(`${tag} invalid accel:`, accel);
      return () => {};
    },
  };
}

function indicatorOf({ id: winId, appId }: WindowRecord, spec: IndicatorSpec): Indicator {
  const paused = spec.state === 'paused';
  return {
    winId,
    appId,
    icon: text(spec.icon) || 'rec',
    title: text(spec.title),
    state: paused ? 'paused' : 'recording',
    pulse: spec.pulse !== false && !paused,
    menu: present(spec.menu)
      .filter((entry) => entry.label)
      .map(({ label, accel, onClick, danger }) => ({
        label: text(label),
        accel: accelLabel(accel),
        onClick: callback(onClick),
        danger: Boolean(danger),
      })),
    onClick: callback(spec.onClick),
  };
}
