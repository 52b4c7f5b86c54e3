import { loadLib } from '../libs/load-lib.ts';

const SMALLEST_VERSION = 0;

export interface QrOptions {
  ecLevel?: 'L' | 'M' | 'Q' | 'H';
  cellSize?: number;
  margin?: number;
}

/** The SVG text of a QR code, which scales to its container. Rejects when the text is too long for any code. */
export async function makeQrSvg(text?: string | null, { ecLevel, cellSize, margin }: QrOptions = {}): Promise<string> {
  const code = (await loadLib('qrcode'))(SMALLEST_VERSION, ecLevel || 'M');
  code.addData(String(text ?? ''), 'Byte');
  code.make();
  return code.createSvgTag({ cellSize: cellSize || 4, margin: margin ?? 2, scalable: true });
}
