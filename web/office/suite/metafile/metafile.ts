import { toBlob } from './canvas.ts';
import { playEmf } from './emf.ts';
import { playWmf } from './wmf.ts';

const EMF_SIGNATURE = 0x464d4520;

/** Windows Metafiles and Enhanced Metafiles as pictures that a page can show. */
export const metafile = {
  /** Says on the console which records fail. */
  debug: false,

  async toPNG(data: Uint8Array | ArrayBuffer, kind?: string, maxSize = 1200): Promise<Blob | null> {
    try {
      const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
      const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
      const enhanced = kind === 'emf' || (bytes.length > 44 && view.getUint32(40, true) === EMF_SIGNATURE);
      const canvas = enhanced ? playEmf(bytes, maxSize, metafile.debug) : playWmf(bytes, maxSize, metafile.debug);
      return canvas && (await toBlob(canvas));
    } catch (error) {
      console.warn('metafile', error);
      return null;
    }
  },
};
