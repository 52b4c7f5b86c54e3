/*
 * Builds the text that the command line shows for sessions, skills, numbered choices and approval
 * questions, and reads a numbered answer back. Titles and skill fields lose their control
 * characters before they are measured or cut, whereas an approval message has them spelled out so
 * that nothing disappears. The functions return strings or lists and print nothing themselves.
 */
import { sessionDisplayTitle } from '../../../agent/sessions/title.ts';
import { formatMessageTime } from '../../../common/message-time.ts';
import type { Message } from '../../../common/message/record.ts';
import { CLI_PREFIX } from '../../../common/message/row.ts';
import type { SessionListItem } from '../../../common/session-summary.ts';
import { preview } from '../../../common/shorten.ts';
import type { SkillRecord } from '../../../common/skill.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { plainText, spellOutControls } from './sanitize.ts';
import { displayWidth, truncateToWidth } from './width.ts';
import { layoutWidth, wrapText } from './wrap.ts';

const TITLE_CHARS = 60;

export function formatSessionRow(session: SessionListItem, t: Translate, { currentId = '' } = {}): string {
  const { id, locked, startTime, lastTime } = session;
  // Being the current session takes precedence over being locked.
  const status =
    id === currentId ? t('cli.sessionStatusCurrent') : t(locked ? 'cli.sessionStatusBusy' : 'cli.sessionStatusIdle');
  const title = plainText(sessionDisplayTitle({ ...session, defaultTitle: t('session.defaultTitle') }));
  const span = `${formatMessageTime(startTime)} ~ ${formatMessageTime(lastTime)}`;
  return `${span}  ${status}  ${CLI_PREFIX.user}${preview(title, TITLE_CHARS)}`;
}

/** A skill's fields for one row, the description cut to what is left of `cols`. */
export function skillRowParts(skill: Pick<SkillRecord, 'name' | 'version' | 'description'>, cols: number) {
  // The limit of Infinity means that no length is cut here, only line breaks are folded into
  // spaces. The cut comes later, by columns rather than characters.
  const oneLine = (text = '') => preview(plainText(text), Infinity);
  const name = oneLine(skill.name);
  const version = oneLine(skill.version) || '-';
  // The separators count as well: name `ab` and version `-` take 7 columns, so 13 columns leave 6
  // for the description. The minimum of 1 keeps room for the ellipsis when the name alone fills
  // the row.
  const room = Math.max(1, cols - displayWidth(`${name}  ${version}  `));
  return { name, version, description: truncateToWidth(oneLine(skill.description), room) };
}

/** Choices numbered from 1, with a star after the one at `starred`. */
export function numbered(choices: readonly string[], starred = -1): string[] {
  // The default of -1 matches no index, so no star appears.
  return choices.map((choice, index) => `  ${index + 1}. ${choice}${index === starred ? ' *' : ''}`);
}

/** The choice that an answer names by its number. */
export function chosen<Choice>(choices: readonly Choice[], answer: string): Choice | undefined {
  // Only digits count as an answer. With two choices, `2` gives the second, while `0`, `3` and an
  // empty answer give undefined.
  return /^\d+$/.test(answer) ? choices[Number(answer) - 1] : undefined;
}

export function formatConfirmMessage(message: string, cols: number, t: Translate): string {
  // Controls are spelled out before wrapping, so that the longer spelling is what gets measured.
  return `${t('cli.confirmMessage')}\n${wrapText(spellOutControls(message), layoutWidth(cols), '  ')}\n`;
}

/** What the user has typed in a session, oldest first, without blanks and immediate repeats. */
export function sessionUserHistory(messages: readonly Message[], limit = 200): string[] {
  // Repeats are dropped before the limit applies, and only next to each other: a, a, b, a becomes
  // a, b, a. Blank messages go first, so equal texts on either side of one count as neighbours.
  return messages
    .flatMap(({ role, content }) => (role === 'user' && content?.trim() ? [content] : []))
    .filter((text, index, texts) => text !== texts[index - 1])
    .slice(-limit);
}
