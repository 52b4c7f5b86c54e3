import { isSessionLocked } from '../../agent/sessions/lock.ts';
import { Session } from '../../agent/sessions/session.ts';
import { generateSessionTitle } from '../../agent/sessions/title.ts';
import type { KnowledgeCitation } from '../../common/citation.ts';
import { errorMessage } from '../../common/errors.ts';
import { citationsMessage } from '../../common/message/record.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { AgentHarness } from './contract.ts';
import type { HarnessHooks } from './options.ts';

/** Appends the knowledge citations that the turn gathered, and gives them. */
export async function recordCitations({ knowledge, session, logger }: AgentHarness): Promise<KnowledgeCitation[]> {
  let citations: KnowledgeCitation[] = [];
  try {
    citations = (await knowledge?.takeCitations?.(session.id)) ?? [];
  } catch (error) {
    logger.warn(EVENTS.knowledge.serviceError, { error: errorMessage(error) });
  }
  if (citations.length > 0) {
    session.addMessage(citationsMessage(citations));
    await session.flush();
  }
  return citations;
}

/** A session that was let go of meanwhile is read again. Null when it is someone else's by now, or deleted. */
function openOrStored({ session, paths, logger }: AgentHarness): Session | null {
  if (session.locked) return session;
  return isSessionLocked(paths, session.id) ? null : Session.load(paths, logger, session.id);
}

/** Names a session that the model left untitled. It may outlast the turn, and never fails. */
export async function fillEmptyTitleIfNeeded(harness: AgentHarness, hooks?: HarnessHooks | null): Promise<void> {
  const { session, llm, model, logger } = harness;
  const { t } = harness.i18n;
  const { id } = session;
  if (session.title) return;
  try {
    const generated = await generateSessionTitle({ llm, model, messages: session.messages, t });
    if (!generated || harness.session !== session) return;
    const untitled = openOrStored(harness);
    if (!untitled || untitled.title) return;
    const title = untitled.setTitle(generated);
    hooks?.onSessionTitle?.({ id, title, displayTitle: untitled.displayTitle('', t('session.defaultTitle')) });
  } catch (error) {
    logger.warn(EVENTS.session.title, { id, error: errorMessage(error), phase: 'emptyTitleFill' });
  }
}
