import { Parser } from 'htmlparser2';
import { percentDecode } from '../../../common/urls.ts';

// A drawing can use its own parts again and again, and those the parts in them: two kilobytes then ask for billions of
// shapes, and every page that shows the picture stands still.

/** A browser needs about a second for so many used shapes. */
const MAX_SHAPES = 10_000;
/** What is large because it was written out is its author's work. */
const MAX_FACTOR = 5;
/** By how much the abbreviations that a document declares may lengthen it. */
const MAX_LONGER = 2_000_000;
const MULTIPLIES = /<(?:[\w.-]+:)?use\b|<!ENTITY|data:image\/svg/i;

interface Shape {
  children: Shape[];
  /** The id of the part that it shows. */
  uses?: string;
  count?: number;
}

/** Whether a picture asks for far more shapes than it holds. */
export function multipliesShapes(svg: string): boolean {
  if (!MULTIPLIES.test(svg)) return false;
  const text = withEntities(svg);
  if (text.length > svg.length + MAX_LONGER) return true;

  const root: Shape = { children: [] };
  const open = [root];
  const byId = new Map<string, Shape>();
  let written = 0;
  let holdsTrap = false;
  const parser = new Parser(
    {
      onopentag(_tag, { id, href, 'xlink:href': address = href ?? '' }) {
        const shape: Shape = { children: [] };
        written++;
        open.at(-1)?.children.push(shape);
        open.push(shape);
        if (id) byId.set(id, shape);
        if (address.startsWith('#')) shape.uses = address.slice(1);
        else if (/^\s*data:image\/svg/i.test(address)) holdsTrap ||= multipliesShapes(dataText(address));
      },
      onclosetag: () => void open.pop(),
    },
    { xmlMode: true },
  );
  parser.end(text);
  return holdsTrap || countShapes(root, byId) > Math.max(MAX_SHAPES, written * MAX_FACTOR);
}

function countShapes(shape: Shape, byId: ReadonlyMap<string, Shape>): number {
  if (shape.count !== undefined) return shape.count;
  // A part that shows itself is not drawn.
  shape.count = 0;
  const used = byId.get(shape.uses ?? '');
  const parts = used ? [...shape.children, used] : shape.children;
  const count = parts.reduce((sum, part) => sum + countShapes(part, byId), 1);
  shape.count = count;
  return count;
}

/** Replaces the abbreviations that a document declares for itself, which may hold one another. */
function withEntities(svg: string): string {
  const declared = svg.matchAll(/<!ENTITY\s+([\w.-]+)\s+(?:"([^"]*)"|'([^']*)')/g);
  const entities = new Map(Array.from(declared, ([, name, double, single]) => [name, double ?? single ?? '']));
  let text = svg;
  for (let before = ''; text !== before && entities.size > 0 && text.length <= svg.length + MAX_LONGER;) {
    before = text;
    text = text.replace(/&([\w.-]+);/g, (written, name: string) => entities.get(name) ?? written);
  }
  return text;
}

function dataText(address: string): string {
  const comma = address.indexOf(',');
  const data = address.slice(comma + 1);
  const isBase64 = /;base64\s*$/i.test(address.slice(0, comma));
  return isBase64 ? Buffer.from(data, 'base64').toString() : (percentDecode(data) ?? data);
}
