import { shallowReactive } from 'vue';
import { canvasId } from '../../../../src/common/board/model/ids.ts';
import { DRAW_EXT, imagePasteMime, nodeImageUrl, parseDataUrl } from '../../../../src/common/board/model/pictures.ts';
import type { DrawingFile } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { fromBase64 } from '../../../../web/widgets/base64.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import { runtimeAsset } from '../../entries/files.ts';

export type Pictures = ReturnType<typeof createPictures>;

export interface AddedPicture {
  fileId: string;
  file: DrawingFile;
  /**
   * To be called once the picture is on the board, so that there is something to save. Gives the file with its bytes in
   * place of an attachment when it can't be stored.
   */
  store(): Promise<DrawingFile | null>;
}

interface Context {
  os: Pick<Os, 'fileUrl' | 'uploadPart'>;
  /** Makes sure that there is an entry for files to belong to. */
  makeEntry(): Promise<boolean>;
}

/**
 * The pictures on a board. Each is an attachment of the board's entry from the first moment on, so that no draft and no
 * save carries its bytes. Its address holds the page's access token, and so is made anew wherever it shows.
 */
export function createPictures({ kb, id }: Pick<OpenedDocument, 'kb' | 'id'>, { os, makeEntry }: Context) {
  /** The pictures that were added here. */
  const local = shallowReactive(new Map<string, { picture: Blob; url: string }>());
  const addressOf = ({ asset, entry, dataURL = '' }: DrawingFile) =>
    asset ? os.fileUrl(runtimeAsset(kb, entry || id, asset)) : nodeImageUrl(dataURL);

  async function upload(picture: Blob, name: string): Promise<DrawingFile | null> {
    try {
      if (await makeEntry()) {
        await os.uploadPart(picture, runtimeAsset(kb, id, name), { complete: true });
        return null;
      }
    } catch {
      // The picture is kept all the same, as follows.
    }
    // The board then holds the picture itself until it is saved, which makes it an attachment.
    return { mimeType: picture.type, dataURL: await dataUrlOf(picture) };
  }

  return {
    /** The address of a picture. Only an image can use it: the page may not read an address of its own making. */
    urlOf: (fileId: string, file: DrawingFile = {}): string => local.get(fileId)?.url ?? addressOf(file),

    /** Null when the picture can't be read. */
    async read(fileId: string, file: DrawingFile): Promise<Blob | null> {
      const added = local.get(fileId);
      return added?.picture ?? readPicture(addressOf(file));
    },

    /** Null for something that is no picture. */
    add(picture: Blob): AddedPicture | null {
      if (!imagePasteMime(picture.type)) return null;
      const fileId = canvasId('d');
      const name = `drawing-${fileId}.${DRAW_EXT[picture.type.toLowerCase()]}`;
      local.set(fileId, { picture, url: URL.createObjectURL(picture) });
      const file = { mimeType: picture.type, asset: name, entry: id };
      return { fileId, file, store: () => upload(picture, name) };
    },

    dispose(): void {
      for (const { url } of local.values()) URL.revokeObjectURL(url);
      local.clear();
    },
  };
}

/** Null when it can't be read. */
export async function readPicture(url: string): Promise<Blob | null> {
  const embedded = parseDataUrl(url);
  // The page may not fetch such an address.
  if (embedded) return new Blob([fromBase64(embedded.base64)], { type: embedded.mime });
  if (!url) return null;
  try {
    const response = await fetch(url);
    return response.ok ? await response.blob() : null;
  } catch {
    return null;
  }
}

export async function dataUrlOf(blob: Blob): Promise<string> {
  const reader = new FileReader();
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  reader.addEventListener('load', () => resolve(String(reader.result)));
  reader.addEventListener('error', () => reject(reader.error ?? new Error('unreadable')));
  reader.readAsDataURL(blob);
  return promise;
}
