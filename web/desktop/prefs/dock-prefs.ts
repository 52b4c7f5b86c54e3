import { findApp, store } from '../../core/store.ts';
import { clamp } from '../../../src/common/clamp.ts';
import { savePref } from './save.ts';

export const DEFAULT_DOCK_PINS: readonly string[] = ['chat'];

/** What earlier versions pinned unasked. Only this very list is theirs; any other is the user's choice. */
const LEGACY_DEFAULT_DOCK_PINS = ['chat', 'sessions', 'files', 'settings', 'mivo'];

export function defaultDockPins(): string[] {
  const offered = DEFAULT_DOCK_PINS.filter((key) => findApp(key)?.system && findApp(key)?.dock);
  return offered.length > 0 ? offered : [...DEFAULT_DOCK_PINS];
}

/** Takes the pins as they were stored; null when there were none, which is not the same as an empty dock. */
export function adoptDockPins(stored: string[] | null): void {
  if (JSON.stringify(stored) === JSON.stringify(LEGACY_DEFAULT_DOCK_PINS)) setDockPins(defaultDockPins());
  else store.dockPins = stored ?? defaultDockPins();
}

export function toggleDockPin(key: string): void {
  const pins = store.dockPins;
  setDockPins(pins.includes(key) ? pins.filter((pin) => pin !== key) : [...pins, key]);
}

/** `index` counts places in the list as it is, with the app still in it. */
export function pinDockAt(key: string, index: number): void {
  const at = clamp(index, 0, store.dockPins.length);
  const others = (pins: string[]) => pins.filter((pin) => pin !== key);
  setDockPins([...others(store.dockPins.slice(0, at)), key, ...others(store.dockPins.slice(at))]);
}

function setDockPins(pins: string[]): void {
  store.dockPins = pins;
  savePref('dockPins', pins);
}

export function toggleDockAutoHide(): void {
  store.dockAutoHide = !store.dockAutoHide;
  saveDockPrefs();
}

export function setDockPos(position: 'top' | 'bottom'): void {
  store.dockPos = position;
  saveDockPrefs();
}

function saveDockPrefs(): void {
  savePref('dock', { autoHide: store.dockAutoHide, position: store.dockPos });
}
