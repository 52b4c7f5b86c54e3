import type { Protocol } from 'devtools-protocol';
import { clamp } from '../../../common/clamp.ts';
import type { ImagePart } from '../../../common/message/record.ts';
import { stampedName } from '../artifact-path.ts';
import { ignore } from '../cdp/protocol.ts';
import { type Box, type ElementTarget, getBox, scrollIntoView } from '../input/elements.ts';
import type { Page } from '../input/page.ts';
import { saveArtifact } from './artifacts.ts';
import type { Call } from './call.ts';

const MAX_VISION_BYTES = 400_000;
const PDF_TIMEOUT_MS = 60_000;

type Request = Protocol.Page.CaptureScreenshotRequest;

interface Capture {
  data: string;
  /** What was captured, in the page's coordinates; the viewport when absent. */
  area?: Box;
  captureBeyondViewport?: boolean;
}

interface Screenshot {
  path: string;
  media?: ImagePart[];
  /** Why the model gets no picture although it asked for one. */
  note?: string;
}

export async function doScreenshot(call: Call): Promise<Screenshot> {
  const { args, page } = call;
  const png = args.format === 'png';
  const request: Request = png
    ? { format: 'png', fromSurface: true }
    : { format: 'jpeg', fromSurface: true, quality: clamp(Math.round(args.quality || 80), 1, 100) };

  let capture: Capture;
  if (args.ref || args.selector) capture = await captureElement(page, request, args);
  else if (args.fullPage) capture = await captureFullPage(page, request);
  else capture = await page.send('Page.captureScreenshot', request);

  const bytes = Buffer.from(capture.data, 'base64');
  const path = saveArtifact(call, stampedName('shot', png ? 'png' : 'jpg'), bytes);
  if (!args.vision) return { path };
  if (bytes.length <= MAX_VISION_BYTES) return { path, media: picture(`image/${request.format}`, capture.data) };

  const thumb = await captureThumb(page, capture, bytes.length).catch(ignore);
  if (!thumb) return { path, note: 'image too large for vision media; saved to disk only' };
  if (Buffer.byteLength(thumb, 'base64') <= MAX_VISION_BYTES) return { path, media: picture('image/jpeg', thumb) };
  return { path, note: 'image too large for vision media even after downscale; saved to disk only' };
}

export async function doPdf(call: Call): Promise<string> {
  const { printBackground, landscape } = call.args;
  const { data } = await call.page.send('Page.printToPDF', { printBackground, landscape }, PDF_TIMEOUT_MS);
  return saveArtifact(call, stampedName('page', 'pdf'), Buffer.from(data, 'base64'));
}

async function captureElement(page: Page, request: Request, target: ElementTarget): Promise<Capture> {
  const box = await getBox(page, await scrollIntoView(page, target));
  const view = await viewportArea(page);
  // The box is measured in the viewport, and a clip on the page.
  const area = { x: view.x + box.x, y: view.y + box.y, width: Math.max(1, box.width), height: Math.max(1, box.height) };
  const captureBeyondViewport = box.width > view.width || box.height > view.height;
  const { data } = await page.send('Page.captureScreenshot', {
    ...request,
    clip: { ...area, scale: 1 },
    captureBeyondViewport,
  });
  return { data, area, captureBeyondViewport };
}

async function captureFullPage(page: Page, request: Request): Promise<Capture> {
  const { cssContentSize: size } = await page.send('Page.getLayoutMetrics');
  const width = Math.min(Math.ceil(size.width || 1280), 4096);
  const height = Math.min(Math.ceil(size.height || 800), 16_384);
  const area = { x: 0, y: 0, width, height };
  const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
  await page.send('Emulation.setDeviceMetricsOverride', metrics).catch(ignore);
  try {
    const captureBeyondViewport = true;
    const { data } = await page.send('Page.captureScreenshot', {
      ...request,
      clip: { ...area, scale: 1 },
      captureBeyondViewport,
    });
    return { data, area, captureBeyondViewport };
  } finally {
    await page.tidy('Emulation.clearDeviceMetricsOverride');
  }
}

/** The browser does the scaling. Bytes grow with the area, so one capture at this scale normally fits. */
async function captureThumb(page: Page, { area, captureBeyondViewport }: Capture, size: number): Promise<string> {
  const scale = clamp(Math.sqrt(MAX_VISION_BYTES / size) * 0.85, 0.2, 0.9);
  const clip = { ...(area ?? (await viewportArea(page))), scale };
  const request: Request = { format: 'jpeg', quality: 60, fromSurface: true, clip, captureBeyondViewport };
  return (await page.send('Page.captureScreenshot', request)).data;
}

async function viewportArea(page: Page): Promise<Box> {
  const { cssVisualViewport: view } = await page.send('Page.getLayoutMetrics');
  return { x: view.pageX, y: view.pageY, width: view.clientWidth || 1280, height: view.clientHeight || 800 };
}

function picture(mimeType: string, data: string): ImagePart[] {
  return [{ type: 'image', mimeType, data }];
}
