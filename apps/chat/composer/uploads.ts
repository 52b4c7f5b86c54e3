import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createUploads, type UploadTarget } from '../../../web/chat/conversation/uploads.ts';
import type { Session } from '../window/session.ts';

/** Says nothing of a transfer that the user cancelled. */
export function notifyUploadFailed({ os, t }: Shell, error: unknown): void {
  if (!asRecord(error).aborted) os.notify(t('uploadFailed'), errorMessage(error), { type: 'error' });
}

/** Uploads files into the workspace of the session that the window shows when they are given. */
export function createUploader(shell: Shell, session: Session, attach: (file: ComposeFile) => void) {
  const { os, t } = shell;

  function shownSession(): UploadTarget {
    const { sid } = session.state;
    return {
      attach,
      async upload(file) {
        if (session.state.sid !== sid) return null;
        const stored = await session.unlessLeft(os.upload(file, '', { sid }));
        // Of a file that the server had already, the shell has told the user itself.
        if (stored && !stored.deduped) shell.notifySuccess(t('uploaded', { name: file.name }));
        return stored;
      },
    };
  }

  return createUploads(shownSession, (error) => notifyUploadFailed(shell, error));
}
