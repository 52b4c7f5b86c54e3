import type * as Office from '../../../../web/office/index.ts';
import { importFromPage } from '../../../../web/widgets/library-loader.ts';
import type { DiagramItem } from '../blocks/blocks.ts';
import { canvasBytes, loadSvg, redrawn } from './canvas.ts';
import { imagePicture } from './images.ts';
import type { Picture } from './pictures.ts';

/** A drawn diagram as the preview shows it. */
export async function diagramPicture(item: DiagramItem): Promise<Picture | null> {
  const { node, width, height } = item;
  const canvas = node.querySelector('canvas');
  if (canvas) {
    const size = { width: Math.round(width) || canvas.width, height: Math.round(height) || canvas.height };
    return { bytes: await canvasBytes(canvas), type: 'png', ...size };
  }
  const image = node.querySelector('img');
  if (image) {
    return imagePicture({ ...item, kind: 'image', node: image, src: image.currentSrc || image.src, alt: image.alt });
  }
  if (width === 0 || height === 0) return null;
  const { diagramSvgXml } = await importFromPage<typeof Office>('lib/ostrel-office/index.js');
  const xml = diagramSvgXml(node);
  return xml ? redrawn(await loadSvg(xml), width, height) : null;
}
