/*
 * Builds a PDF as bytes, with one JPEG filling each page. The inner `object` numbers objects by
 * the order of calls and notes where each starts; `write` keeps the running length those offsets
 * come from. References are computed ahead of the objects they name, so the order is fixed:
 * catalog, page list, three objects a page, then the information dictionary.
 */
import type { PdfPage } from '../contract.ts';
import { APP_NAME } from './page-identity.ts';
import { replaceable } from './replaceable.ts';
import { round } from './units.ts';

const encoder = new TextEncoder();

/** Text of the information dictionary: UTF-16 with its mark, in hexadecimal. */
function pdfText(text = ''): string {
  // Works on UTF-16 units, so a surrogate pair gives two groups; "A" becomes <FEFF0041>.
  const units = Array.from({ length: text.length }, (_, i) => text.charCodeAt(i).toString(16).padStart(4, '0'));
  return `<FEFF${units.join('').toUpperCase()}>`;
}

function timestamp(date: Date): string {
  const parts = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()];
  return date.getFullYear() + parts.map((part) => String(part).padStart(2, '0')).join('');
}

/** A PDF in which each page is one picture that fills it. */
export const buildPDF = replaceable((pages: PdfPage[], meta: { title?: string; author?: string } = {}): Blob => {
  const parts: Uint8Array<ArrayBuffer>[] = [];
  const offsets: number[] = [];
  let length = 0;

  function write(piece: string | Uint8Array): void {
    // Copies the bytes, so a later change to the caller's picture can't reach the file.
    const bytes = typeof piece === 'string' ? encoder.encode(piece) : new Uint8Array(piece);
    parts.push(bytes);
    length += bytes.length;
  }

  function object(...body: (string | Uint8Array)[]): void {
    // Must come before the write: the new count is also the object's number.
    offsets.push(length);
    write(`${offsets.length} 0 obj\n`);
    body.forEach(write);
    write('\nendobj\n');
  }

  write('%PDF-1.4\n');
  write(Uint8Array.of(0x25, 0xe2, 0xe3, 0xcf, 0xd3, 0x0a));
  object('<< /Type /Catalog /Pages 2 0 R >>');
  object(`<< /Type /Pages /Kids [${pages.map((_, i) => `${3 + 3 * i} 0 R`).join(' ')}] /Count ${pages.length} >>`);
  // Page 0 takes objects 3, 4 and 5, page 1 takes 6, 7 and 8.
  pages.forEach(({ pw, ph, iw, ih, jpeg }, i) => {
    const [width, height] = [round(pw), round(ph)];
    const content = `q ${width} 0 0 ${height} 0 0 cm /Im${i} Do Q`;
    const image = `/Width ${iw} /Height ${ih} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode`;
    object(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Resources`,
      ` << /XObject << /Im${i} ${5 + 3 * i} 0 R >> >> /Contents ${4 + 3 * i} 0 R >>`,
    );
    // The content is plain ASCII, so its character count is its byte count.
    object(`<< /Length ${content.length} >>\nstream\n${content}\nendstream`);
    object(`<< /Type /XObject /Subtype /Image ${image} /Length ${jpeg.length} >>\nstream\n`, jpeg, '\nendstream');
  });
  object(
    `<< /Title ${pdfText(meta.title)} /Author ${pdfText(meta.author)} /Producer ${pdfText(APP_NAME)}`,
    ` /CreationDate (D:${timestamp(new Date())}) >>`,
  );

  const table = length;
  // Each entry must be exactly 20 bytes, hence the space before the line feed.
  const entries = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`);
  write(`xref\n0 ${offsets.length + 1}\n0000000000 65535 f \n${entries.join('')}`);
  write(
    `trailer\n<< /Size ${offsets.length + 1} /Root 1 0 R /Info ${offsets.length} 0 R >>\nstartxref\n${table}\n%%EOF\n`,
  );
  return new Blob(parts, { type: 'application/pdf' });
});
