/*
 * Sets a session's title, either from the text in the request or from one that the model proposes
 * out of the dialogue. Both ops end in `rename`, which changes the session, announces the new
 * title and returns what the reply carries. `suggestTitle` only computes a title, so a refusal
 * there leaves the old one in place.
 */
import { formatSessionDialogue } from '../../../agent/sessions/dialogue.ts';
import { getSessionSummary } from '../../../agent/sessions/listing.ts';
import { readSessionMessages } from '../../../agent/sessions/readers.ts';
import { Session } from '../../../agent/sessions/session.ts';
import { generateSessionTitle, normalizeSessionTitle } from '../../../agent/sessions/title.ts';
import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { SessionTitle } from '../../../common/protocol/payloads/session.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { type OpHandlers, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';

/** Naming a session, open or not, by hand or by the model. */
export function sessionTitleOps({ paths, bus, settings, logger }: Core, { slots, listing }: Sessions): OpHandlers {
  const { t } = settings;

  function rename(sid: string, wanted: string): SessionTitle {
    const slot = slots.get(sid);
    // An open session is changed through its own object, so that memory and file do not part ways;
    // a closed one is loaded for this purpose.
    const session = slot?.harness.session ?? Session.load(paths, logger, sid);
    if (!session) throw new Refusal(t('web.sessionNotFound'));
    const title = session.setTitle(wanted);
    const titles = { sid, title, displayTitle: session.displayTitle('', t('session.defaultTitle')) };
    listing.scheduleSessionsBroadcast();
    // Session lists are refreshed in either case, but only an open session has a slot to broadcast
    // to.
    if (slot) bus.broadcastSlot(slot, { e: 'session_title', ...titles });
    return titles;
  }

  async function suggestTitle(sid: string): Promise<string> {
    const slot = slots.get(sid);
    if (slot?.busy) throw new Refusal(t('web.sessionBusy'));
    const messages = slot?.harness.session.messages ?? readSessionMessages(paths, sid);
    // Without any dialogue there is nothing to name, so the model is not called.
    if (!formatSessionDialogue(messages, t).trim()) throw new Refusal(t('web.sessionNotFound'));

    const { config } = settings;
    // The `||` also skips an empty model name, down to the configured default.
    const model = slot?.harness.model || getSessionSummary(paths, sid)?.model || config.llm.defaultModel;
    const title = await generateSessionTitle({ llm: createLLM(config, logger, { paths }), model, messages, t });
    if (!title) throw new Refusal(t('web.sessionAutoTitleFailed'));
    return title;
  }

  return {
    [WS_OPS.sessionSetTitle](conn, msg) {
      if (!msg.sid) throw new Refusal(t('web.sessionNotFound'));
      // Normalizing comes before the check, so a title of which nothing remains is refused.
      const title = normalizeSessionTitle(asText(msg.title));
      if (!title) throw new Refusal(t('web.sessionTitleEmpty'));
      bus.reply(conn, msg, { e: 'session_titled', ...rename(msg.sid, title) });
    },

    async [WS_OPS.sessionAutotitle](conn, msg) {
      // `rename` runs after the wait and looks the slot up again, because the session may have
      // been opened or closed meanwhile.
      bus.reply(conn, msg, { e: 'session_autotitled', ...rename(msg.sid, await suggestTitle(msg.sid)) });
    },
  };
}
