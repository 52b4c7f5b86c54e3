// Renaming and deleting a stored session, with their dialogs. A failure is reported here, and counts as not done.

import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import { t } from '../../core/i18n/translate.ts';
import { expectEvent } from '../../core/socket/answers.ts';
import { wsRequest } from '../../core/socket/client.ts';
import { osConfirm, osPrompt } from '../../services/dialogs/dialogs.ts';
import { notifyError } from '../../services/notices/notify-error.ts';

/** Gives the new title, or null when the session keeps its own. */
export async function renameSession(sid: string, current: string): Promise<string | null> {
  const title = (await osPrompt(t('sidebarRenamePrompt'), current, t('sidebarRename')))?.trim();
  if (!title || title === current) return null;
  try {
    const reply = expectEvent(
      WS_EVENTS.session.sessionTitled,
      await wsRequest({ op: WS_OPS.sessionSetTitle, sid, title }),
    );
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
    expectEvent(WS_EVENTS.session.sessionDeleted, await wsRequest({ op: WS_OPS.sessionDelete, sid }));
    return true;
  } catch (error) {
    notifyError(error);
    return false;
  }
}
