// Renaming and deleting a stored session, with their dialogs. A failure is reported here, and counts as not done.

import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { osConfirm, osPrompt } from '../../services/dialogs/dialogs.ts';
import { notifyError } from '../../services/notices/notify-error.ts';

/** Gives the new title, or null when the session keeps its own. */
export async function renameSession(sid: string, current: string): Promise<string | null> {
  const title = (await osPrompt(t('sidebarRenamePrompt'), current, t('sidebarRename')))?.trim();
  if (!title || title === current) return null;
  try {
    const reply = await request('session_set_title', { sid, title });
    return reply.displayTitle || reply.title || title;
  } catch (error) {
    notifyError(error);
    return null;
  }
}

/** True when the session is gone. */
export async function deleteSession(sid: string): Promise<boolean> {
  if (!(await osConfirm(t('deleteChatConfirm')))) return false;
  try {
    await request('session_delete', { sid });
    return true;
  } catch (error) {
    notifyError(error);
    return false;
  }
}
