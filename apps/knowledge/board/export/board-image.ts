// Pictures of a board, drawn by the browser from an SVG image. Such an image loads nothing from outside, so the pictures
// on the board are put into it.

import type { Drawing } from '../../../../src/common/board/model/records.ts';
import { boardPdf } from '../../../../src/common/board/export/pdf.ts';
import { type ExportPlan, exportPlan } from '../../../../src/common/board/export/plan.ts';
import { exportScene } from '../../../../src/common/board/export/scene.ts';
import type { Scene } from '../../../../src/common/board/export/scene-items.ts';
import { boardSvg } from '../../../../src/common/board/export/svg.ts';
import type { Measure } from '../../../../src/common/board/export/text-lines.ts';
import { plainText } from '../../../../src/common/knowledge/plain-text.ts';
import type { BoardSession } from '../session/board-session.ts';
import { dataUrlOf, readPicture } from '../session/pictures.ts';

export type ExportSize = 'large' | 'medium' | 'small';

export interface BoardImage {
  png: Blob;
  /** Less than 1 when the board is too large for the size that was asked for. */
  scale: number;
}

/** What browsers can draw on: pixels on a side, and in all. */
const MAX_SIDE = 16_384;
const MAX_PIXELS = 2 ** 27;
/** A page of a PDF can be no longer. */
const MAX_PAGE = 14_400;

/** The font family of the page, in which the board is set. */
const fontFamily = () => getComputedStyle(document.documentElement).getPropertyValue('--font').trim() || 'sans-serif';

function textMeasure(): Measure {
  const family = fontFamily();
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  return (text, size, weight) => {
    if (!context) return 0;
    context.font = `${weight} ${size}px ${family}`;
    return context.measureText(text).width;
  };
}

async function sceneOf({ doc, drawing, cards, pictures }: BoardSession, ids: readonly string[]): Promise<Scene> {
  const [canvas, drawn] = [doc.value, drawing.value];
  const files = await Promise.all(
    Object.entries(drawn.files).map(async ([fileId, file]): Promise<[string, Drawing['files'][string]]> => {
      const picture = await pictures.read(fileId, file);
      return [fileId, { ...file, dataURL: picture ? await dataUrlOf(picture) : '' }];
    }),
  );
  const shown = new Map<string, string>();
  await Promise.all(
    [...cards.media].map(async ([id, { kind, url, broken }]) => {
      const picture = kind === 'image' && !broken ? await readPicture(url) : null;
      if (picture) shown.set(id, await dataUrlOf(picture));
    }),
  );
  return exportScene(canvas, { ...drawn, files: Object.fromEntries(files) }, ids, {
    measure: textMeasure(),
    faceOf: (id) => {
      const { title, excerpt = '' } = cards.notes.get(id) ?? {};
      return { title: cards.titles.get(id) ?? title, note: plainText(excerpt), picture: shown.get(id) };
    },
  });
}

/** Draws an SVG text on a surface of the given size. Null when the browser can't. */
export async function svgToPng(svg: string, width: number, height: number): Promise<Blob | null> {
  const url = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
  const image = new Image();
  image.src = url;
  try {
    await image.decode();
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d');
    if (!context) return null;
    context.drawImage(image, 0, 0, width, height);
    return await canvas.convertToBlob({ type: 'image/png' });
  } catch {
    return null;
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** Draws as large as was asked for, or else as large as the browser can. */
async function draw(scene: Scene, plan: ExportPlan): Promise<BoardImage | null> {
  const svg = boardSvg(scene, plan, fontFamily());
  const { pixelWidth, pixelHeight } = plan;
  const fitting = Math.min(
    1,
    MAX_SIDE / Math.max(pixelWidth, pixelHeight),
    Math.sqrt(MAX_PIXELS / (pixelWidth * pixelHeight)),
  );
  for (const scale of [fitting, fitting / 2, fitting / 4]) {
    const side = (length: number) => Math.max(1, Math.floor(length * scale));
    const png = await svgToPng(svg, side(pixelWidth), side(pixelHeight));
    if (png) return { png, scale };
  }
  return null;
}

/** The listed items, or the whole board without any. Null when it can't be drawn. */
export async function boardImage(
  board: BoardSession,
  {
    size = 'medium',
    transparent = false,
    ids = [],
  }: { size?: ExportSize; transparent?: boolean; ids?: readonly string[] },
): Promise<BoardImage | null> {
  const scene = await sceneOf(board, ids);
  return draw(scene, exportPlan(scene.bounds, { size, transparent }));
}

/** One page with a picture of the whole board, as the fonts that its text needs can't be relied on to be there. */
export async function boardPage(board: BoardSession): Promise<Blob> {
  const scene = await sceneOf(board, []);
  const plan = exportPlan(scene.bounds);
  const drawn = await draw(scene, plan);
  if (!drawn) return pdfBlob(boardPdf(scene, plan));

  const shrink = Math.min(1, MAX_PAGE / Math.max(plan.width, plan.height));
  const [width, height] = [Math.floor(plan.width * shrink), Math.floor(plan.height * shrink)];
  const page = { x: 0, y: 0, width, height };
  const items: Scene['items'] = [{ kind: 'image', x: 0, y: 0, w: width, h: height, href: await dataUrlOf(drawn.png) }];
  return pdfBlob(
    boardPdf({ items }, { ...plan, ...page, scale: 1, background: '', pixelWidth: width, pixelHeight: height }),
  );
}

function pdfBlob(text: string): Blob {
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return new Blob([bytes], { type: 'application/pdf' });
}
