/*
 * Makes a picture of a diagram by what it was drawn as: a canvas is encoded as it is, an image
 * goes the way of other images, and anything else is serialized as SVG and redrawn. Null makes the
 * caller fall back to the diagram's source text.
 */
import type * as Office from '../../../../web/office/index.ts';
import { importFromPage } from '../../../../web/widgets/library-loader.ts';
import type { DiagramItem } from '../blocks/blocks.ts';
import { drawingIn } from '../blocks/markup.ts';
import { canvasBytes, loadSvg, redrawn } from './canvas.ts';
import { imagePicture } from './images.ts';
import type { Picture } from './pictures.ts';

/** A drawn diagram as the preview shows it. */
export async function diagramPicture(item: DiagramItem): Promise<Picture | null> {
  const { node, width, height } = item;
  const drawing = drawingIn(node);
  if (drawing instanceof HTMLCanvasElement) {
    // A measured size that rounds to 0 gives way to the canvas's own pixels.
    const size = { width: Math.round(width) || drawing.width, height: Math.round(height) || drawing.height };
    return { bytes: await canvasBytes(drawing), type: 'png', ...size };
  }
  if (drawing instanceof HTMLImageElement) {
    // currentSrc is empty until the browser has picked a source.
    const { currentSrc, src, alt } = drawing;
    return imagePicture({ ...item, kind: 'image', node: drawing, src: currentSrc || src, alt });
  }
  if (!drawing || width === 0 || height === 0) return null;
  const { diagramSvgXml } = await importFromPage<typeof Office>('lib/ostrel-office/index.js');
  const xml = diagramSvgXml(node);
  return xml ? redrawn(await loadSvg(xml), width, height) : null;
}
