import { shallowReactive } from 'vue';
import { canvasId } from '../../../../src/common/board/model/ids.ts';
import { DRAW_EXT, imagePasteMime } from '../../../../src/common/board/model/pictures.ts';
import type { DrawingFile } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import { runtimeAsset } from '../../entries/files.ts';

export type Pictures = ReturnType<typeof createPictures>;

interface AddedPicture {
  fileId: string;
  file: DrawingFile;
  /** Ends when the picture is stored. Gives the file with its bytes in place of an attachment when it can't be. */
  stored: Promise<DrawingFile | null>;
}

/**
 * The pictures on a board. Each is an attachment of the board's entry from the first moment on, so that no draft and no
 * save carries its bytes. Its address holds the page's access token, and so is made anew wherever it shows.
 */
export function createPictures({ kb, id }: Pick<OpenedDocument, 'kb' | 'id'>, os: Pick<Os, 'fileUrl' | 'uploadPart'>) {
  /** Addresses of pictures that were added here, for as long as the page lives. */
  const local = shallowReactive(new Map<string, string>());

  async function upload(picture: Blob, name: string): Promise<DrawingFile | null> {
    try {
      await os.uploadPart(picture, runtimeAsset(kb, id, name), { complete: true });
      return null;
    } catch {
      // The board then holds the picture itself until it is saved, which makes it an attachment.
      return { mimeType: picture.type, dataURL: await dataUrlOf(picture) };
    }
  }

  return {
    urlOf(fileId: string, { asset, entry, dataURL = '' }: DrawingFile = {}): string {
      const address = local.get(fileId);
      if (address) return address;
      return asset ? os.fileUrl(runtimeAsset(kb, entry || id, asset)) : dataURL;
    },

    /** Null for something that is no picture. */
    add(picture: Blob): AddedPicture | null {
      if (!imagePasteMime(picture.type)) return null;
      const fileId = canvasId('d');
      const name = `drawing-${fileId}.${DRAW_EXT[picture.type.toLowerCase()]}`;
      local.set(fileId, URL.createObjectURL(picture));
      const file = { mimeType: picture.type, asset: name, entry: id };
      return { fileId, file, stored: upload(picture, name) };
    },

    dispose(): void {
      for (const address of local.values()) URL.revokeObjectURL(address);
      local.clear();
    },
  };
}

export async function dataUrlOf(blob: Blob): Promise<string> {
  const reader = new FileReader();
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  reader.addEventListener('load', () => resolve(String(reader.result)));
  reader.addEventListener('error', () => reject(reader.error ?? new Error('unreadable')));
  reader.readAsDataURL(blob);
  return promise;
}
