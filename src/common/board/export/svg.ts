import { DEFAULT_INK } from '../model/records.ts';
import { escapeXml } from '../../xml.ts';
import { CONNECTOR_GREY, type ExportPlan, LEADING, type Scene, type SceneItem } from './scene.ts';

/** Every value is escaped, since even a colour may come from an imported file. */
function element(name: string, attributes: Record<string, string | number>, content?: string): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeXml(String(value))}"`);
  return `<${name}${written.join('')}${content === undefined ? '/>' : `>${content}</${name}>`}`;
}

export function boardSvg({ items }: Pick<Scene, 'items'>, plan: ExportPlan): string {
  const background = plan.background && element('rect', { width: '100%', height: '100%', fill: plan.background });
  return element(
    'svg',
    {
      xmlns: 'http://www.w3.org/2000/svg',
      width: plan.pixelWidth,
      height: plan.pixelHeight,
      viewBox: `0 0 ${plan.width} ${plan.height}`,
    },
    background + items.map((item) => itemSvg(item, plan)).join(''),
  );
}

function itemSvg(item: SceneItem, plan: ExportPlan): string {
  if (item.kind === 'line') {
    return element('polyline', {
      points: item.points.map(([x, y]) => `${x - plan.x},${y - plan.y}`).join(' '),
      fill: 'none',
      stroke: item.color,
      'stroke-width': item.width,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
    });
  }

  const [x, y] = [item.x - plan.x, item.y - plan.y];
  if (item.kind === 'text') {
    const font = { 'font-size': item.size, 'font-family': 'sans-serif', fill: item.color || DEFAULT_INK };
    return item.text
      .split(/\r?\n/)
      .map((line, index) => element('text', { x, y: y + index * (item.size + LEADING), ...font }, escapeXml(line)))
      .join('');
  }

  const { w: width, h: height } = item;
  const frame = { x, y, width, height };
  switch (item.kind) {
    case 'rect':
      return element('rect', {
        ...frame,
        fill: item.fill || 'none',
        stroke: item.stroke || 'none',
        'stroke-width': item.width ?? 1,
      });
    case 'ellipse': {
      const shape = { cx: x + width / 2, cy: y + height / 2, rx: Math.max(1, width / 2), ry: Math.max(1, height / 2) };
      return element('ellipse', { ...shape, fill: 'none', stroke: item.stroke, 'stroke-width': item.width });
    }
    case 'image': {
      if (!item.href) return element('rect', { ...frame, fill: 'none', stroke: CONNECTOR_GREY });
      const picture = element('image', {
        href: item.href,
        x: 0,
        y: 0,
        width,
        height,
        ...item.box,
        preserveAspectRatio: 'none',
      });
      // The nested viewport clips a cropped picture to its frame.
      return element('svg', { ...frame, viewBox: `0 0 ${width} ${height}` }, picture);
    }
  }
}
