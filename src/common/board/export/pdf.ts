// A one-page PDF 1.4, as a string in which every character is one byte.
import type { Pair } from '../model/records.ts';
import { type PdfImage, pdfImage } from './pdf-images.ts';
import { CONNECTOR_GREY, type ExportPlan, type Frame, LEADING, type Scene, type SceneItem } from './scene.ts';

const BLACK = '0 0 0';
/** How far along its tangents a Bézier curve reaches to pass for a quarter circle. */
const KAPPA = 0.5522847498;

/** A standard Chinese font, which is not embedded: viewers without it show no text. */
const FONT = [
  '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H /DescendantFonts [',
  '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /W [1 95 500]',
  '/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>',
  '/FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880]',
  '/ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>] >>',
].join(' ');

const stream = (entries: string, data: string) => `<< ${entries}/Length ${data.length} >>\nstream\n${data}\nendstream`;

/** Lets RGBA data be embedded without unpacking it, by dropping the fourth component. */
const DROP_ALPHA = stream('/FunctionType 4 /Domain [0 1 0 1 0 1 0 1] /Range [0 1 0 1 0 1] ', '{pop}');

const numbers = (...values: number[]) => values.map((value) => value.toFixed(2)).join(' ');

export function boardPdf({ items }: Pick<Scene, 'items'>, plan: ExportPlan): string {
  const { width, height } = plan;
  const images: PdfImage[] = [];
  const commands = [
    ...(plan.background ? ['1 1 1 rg', `0 0 ${width} ${height} re`, 'f'] : []),
    ...items.flatMap((item) => itemCommands(item, plan, images)),
  ];

  const objects = [FONT];
  const add = (body: string) => objects.push(body);
  const tint = images.some(({ cs }) => cs === 'rgba') ? add(DROP_ALPHA) : 0;
  const resources = images.map((image, index) => `/Im${index} ${add(imageObject(image, tint))} 0 R`).join(' ');
  const content = add(stream('', commands.join('\n')));
  const [page, pages] = [content + 1, content + 2];
  add(
    `<< /Type /Page /Parent ${pages} 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${content} 0 R ` +
      `/Resources << /Font << /F1 1 0 R >> /XObject << ${resources} >> >> >>`,
  );
  add(`<< /Type /Pages /Kids [${page} 0 R] /Count 1 >>`);
  return pdfFile(objects, add(`<< /Type /Catalog /Pages ${pages} 0 R >>`));
}

/** A picture that the item shows is appended to `images`. */
function itemCommands(item: SceneItem, plan: ExportPlan, images: PdfImage[]): string[] {
  // The page's y grows upwards.
  const onPage = (x: number, y: number): Pair => [x - plan.x, plan.height - (y - plan.y)];
  const lowerLeft = ({ x, y, h }: Frame) => onPage(x, y + h);
  const rectangle = (frame: Frame) => `${numbers(...lowerLeft(frame), frame.w, frame.h)} re`;
  const strokeIn = (color: string) => `${pdfColor(color) ?? BLACK} RG`;

  switch (item.kind) {
    case 'image': {
      const image = pdfImage(item.href);
      if (!image) return [rectangle(item), strokeIn(CONNECTOR_GREY), 'S'];
      return [`q ${numbers(item.w)} 0 0 ${numbers(item.h, ...lowerLeft(item))} cm /Im${images.push(image) - 1} Do Q`];
    }
    case 'rect': {
      const fill = pdfColor(item.fill);
      if (!fill) return [rectangle(item), strokeIn(item.stroke), 'S'];
      return [rectangle(item), `${fill} rg`, ...(pdfColor(item.stroke) ? [strokeIn(item.stroke), 'B'] : ['f'])];
    }
    case 'ellipse':
      return [...pdfEllipse(...lowerLeft(item), item.w, item.h), strokeIn(item.stroke), 'S'];
    case 'line': {
      const path = item.points.map((point, index) => `${numbers(...onPage(...point))} ${index === 0 ? 'm' : 'l'}`);
      return path.length < 2 ? [] : [...path, strokeIn(item.color), `${numbers(item.width)} w`, 'S'];
    }
    case 'text':
      return item.text.split(/\r?\n/).flatMap((line, index) => {
        const start = numbers(...onPage(item.x, item.y + index * (item.size + LEADING)));
        return line
          ? `BT /F1 ${item.size} Tf ${pdfColor(item.color) ?? BLACK} rg ${start} Td <${pdfHex(line)}> Tj ET`
          : [];
      });
  }
}

function pdfEllipse(x: number, y: number, w: number, h: number): string[] {
  const [cx, cy, right, top] = [x + w / 2, y + h / 2, x + w, y + h];
  const [kx, ky] = [(KAPPA * w) / 2, (KAPPA * h) / 2];
  return [
    `${numbers(right, cy)} m`,
    `${numbers(right, cy - ky, cx + kx, y, cx, y)} c`,
    `${numbers(cx - kx, y, x, cy - ky, x, cy)} c`,
    `${numbers(x, cy + ky, cx - kx, top, cx, top)} c`,
    `${numbers(cx + kx, top, right, cy + ky, right, cy)} c`,
  ];
}

/** Only "#rrggbb" is understood. */
function pdfColor(color = ''): string | undefined {
  const channels = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)?.slice(1);
  return channels?.map((channel) => (Number.parseInt(channel, 16) / 255).toFixed(3)).join(' ');
}

/** Two-byte codes, so characters beyond the basic plane are left out. */
function pdfHex(text: string): string {
  const codes = [...text].filter((char) => char.length === 1).map((char) => char.charCodeAt(0));
  return [0xfeff, ...codes]
    .map((code) => code.toString(16).padStart(4, '0'))
    .join('')
    .toUpperCase();
}

function imageObject({ w, h, cs, filter, decode, data }: PdfImage, tint: number): string {
  const space = cs === 'rgba' ? `[/DeviceN [/R /G /B /A] /DeviceRGB ${tint} 0 R]` : cs;
  return stream(
    `/Type /XObject /Subtype /Image /Width ${w} /Height ${h} /ColorSpace ${space} /BitsPerComponent 8 /Filter ${filter} ${decode} `,
    data,
  );
}

function pdfFile(objects: readonly string[], root: number): string {
  let file = '%PDF-1.4\n';
  let table = '0000000000 65535 f \n';
  for (const [index, body] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${body}\nendobj\n`;
  }
  const count = objects.length + 1;
  return `${file}xref\n0 ${count}\n${table}trailer\n<< /Size ${count} /Root ${root} 0 R >>\nstartxref\n${file.length}\n%%EOF`;
}
