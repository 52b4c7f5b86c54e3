// The two drawn wallpapers. They are put inline, so that their colours can follow the tokens.

import { store } from '../../core/store.ts';
import { HttpError } from '../../widgets/failed-response.ts';
import { loadOnce } from '../../widgets/load-once.ts';
import { wallpaperThemeHue } from './colours.ts';
import { applyDesktopContrast, applyMenubarContrast, clearMenubarContrast } from './contrast.ts';

const SVG_FILES = new Map([
  ['', 'img/wallpaper.svg?v=lime-20261022'],
  ['wave', 'img/wallpaper-wave.svg?v=wave-20261023'],
]);

const svgTexts = new Map<string, Promise<string>>();

const wallpaperElement = () => document.getElementById('wp-default');

let mountRevision = 0;
let mountedFile = '';

/** What is behind the icons, as a descriptor that can be sampled, and the hue rotation with which it is shown. */
let backdrop = { descriptor: '', hue: 0 };

/** Judges the wallpaper anew, as is due when it, the viewport or the places of the icons have changed. */
export function refreshContrast(): void {
  const root = document.documentElement;
  applyDesktopContrast(backdrop.descriptor, root.style, backdrop.hue);
  if (store.osStyle === 'macos') applyMenubarContrast(backdrop.descriptor, root.dataset.theme ?? 'dark', backdrop.hue);
  else clearMenubarContrast();
}

export async function mountDefaultWallpaper(descriptor: string, accent: string): Promise<void> {
  const revision = ++mountRevision;
  const element = wallpaperElement();
  const file = SVG_FILES.get(descriptor);
  showBackdrop(descriptor, 0);
  if (!file || !element) return;

  const address = new URL(file, document.baseURI).href;
  // Without its drawing the element shows its plain ground, and the next change of appearance tries again.
  const svg = await loadOnce(svgTexts, file, () => fetchText(address)).catch(() => '');
  if (revision !== mountRevision) return;
  if (!svg || mountedFile !== file) element.innerHTML = svg;
  mountedFile = svg && file;
  if (svg && descriptor === '') showBackdrop(`image:${address}`, wallpaperThemeHue(accent));
}

function showBackdrop(descriptor: string, hue: number): void {
  backdrop = { descriptor, hue };
  setDefaultWallpaperFilter(hue);
  refreshContrast();
}

function setDefaultWallpaperFilter(hue: number): void {
  wallpaperElement()?.style.setProperty('filter', hue ? `hue-rotate(${hue}deg)` : '');
}

async function fetchText(address: string): Promise<string> {
  const response = await fetch(address);
  if (!response.ok) throw new HttpError(response.statusText, response.status);
  return response.text();
}
