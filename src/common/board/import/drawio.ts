import { decodeXml } from '../../xml.ts';
import { boundsOf } from '../geometry/boxes.ts';
import type { Box, Canvas, Point } from '../model/records.ts';
import { createSketch } from '../model/sketch.ts';
import { attr, tagsOf } from '../model/xml.ts';

const MAX_INFLATED_CHARS = 64 * 1024 * 1024;

interface Cell {
  id: string;
  value: string;
  style: string;
  parent: string;
  source: string;
  target: string;
  vertex: boolean;
  edge: boolean;
  /** Relative to the parent, when that is a vertex. */
  geometry?: Box;
}

/** The vertices of a draw.io diagram, plain or compressed, as cards whose top left corner lies at the given point. */
export async function drawioToCanvas(text: string, { x = 0, y = 0 } = {}): Promise<Canvas> {
  const cells = mxCells(await drawioSource(text));
  const byId = new Map(cells.map((cell) => [cell.id, cell]));
  const vertices = cells.flatMap((cell) =>
    cell.vertex && cell.geometry ? { ...cell.geometry, ...drawioOrigin(cell, byId), cell } : [],
  );
  const corner = boundsOf(vertices);

  const sketch = createSketch();
  const cards = new Map(
    vertices.map(({ cell, ...box }) => [
      cell.id,
      sketch.card({ ...box, x: box.x - corner.x + x, y: box.y - corner.y + y, text: drawioPlain(cell.value) }),
    ]),
  );
  for (const { edge, source, target, value, style } of cells) {
    if (!edge || !source || !target) continue;
    sketch.link(cards.get(source), cards.get(target), { label: drawioPlain(value), toEnd: drawioArrow(style) });
  }
  return sketch.canvas;
}

/** Of a compressed file only the first page is read. */
async function drawioSource(text: string): Promise<string> {
  if (/<mx(GraphModel|Cell)/i.test(text)) return text;
  const [open, close] = tagsOf(text, 'diagram');
  const inflated = open && close ? await inflateDrawio(text.slice(open.end, close.start).replace(/\s/g, '')) : '';
  try {
    return decodeURIComponent(inflated);
  } catch {
    // Some writers leave the percent-encoding out.
    return inflated;
  }
}

async function inflateDrawio(base64: string): Promise<string> {
  try {
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
    const reader = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader();
    const decoder = new TextDecoder();
    let text = '';
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      text += decoder.decode(chunk.value, { stream: true });
      if (text.length > MAX_INFLATED_CHARS) return await reader.cancel().then(() => '');
    }
    return text;
  } catch {
    // What cannot be unpacked is an empty diagram, like any other file that is not one.
    return '';
  }
}

function mxCells(xml: string): Cell[] {
  const cells: Cell[] = [];
  let open: Cell | undefined;
  for (const { name, closing, selfClosing, text } of tagsOf(xml, 'mxCell', 'mxGeometry')) {
    if (name === 'mxcell') {
      const cell = closing ? undefined : cellOf(text);
      if (cell) cells.push(cell);
      open = selfClosing ? undefined : cell;
    } else if (open && !closing) {
      open.geometry ??= geometryOf(text);
    }
  }
  return cells;
}

function cellOf(tag: string): Cell {
  const read = (name: string) => attr(tag, name);
  return {
    id: read('id'),
    value: read('value'),
    style: read('style'),
    parent: read('parent'),
    source: read('source'),
    target: read('target'),
    vertex: read('vertex') === '1',
    edge: read('edge') === '1',
  };
}

function geometryOf(tag: string): Box {
  const read = (name: string) => Number(attr(tag, name));
  return { x: read('x') || 0, y: read('y') || 0, width: read('width') || 120, height: read('height') || 60 };
}

/** A cell's absolute position, through the containers that it lies in. */
function drawioOrigin(cell: Cell, byId: Map<string, Cell>): Point {
  const origin = { x: 0, y: 0 };
  const visited = new Set<Cell>();
  for (let at: Cell | undefined = cell; at?.vertex && !visited.has(at); at = byId.get(at.parent)) {
    visited.add(at);
    origin.x += at.geometry?.x ?? 0;
    origin.y += at.geometry?.y ?? 0;
  }
  return origin;
}

const drawioArrow = (style: string) => (style.split(';').includes('endArrow=none') ? undefined : 'arrow');

/** Each line after the first may be an element of its own, which an empty line has a break in. */
function drawioPlain(html: string): string {
  const text = html
    .replace(/<br ?\/?>(?=<\/div>)/gi, '')
    .replace(/<br ?\/?>|<(?:div|p|li)(?: [^<>]*)?>/gi, '\n')
    .replace(/<[^<>]*>/g, '')
    .replaceAll('&nbsp;', ' ');
  return decodeXml(text).trim();
}
