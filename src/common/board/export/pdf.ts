// A one-page PDF 1.4, as a string in which every character is one byte.
import { CONNECTOR_COLOR } from '../look.ts';
import { type PdfImage, pdfImage } from './pdf-images.ts';
import { pdfPath } from './pdf-path.ts';
import type { ExportPlan } from './plan.ts';
import type { Frame, Scene, SceneItem, Turn } from './scene-items.ts';
import { estimateWidth } from './text-lines.ts';

const BLACK = '0 0 0';

/** A standard Chinese font, which is not embedded: viewers without it show no text. */
const FONT = [
  '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H /DescendantFonts [',
  '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /W [1 95 500]',
  '/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>',
  '/FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880]',
  '/ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>] >>',
].join(' ');

/**
 * `Length` counts characters, which equals bytes as long as `data` holds no code above 255.
 */
const stream = (entries: string, data: string) => `<< ${entries}/Length ${data.length} >>\nstream\n${data}\nendstream`;

/** Lets RGBA data be embedded without unpacking it, by dropping the fourth component. */
const DROP_ALPHA = stream('/FunctionType 4 /Domain [0 1 0 1 0 1 0 1] /Range [0 1 0 1 0 1] ', '{pop}');

const numbers = (...values: number[]) => values.map((value) => value.toFixed(2)).join(' ');

/**
 * The drawing commands are built first, because that fills `images`; the pictures then become
 * numbered objects, followed by content, page, page list and catalogue.
 */
export function boardPdf({ items }: Pick<Scene, 'items'>, plan: ExportPlan): string {
  const { width, height } = plan;
  const images: PdfImage[] = [];
  // The matrix takes a board point (x, y) to (x - plan.x, plan.y + height - y), so the plan's
  // upper left corner lands at the top of the page.
  const commands = [
    ...(plan.background ? ['1 1 1 rg', `0 0 ${width} ${height} re`, 'f'] : []),
    // From here on, all is in board units. The page's own y grows upwards.
    `1 0 0 -1 ${numbers(-plan.x, plan.y + height)} cm`,
    ...items.flatMap((item) => itemCommands(item, images)),
  ];

  // The font has to stay first, since the page refers to it as `1 0 R`. `push` returns the new
  // length, which is the number of the object just added.
  const objects = [FONT];
  const add = (body: string) => objects.push(body);
  const tint = images.some(({ cs }) => cs === 'rgba') ? add(DROP_ALPHA) : 0;
  const resources = images.map((image, index) => `/Im${index} ${add(imageObject(image, tint))} 0 R`).join(' ');
  const content = add(stream('', commands.join('\n')));
  // The page names its parent before that exists, so both numbers are reckoned ahead and the two
  // objects must follow the content directly. Without pictures: font 1, content 2, page 3, pages
  // 4, catalogue 5.
  const [page, pages] = [content + 1, content + 2];
  add(
    `<< /Type /Page /Parent ${pages} 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${content} 0 R ` +
      `/Resources << /Font << /F1 1 0 R >> /XObject << ${resources} >> >> >>`,
  );
  add(`<< /Type /Pages /Kids [${page} 0 R] /Count 1 >>`);
  return pdfFile(objects, add(`<< /Type /Catalog /Pages ${pages} 0 R >>`));
}

const rectangle = ({ x, y, w, h }: Frame) => `${numbers(x, y, w, h)} re`;

/** A picture that the item shows is appended to `images`. */
function itemCommands(item: SceneItem, images: PdfImage[]): string[] {
  switch (item.kind) {
    case 'rect':
      return paint(rectangle(item), item);
    case 'path':
      return ['q', `1 0 0 1 ${numbers(item.x, item.y)} cm`, ...paint(pdfPath(item.d), item), 'Q'];
    case 'image': {
      const image = pdfImage(item.href);
      if (!image) return paint(rectangle(item), { stroke: CONNECTOR_COLOR });
      const box = item.box ?? { x: 0, y: 0, width: item.w, height: item.h };
      // PDF draws a picture in a unit square with its top at 1, so the height is negative here. A
      // box of 50 by 40 at (100, 0) amounts to `50 0 0 -40 100 40`: 1 lands at y 0, and 0 at y 40.
      const matrix = [numbers(box.width), '0 0', numbers(-box.height, item.x + box.x, item.y + box.y + box.height)];
      return ['q', rectangle(item), 'W n', `${matrix.join(' ')} cm /Im${images.push(image) - 1} Do`, 'Q'];
    }
    case 'text':
      return textCommands(item);
    case 'part':
      // The turn comes before the clip, so the clip turns with the contents.
      return [
        'q',
        ...(item.turn ? [`${matrixOf(item.turn)} cm`] : []),
        ...(item.clip ? [rectangle(item.clip), 'W n'] : []),
        ...item.items.flatMap((inner) => itemCommands(inner, images)),
        'Q',
      ];
  }
}

interface Paint {
  fill?: string;
  stroke?: string;
  width?: number;
  dash?: string;
}

function paint(path: string, { fill, stroke, width = 1, dash = '' }: Paint): string[] {
  // A fill that is not understood is left out, while such a stroke turns black.
  const [filling, drawing] = [pdfColor(fill), stroke && (pdfColor(stroke) ?? BLACK)];
  if (!path || (!filling && !drawing)) return [];
  return [
    ...(filling ? [`${filling} rg`] : []),
    ...(drawing ? [`${drawing} RG ${numbers(width)} w 1 J 1 j [${dash}] 0 d`] : []),
    path,
    filling && drawing ? 'B' : filling ? 'f' : 'S',
  ];
}

function textCommands({ x, y, text, size, line, color, centered }: SceneItem & { kind: 'text' }): string[] {
  return text.split('\n').flatMap((content, index) => {
    if (!content) return [];
    const left = centered ? x - estimateWidth(content, size, 400) / 2 : x;
    const baseline = y + index * line + 0.35 * size;
    // The -1 undoes the flip of the page, without which letters would stand on their heads.
    const place = `1 0 0 -1 ${numbers(left, baseline)} Tm`;
    return `BT /F1 ${size} Tf ${pdfColor(color) ?? BLACK} rg ${place} <${pdfHex(content)}> Tj ET`;
  });
}

function matrixOf({ x, y, angle, flipX, flipY }: Turn): string {
  const [sx, sy] = [flipX ? -1 : 1, flipY ? -1 : 1];
  const [a, b, c, d] = [Math.cos(angle) * sx, Math.sin(angle) * sx, -Math.sin(angle) * sy, Math.cos(angle) * sy];
  // The shift keeps (x, y) in place. Mirroring comes before turning: with x 10, angle 0 and
  // `flipX`, the shift is 20 and a point at 12 goes to 8.
  return [a, b, c, d, x - a * x - c * y, y - b * x - d * y].map((value) => value.toFixed(5)).join(' ');
}

/** Only "#rrggbb" is understood. */
function pdfColor(color = ''): string | undefined {
  const channels = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)?.slice(1);
  return channels?.map((channel) => (Number.parseInt(channel, 16) / 255).toFixed(3)).join(' ');
}

/** Two-byte codes, so characters beyond the basic plane are left out. */
function pdfHex(text: string): string {
  const codes = [...text].filter((char) => char.length === 1).map((char) => char.charCodeAt(0));
  return codes
    .map((code) => code.toString(16).padStart(4, '0'))
    .join('')
    .toUpperCase();
}

function imageObject({ w, h, cs, filter, decode, data }: PdfImage, tint: number): string {
  // Four named inputs are turned into RGB by the function object `tint`, so transparency is lost
  // but colours stay.
  const space = cs === 'rgba' ? `[/DeviceN [/R /G /B /A] /DeviceRGB ${tint} 0 R]` : cs;
  return stream(
    `/Type /XObject /Subtype /Image /Width ${w} /Height ${h} /ColorSpace ${space} /BitsPerComponent 8 /Filter ${filter} ${decode} `,
    data,
  );
}

function pdfFile(objects: readonly string[], root: number): string {
  let file = '%PDF-1.4\n';
  // Object 0 heads the list of free entries. An entry is 20 bytes long, line end included, because
  // readers compute its position.
  let table = '0000000000 65535 f \n';
  // The offset is noted before the object is appended, so it points at the object's first byte.
  for (const [index, body] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${body}\nendobj\n`;
  }
  const count = objects.length + 1;
  // `file.length` is where `xref` begins, and the count includes object 0.
  return `${file}xref\n0 ${count}\n${table}trailer\n<< /Size ${count} /Root ${root} 0 R >>\nstartxref\n${file.length}\n%%EOF`;
}
