import { ref } from 'vue';
import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { isComposeImage, makeComposeFile } from '../wire/compose-file.ts';

export interface UploadTarget {
  /** Null when nobody waits for the file any more, which ends the batch. */
  upload(file: File): Promise<{ path: string } | null>;
  attach(file: ComposeFile): void;
  failed(error: unknown): void;
}

/** Uploads what is attached to a message, one file after another and one batch at a time. */
export function createUploads({ upload, attach, failed }: UploadTarget) {
  const uploading = ref(false);

  /** A failure ends the batch; the files before it stay attached. */
  async function uploadFiles(files: Iterable<File>): Promise<void> {
    if (uploading.value) return;
    uploading.value = true;
    try {
      for (const file of files) {
        const { name, size, type } = file;
        const stored = await upload(file);
        if (!stored) return;
        const isImage = isComposeImage(stored.path, size, type.startsWith('image/'));
        attach(makeComposeFile(stored.path, name, size, 'upload', isImage));
      }
    } catch (error) {
      failed(error);
    } finally {
      uploading.value = false;
    }
  }

  return { uploading, uploadFiles };
}
