import { type Message, systemMessage, userMessage } from '../../common/message/record.ts';
import { stripMountedDirDraft } from '../../common/mounted-listing.ts';
import { plainRefText } from '../../common/ref-markers.ts';
import { createI18n, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { formatSessionDialogue } from './dialogue.ts';

export const SESSION_TITLE_MAX = 60;
const QUESTION_TITLE_MAX = 120;

/** A title as it is stored: one line of at most 60 characters. '' means no explicit title. */
export function normalizeSessionTitle(title: string | null | undefined): string {
  return (title ?? '')
    .replace(/[\r\n]+/g, ' ')
    .trim()
    .slice(0, SESSION_TITLE_MAX);
}

/** The title to show: the explicit one, else the last question, else the default. */
export function sessionDisplayTitle({
  title = '',
  lastUserMessage = '',
  defaultTitle = '',
}: {
  title?: string;
  lastUserMessage?: string;
  defaultTitle?: string;
}): string {
  return (
    title.trim() || questionTitle(lastUserMessage) || defaultTitle.trim() || createI18n('en').t('session.defaultTitle')
  );
}

function questionTitle(question: string): string {
  return stripMountedDirDraft(plainRefText(question)).trim().slice(0, QUESTION_TITLE_MAX);
}

/** Asks a model to name a conversation; '' when there is nothing to name. A failed request rejects. */
export async function generateSessionTitle({
  llm,
  model = '',
  messages,
  t,
}: {
  llm: { gather?: (request: { model: string; messages: Message[] }) => Promise<{ text: string }> } | null;
  model?: string;
  messages: readonly Message[];
  t: Translate;
}): Promise<string> {
  const dialogue = formatSessionDialogue(messages, t);
  if (!llm?.gather || !dialogue) return '';
  const { text } = await llm.gather({
    model,
    messages: [systemMessage(t('session.autoTitlePrompt')), userMessage(dialogue)],
  });
  return normalizeSessionTitle(text.replace(/^[\s"'「『]+|(?<![\s"'」』])[\s"'」』]+$/g, ''));
}
