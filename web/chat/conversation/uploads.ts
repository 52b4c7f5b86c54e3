import { ref } from 'vue';
import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { isComposeImage, makeComposeFile } from '../wire/compose-file.ts';

/** Whose message the files are for. */
export interface UploadTarget {
  /** Null when nobody waits for the file any more, which ends the batch. */
  upload(file: File): Promise<{ path: string } | null>;
  attach(file: ComposeFile): void;
}

/**
 * Uploads what is attached to messages, one file after another in the order in which they were given. A file that fails
 * keeps none of the others from arriving. `target` is asked as soon as files are given.
 */
export function createUploads(target: () => UploadTarget, failed: (error: unknown) => void) {
  const uploading = ref(false);
  let lastBatch = Promise.resolve();

  async function uploadBatch(files: readonly File[], { upload, attach }: UploadTarget): Promise<void> {
    for (const file of files) {
      const { name, size, type } = file;
      try {
        const stored = await upload(file);
        if (!stored) return;
        const isImage = isComposeImage(stored.path, size, type.startsWith('image/'));
        attach(makeComposeFile(stored.path, name, size, 'upload', isImage));
      } catch (error) {
        failed(error);
      }
    }
  }

  async function uploadFiles(given: Iterable<File>): Promise<void> {
    const [files, whose] = [[...given], target()];
    const batch = lastBatch.then(() => uploadBatch(files, whose));
    lastBatch = batch;
    uploading.value = true;
    await batch;
    if (lastBatch === batch) uploading.value = false;
  }

  return { uploading, uploadFiles };
}
