import { historyFileNav, historyUserNav } from '../../common/history/outline.ts';
import { historyViewCountsRow } from '../../common/history/rows.ts';
import type { Interaction } from '../../common/interaction.ts';
import type { Message } from '../../common/message/record.ts';

/** What the history view needs of the full history, which compaction has long since trimmed from memory. */
export interface Navigation {
  navUsers: ReturnType<typeof historyUserNav>;
  /** Files delivered to the user, newest first. */
  navFiles: ReturnType<typeof historyFileNav>;
  /** Rows that the full history takes in the view. */
  viewCount: number;
}

export function navigationOf(messages: readonly Message[], interactions: Iterable<Interaction>): Navigation {
  return {
    navUsers: historyUserNav(messages),
    navFiles: historyFileNav(messages),
    viewCount: messages.filter(historyViewCountsRow).length + [...interactions].filter(interactionHasRow).length,
  };
}

/** Adds one appended message, in place. */
export function noteNavMessage(navigation: Navigation, message: Message): void {
  const added = navigationOf([message], []);
  navigation.viewCount += added.viewCount;
  navigation.navUsers.push(...added.navUsers);
  for (const file of added.navFiles) {
    navigation.navFiles = [file, ...navigation.navFiles.filter(({ path }) => path !== file.path)];
  }
}

export function interactionHasRow(interaction: Interaction | undefined): boolean {
  return interaction?.kind === 'confirm' || interaction?.kind === 'clarify';
}
