// Keeps the icons' labels and the menu bar readable on any wallpaper, by looking at what lies behind them.

import { MENUBAR_H } from '../../core/windows/desktop-area.ts';
import { clamp } from '../../../src/common/clamp.ts';
import { luminance } from '../../../src/common/colour.ts';
import { isDark, wallpaperImageUrl, wallpaperLuminance } from './colours.ts';
import { applyLabelTokens } from './tokens.ts';

const LABEL_CANVAS_WIDTH = 160;
const MENUBAR_CANVAS = { width: 96, height: 4 };

const LABEL_ON_DARK = { color: '#ffffff', textShadow: '0 1px 2px rgba(0, 0, 0, 0.25)' };
const LABEL_ON_LIGHT = { color: '#1b222e', textShadow: 'none' };
const LABEL_AS_THEMED = { color: '', textShadow: '' };

// An image may load after the next wallpaper has been chosen, and then has nothing to say any more.
let labelRevision = 0;
let menubarRevision = 0;

const labels = () => document.querySelectorAll<HTMLElement>('.desktop-icons .dicon-label');

/** `hue` is the rotation with which the wallpaper is shown. */
export function applyDesktopContrast(descriptor: string, rootStyle: CSSStyleDeclaration, hue = 0): void {
  const revision = ++labelRevision;
  for (const label of labels()) Object.assign(label.style, LABEL_AS_THEMED);
  applyLabelTokens(wallpaperLuminance(descriptor), rootStyle);
  withImage(descriptor, async (image) => {
    await new Promise(requestAnimationFrame);
    if (revision === labelRevision) colourLabels(image, hue);
  });
}

function colourLabels(image: HTMLImageElement, hue: number): void {
  const scale = LABEL_CANVAS_WIDTH / innerWidth;
  const size = { width: LABEL_CANVAS_WIDTH, height: Math.max(1, Math.round(innerHeight * scale)) };
  const canvas = drawVisible(image, innerHeight, size, hue);
  const boxes = [...labels()].map((label) => ({ label, box: label.getBoundingClientRect() }));
  for (const { label, box } of boxes) {
    if (!box.width || box.bottom < 0 || box.top > innerHeight) continue;
    // A label on another page is judged where it will be once that page is shown.
    const x = clamp(Math.floor((((box.left % innerWidth) + innerWidth) % innerWidth) * scale), 0, size.width - 1);
    const y = clamp(Math.floor(box.top * scale), 0, size.height - 1);
    const width = clamp(Math.ceil(box.width * scale), 1, size.width - x);
    const height = clamp(Math.ceil(box.height * scale), 1, size.height - y);
    Object.assign(
      label.style,
      isDark(meanLuminance(canvas.getImageData(x, y, width, height))) ? LABEL_ON_DARK : LABEL_ON_LIGHT,
    );
  }
}

export function applyMenubarContrast(descriptor: string, theme: string, hue = 0): void {
  const revision = ++menubarRevision;
  const setTone = (brightness: number) => {
    if (revision === menubarRevision)
      document.documentElement.dataset.menubarTone = isDark(brightness) ? 'light' : 'dark';
  };
  setTone(wallpaperLuminance(descriptor) ?? (theme === 'dark' ? 0 : 1));
  withImage(descriptor, (image) => {
    const { width, height } = MENUBAR_CANVAS;
    setTone(meanLuminance(drawVisible(image, MENUBAR_H, MENUBAR_CANVAS, hue).getImageData(0, 0, width, height)));
  });
}

export function clearMenubarContrast(): void {
  menubarRevision++;
  delete document.documentElement.dataset.menubarTone;
}

function withImage(descriptor: string, sample: (image: HTMLImageElement) => unknown): void {
  const src = wallpaperImageUrl(descriptor);
  if (!src) return;
  const image = Object.assign(new Image(), { src });
  // An image that does not load, or that is another origin's and cannot be read back, leaves the theme's colours.
  image
    .decode()
    .then(() => sample(image))
    .catch(() => {});
}

/** Draws the top `depth` pixels of the viewport, as the image covers it, onto a small canvas. */
function drawVisible(image: HTMLImageElement, depth: number, size: { width: number; height: number }, hue: number) {
  const canvas = Object.assign(document.createElement('canvas'), size).getContext('2d', { willReadFrequently: true });
  if (!canvas) throw new Error('No canvas to sample the wallpaper with');
  const scale = Math.max(innerWidth / image.naturalWidth, innerHeight / image.naturalHeight);
  const left = (image.naturalWidth - innerWidth / scale) / 2;
  const top = (image.naturalHeight - innerHeight / scale) / 2;
  if (hue) canvas.filter = `hue-rotate(${hue}deg)`;
  canvas.drawImage(image, left, top, innerWidth / scale, depth / scale, 0, 0, size.width, size.height);
  return canvas;
}

function meanLuminance({ data }: ImageData): number {
  let sum = 0;
  for (let at = 0; at < data.length; at += 4) sum += luminance([data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0]);
  return sum / (data.length / 4);
}
