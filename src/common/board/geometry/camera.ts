import { clamp } from '../../clamp.ts';
import { asRecord } from '../../json.ts';
import { numberOf } from '../model/fields.ts';
import type { Box, Camera, Side } from '../model/records.ts';
import { boundsOf, centerOf, grow, holdsBox, overlaps } from './boxes.ts';

export const ZOOM_MIN = 0.1;
export const ZOOM_MAX = 4;

const clampZoom = (zoom: unknown) => clamp(numberOf(zoom) || 1, ZOOM_MIN, ZOOM_MAX);

const hasArea = (box: Box | null | undefined): box is Box => !!box && box.width > 0 && box.height > 0;

export const emptyCamera = (): Camera => ({ x: 0, y: 0, zoom: 1 });

export function normalizeCamera(raw: unknown): Camera {
  const { x, y, zoom } = asRecord(raw);
  return { x: numberOf(x), y: numberOf(y), zoom: clampZoom(zoom) };
}

/** Zooms so that the board point under the view point (`mx`, `my`) stays under it. */
export function zoomAt(camera: Camera, { mx, my, factor }: { mx: number; my: number; factor: number }): Camera {
  const { x, y, zoom: before } = normalizeCamera(camera);
  const zoom = clampZoom(before * factor);
  return { x: x + mx / before - mx / zoom, y: y + my / before - my / zoom, zoom };
}

/** Moves the content by screen pixels. */
export function panBy(camera: Camera, dx: number, dy: number): Camera {
  const { x, y, zoom } = normalizeCamera(camera);
  return { x: x - dx / zoom, y: y - dy / zoom, zoom };
}

/** A camera that shows the whole box, centred. */
export function fitCamera(bounds: Box | null | undefined, viewW?: number, viewH?: number, { pad = 48 } = {}): Camera {
  if (!hasArea(bounds)) return emptyCamera();
  const [width, height] = viewSize(viewW, viewH);
  const zoom = clampZoom(Math.min((width - 2 * pad) / bounds.width, (height - 2 * pad) / bounds.height));
  return centeredOn(bounds, zoom, width, height);
}

/** Brings a box into view, keeping the zoom when the box is comfortably visible already. */
export function frameCamera(camera: Camera, bounds: Box, viewW: number, viewH: number): Camera {
  const view = visibleBox(camera, viewW, viewH);
  const comfortable = holdsBox(grow(view, -24), bounds) && bounds.width < 0.8 * view.width;
  return comfortable ? centeredOn(bounds, clampZoom(camera.zoom), viewW, viewH) : fitCamera(bounds, viewW, viewH);
}

/** Whether any of a box is in view. */
export function boundsInView(bounds: Box | null | undefined, camera: Camera, viewW?: number, viewH?: number): boolean {
  return hasArea(bounds) && overlaps(bounds, visibleBox(camera, ...viewSize(viewW, viewH)));
}

/** The side on which the content lies when none of it is in view; else empty. */
export function contentEdge(frames: readonly Box[], view: Box | null | undefined): Side | '' {
  if (!view || frames.length === 0 || frames.some((frame) => overlaps(frame, view))) return '';
  const [content, middle] = [centerOf(boundsOf(frames)), centerOf(view)];
  const [dx, dy] = [content.x - middle.x, content.y - middle.y];
  if (Math.abs(dx) >= Math.abs(dy)) return dx < 0 ? 'left' : 'right';
  return dy < 0 ? 'top' : 'bottom';
}

/** The style of the dot grid, whose dots stay 20 to 40 pixels apart at every zoom. */
export function gridBackdrop(on: boolean, cam: Camera, step = 24): Record<string, string> {
  if (!on) return {};
  const zoom = cam.zoom > 0 ? cam.zoom : 1;
  let spacing = numberOf(step * zoom) > 0 ? step * zoom : 24;
  while (spacing < 20) spacing *= 2;
  while (spacing > 40) spacing /= 2;
  return {
    backgroundImage: 'radial-gradient(circle, color-mix(in srgb, var(--fg) 18%, transparent) 0.7px, transparent 1.5px)',
    backgroundSize: `${spacing}px ${spacing}px`,
    backgroundPosition: `${-cam.x * zoom}px ${-cam.y * zoom}px`,
  };
}

function viewSize(viewW: number | undefined, viewH: number | undefined): [width: number, height: number] {
  return [Math.max(1, numberOf(viewW, 800)), Math.max(1, numberOf(viewH, 600))];
}

function visibleBox(camera: Camera, viewW: number, viewH: number): Box {
  const { x, y, zoom } = normalizeCamera(camera);
  return { x, y, width: viewW / zoom, height: viewH / zoom };
}

function centeredOn(box: Box, zoom: number, viewW: number, viewH: number): Camera {
  const { x, y } = centerOf(box);
  return { x: x - viewW / zoom / 2, y: y - viewH / zoom / 2, zoom };
}
