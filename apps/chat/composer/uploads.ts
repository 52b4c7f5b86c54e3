import { ref } from 'vue';
import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { makeComposeFile } from '../../../web/chat/wire/compose-file.ts';
import type { Session } from '../window/session.ts';

/** Says nothing of a transfer that the user cancelled. */
export function notifyUploadFailed({ os, t }: Shell, error: unknown): void {
  if (!asRecord(error).aborted) os.notify(t('uploadFailed'), errorMessage(error), { type: 'error' });
}

/** Uploads files into the session's workspace, one after another and one batch at a time. */
export function createUploader(shell: Shell, session: Session, onUploaded: (file: ComposeFile) => void) {
  const { os, t } = shell;
  const uploading = ref(false);

  /** A failure ends the batch; the files before it stay attached. */
  async function uploadFiles(files: Iterable<File>): Promise<void> {
    if (uploading.value) return;
    uploading.value = true;
    try {
      for (const file of files) {
        const stored = await session.unlessLeft(os.upload(file, '', { sid: session.state.sid }));
        if (!stored) return;
        onUploaded(makeComposeFile(stored.path, file.name, file.size, 'upload', file.type.startsWith('image/')));
        // Of a file that the server had already, the shell has told the user itself.
        if (!stored.deduped) shell.notifySuccess(t('uploaded', { name: file.name }));
      }
    } catch (error) {
      notifyUploadFailed(shell, error);
    } finally {
      uploading.value = false;
    }
  }

  return { uploading, uploadFiles };
}
