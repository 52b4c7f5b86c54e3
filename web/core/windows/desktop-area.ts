import { clamp } from '../../../src/common/clamp.ts';
import type { Size } from '../records/window.ts';
import { store } from '../store.ts';
import { resolveOsStyle } from '../window-style.ts';
import { bottomDockEl, windowLayerEl } from './elements.ts';

export const MENUBAR_H = 28;

/** The Windows style has a task bar at the bottom and nothing at the top. */
export function menubarH(): number {
  return store.osStyle === 'windows' ? 0 : MENUBAR_H;
}

export function titlebarH(): number {
  return resolveOsStyle() === 'windows' ? 32 : 40;
}

export function dockAtBottom(): boolean {
  return store.osStyle === 'windows' || store.dockPos === 'bottom';
}

/** Where the desktop ends, in viewport pixels: at the bottom dock when one is on screen. */
export function dockTopEdge(): number {
  const dock = bottomDockEl()?.getBoundingClientRect();
  return dock?.height ? Math.min(Math.round(dock.top), innerHeight) : innerHeight;
}

/** The room that windows have, in their own coordinates, which differ from the viewport's under zoom. */
export function windowViewport(): Size {
  const layer = windowLayerEl();
  const box = layer?.getBoundingClientRect();
  if (!layer?.offsetWidth || !box?.width) return { width: innerWidth, height: dockTopEdge() - menubarH() };

  const scaleX = box.width / layer.offsetWidth;
  const scaleY = box.height && layer.offsetHeight ? box.height / layer.offsetHeight : scaleX;
  return {
    width: clamp((innerWidth - box.left) / scaleX, 0, layer.offsetWidth),
    height: clamp((dockTopEdge() - box.top) / scaleY, 0, layer.offsetHeight),
  };
}
