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

/** Names a session that the model left untitled. It may outlast the turn, and never fails. */
export async function fillEmptyTitleIfNeeded(harness: AgentHarness, hooks?: HarnessHooks | null): Promise<void> {
  const { session, llm, model, logger } = harness;
  const { t } = harness.i18n;
  const { id } = session;
  if (session.title) return;
  try {
    const generated = await generateSessionTitle({ llm, model, messages: session.messages, t });
    // A session that was let go of meanwhile may be someone else's by now, or deleted.
    if (!generated || session.title || harness.session !== session || !session.locked) return;
    const title = session.setTitle(generated);
    hooks?.onSessionTitle?.({ id, title, displayTitle: session.displayTitle('', t('session.defaultTitle')) });
  } catch (error) {
    logger.warn(EVENTS.session.title, { id, error: errorMessage(error), phase: 'emptyTitleFill' });
  }
}
