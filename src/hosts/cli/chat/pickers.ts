/*
 * Numbered pickers for the chat, with the commands that act on the choice. `pick` asks and
 * complains about an invalid number; its callers print the list beforehand and take undefined as
 * the end of the matter. A failed switch of session or language becomes a complaint, so the chat
 * goes on.
 */
import { listSessionSummaries } from '../../../agent/sessions/listing.ts';
import { errorMessage } from '../../../common/errors.ts';
import { languageVars } from '../../../platform/foundation/i18n/i18n.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { chosen, formatSessionRow, numbered } from '../text/rows.ts';
import type { ChatUi } from './chat-ui.ts';

/** The choice whose number the user gives; nothing for an empty answer or, with a complaint, an invalid one. */
export async function pick<Choice>(
  choices: readonly Choice[],
  prompt: string,
  ui: ChatUi,
): Promise<Choice | undefined> {
  const answer = await ui.askInline(prompt);
  const choice = chosen(choices, answer);
  // Compared with undefined, so that a choice that is itself falsy still counts as valid.
  if (answer && choice === undefined) ui.complain(ui.t('cli.invalidChoice'));
  return choice;
}

export async function sessionsPicker(harness: AgentHarness, ui: ChatUi): Promise<void> {
  const { t, say } = ui;
  const sessions = listSessionSummaries(harness.paths);
  if (sessions.length === 0) return say(t('cli.sessionsNone'));
  const currentId = harness.session.id;
  say(t('cli.sessionsTitle'), ...numbered(sessions.map((session) => formatSessionRow(session, t, { currentId }))));

  const target = await pick(sessions, t('cli.chooseSession', { count: sessions.length }), ui);
  if (!target) return;
  // Tested before the lock, so the session in use is reported as current even when its summary is
  // marked locked.
  if (target.id === currentId) return say(t('cli.sessionAlreadyCurrent'));
  if (target.locked) return ui.warn(t('cli.sessionBusyWarn'));
  try {
    harness.switchSession(target.id);
    ui.showRestored();
  } catch (error) {
    ui.complain(t('cli.sessionSwitchFailed', { message: errorMessage(error) }));
  }
}

export async function languageCommand(harness: AgentHarness, ui: ChatUi, typed: string): Promise<void> {
  const setting = typed || (await languagePicker(harness, ui));
  if (!setting) return;
  try {
    const i18n = harness.setLanguage(setting);
    // Uses the translations that `setLanguage` returns, so the confirmation is already in the new
    // language.
    ui.say(i18n.t('cli.language.changed', languageVars(i18n)));
  } catch (error) {
    ui.complain(errorMessage(error));
  }
}

function languagePicker({ i18n }: AgentHarness, ui: ChatUi): Promise<string | undefined> {
  const { t } = i18n;
  const labels = { auto: t('cli.language.autoLabel'), 'zh-CN': '简体中文 (zh-CN)', en: 'English (en)' };
  // Keys and labels share one order: index 1 is `zh-CN` here and its label in the printed list, so
  // the number picked finds the right setting.
  const settings = Object.keys(labels);
  const current = languageVars(i18n);
  ui.say(t('cli.language.current', current), ...numbered(Object.values(labels), settings.indexOf(current.configured)));
  return pick(settings, t('cli.language.choose', { count: settings.length }), ui);
}
