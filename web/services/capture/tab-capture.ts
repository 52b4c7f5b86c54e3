import { t } from '../../core/i18n/translate.ts';
import type { Size } from '../../core/records/window.ts';
import { clamp } from '../../../src/common/clamp.ts';
import { encodeCanvas } from './dom-capture.ts';
import { waitFrames, waitVideoFrame } from './frame-waits.ts';

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

declare const CaptureController: (new () => { setFocusBehavior(behaviour: string): void }) | undefined;

/** The real pixels of an element, foreign frames included, cut from a recording of the tab that the user allows. */
export async function captureElementPng(el: Element): Promise<Blob> {
  if (!navigator.mediaDevices?.getDisplayMedia) throw new Error(t('screenshotStreamUnsupported'));
  // Measured first: the browser's sharing bar is about to make the viewport shorter.
  const box = el.getBoundingClientRect();
  const viewport = { width: innerWidth, height: innerHeight };
  const radii = parseBorderRadii(getComputedStyle(el), box.width, box.height);
  if (box.width < 1 || box.height < 1) throw new Error(t('appCaptureNoTarget'));

  const stream = await shareThisTab();
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true });
  video.srcObject = stream;
  try {
    if (stream.getVideoTracks().length === 0) throw new Error('no video track');
    await Promise.all([video.play(), waitVideoFrame(video)]);
    await waitFrames();
    if (!video.videoWidth || !video.videoHeight) throw new Error('empty video frame');

    const { left, top, width, height } = cropOf(box, viewport, { width: video.videoWidth, height: video.videoHeight });
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
    if (!context) throw new Error('canvas unavailable');
    context.drawImage(video, left, top, width, height, 0, 0, width, height);
    applyRoundedAlphaMask(context, box, radii);
    return await encodeCanvas(context.canvas, 'image/png');
  } finally {
    video.srcObject = null;
    for (const track of stream.getTracks()) track.stop();
  }
}

function shareThisTab(): Promise<MediaStream> {
  const controller = typeof CaptureController === 'function' ? new CaptureController() : undefined;
  try {
    controller?.setFocusBehavior('no-focus-change');
  } catch {
    // The capture works without it; the focus may then move.
  }
  const request = {
    video: true,
    audio: false,
    preferCurrentTab: true,
    selfBrowserSurface: 'include',
    surfaceSwitching: 'exclude',
    monitorTypeSurfaces: 'exclude',
    controller,
  };
  return navigator.mediaDevices.getDisplayMedia(request);
}

/** Where a box of the page lies in a video frame. A frame that is taller than the page holds the page at its bottom. */
export function cropOf(box: Box, viewport: Size, frame: Size): Box {
  const scale = frame.width / viewport.width;
  const pageTop = Math.max(0, Math.round(frame.height - viewport.height * scale));
  const left = Math.max(0, Math.round(box.left * scale));
  const top = Math.max(0, Math.round(box.top * scale + pageTop));
  return {
    left,
    top,
    width: clamp(Math.round(box.width * scale), 1, frame.width - left),
    height: clamp(Math.round(box.height * scale), 1, frame.height - top),
  };
}

/** The four corner radii in pixels, clockwise from the top left. */
export function parseBorderRadii(style: { borderRadius: string }, width: number, height: number): number[] {
  const side = Math.min(width, height);
  const pixels = (value: string) => (Number.parseFloat(value) || 0) * (value.endsWith('%') ? side / 100 : 1);
  const [first = 0, second = first, third = first, fourth = second] = style.borderRadius.split(/\s+/).map(pixels);
  return [first, second, third, fourth].map((radius) => clamp(radius, 0, side / 2));
}

function applyRoundedAlphaMask(context: CanvasRenderingContext2D, cssSize: Size, radii: number[]): void {
  if (!radii.some(Boolean)) return;
  const { width, height } = context.canvas;
  const corners = radii.map((radius) => ({
    x: (radius * width) / cssSize.width,
    y: (radius * height) / cssSize.height,
  }));
  context.globalCompositeOperation = 'destination-in';
  context.roundRect(0, 0, width, height, corners);
  context.fill();
}
