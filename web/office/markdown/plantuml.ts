import { officeHost } from '../config.ts';

/** In this order, where others have A to Z first. */
const ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-_';

/** The picture that the user's PlantUML server draws. Without one, nobody gets to read the source. */
export async function plantUmlPicture(source: string): Promise<HTMLImageElement> {
  const server = officeHost().plantumlServer?.().replace(/\/+$/, '');
  if (!server) throw new Error('No PlantUML server');
  const picture = Object.assign(new Image(), { alt: source, src: `${server}/svg/${await encode(source)}` });
  await picture.decode();
  return picture;
}

async function encode(source: string): Promise<string> {
  const packed = new Blob([source]).stream().pipeThrough(new CompressionStream('deflate-raw'));
  const bytes = new Uint8Array(await new Response(packed).arrayBuffer());
  let text = '';
  for (let at = 0; at < bytes.length; at += 3) {
    const bits = ((bytes[at] ?? 0) << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0);
    for (const shift of [18, 12, 6, 0]) text += ALPHABET[(bits >> shift) & 63];
  }
  return text;
}
