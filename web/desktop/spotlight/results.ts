/*
 * Finds what a typed query could mean on the desktop: apps, recent sessions, fixed commands, or a
 * question for a new chat. Each source turns its entries into candidates that carry a text to
 * match and a bonus. These are scored together, cut to a limit and then grouped by kind.
 * Candidates are built anew on each call from the store and the current language, so nothing here
 * needs to be refreshed.
 */
import { localTimeText } from '../../../src/common/message-time.ts';
import { openAppFromUi } from '../../core/apps/app-list.ts';
import { remoteAppEntry, systemRemoteApps, userRemoteApps } from '../../core/apps/catalogue.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import type { IconName } from '../../widgets/icons/icons.ts';
import { toggleTheme } from '../appearance/appearance.ts';
import { OSTREL_LOGO } from '../logo.ts';
import { fuzzyScore } from './fuzzy.ts';

export interface ResultRow {
  kind: (typeof KIND_ORDER)[number];
  title: string;
  sub: string;
  look: { key?: string; logoUrl?: string; svgIcon?: string; svgTint?: string; icon?: string };
  disabled?: boolean;
  run(): unknown;
}

/** A row with the text that the query is matched against. */
type Candidate = ResultRow & { text: string; bonus: number };

/**
 * The order of the groups on screen. The row type takes its kinds from this list, so a new kind
 * must be given its place here.
 */
const KIND_ORDER = ['app', 'session', 'command', 'ask'] as const;
/**
 * Only the first 30 sessions in the store's order are searched; a later one is not found however
 * well it matches.
 */
const MAX_SESSIONS = 30;
const MAX_TITLE = 60;
const MAX_ROWS = 50;

/**
 * Labels are kept as keys and translated on each call, so they follow a change of language.
 */
const COMMANDS: [label: MessageKey, glyph: IconName, run: () => unknown][] = [
  ['spotlightNewChat', 'plus', () => openWindow('chat')],
  ['cmdOpenSettings', 'gear', () => openWindow('settings')],
  ['cmdToggleTheme', 'moon', toggleTheme],
];

function appCandidates(): Candidate[] {
  // System apps appear only if they are marked for the desktop, the user's own without condition.
  return [...systemRemoteApps().filter((app) => app.desktop), ...userRemoteApps()].map(remoteAppEntry).map((app) => ({
    kind: 'app',
    title: app.title,
    sub: t(app.enabled ? 'spotlightHintOpen' : 'spotlightHintDisabled'),
    look: app,
    disabled: !app.enabled,
    run: () => openAppFromUi(app.key),
    text: `${app.title} ${app.key}`,
    bonus: 20,
  }));
}

function sessionCandidates(): Candidate[] {
  // The title is cut to 60 characters, but the whole text is searched. The slice on the time drops
  // the three characters of the seconds.
  return store.sessions.slice(0, MAX_SESSIONS).map(({ id, displayTitle, lastUserMessage, lastTime }) => {
    const text = displayTitle || lastUserMessage || t('newChat');
    return {
      kind: 'session',
      title: text.slice(0, MAX_TITLE),
      sub: localTimeText(lastTime).slice(0, -':SS'.length),
      look: { svgIcon: 'history' },
      run: () => openWindow('chat', { sid: id }),
      text,
      bonus: -8,
    };
  });
}

function commandCandidates(): Candidate[] {
  return COMMANDS.map(([label, svgIcon, run]) => ({
    kind: 'command',
    title: t(label),
    sub: t('spotlightCommand'),
    look: { svgIcon },
    run,
    text: t(label),
    bonus: -4,
  }));
}

/** The rows for a query, in the order in which they are shown. */
export function spotlightResults(query: string): ResultRow[] {
  // The first sort decides which rows survive the cut, the second how they are shown. Since
  // sorting is stable, rows of one kind and state keep their order by score. The bonus weighs
  // kinds against each other: an app matched at position 10 has 90 + 20 = 110 and beats a session
  // matched at 0 with 100 - 8 = 92. The filter looks at the bare score, so a negative bonus hides
  // nothing.
  const rows: ResultRow[] = [...appCandidates(), ...sessionCandidates(), ...commandCandidates()]
    .map((candidate) => ({ ...candidate, score: fuzzyScore(query, candidate.text) }))
    .filter(({ score }) => score >= 0)
    .sort((a, b) => b.score + b.bonus - (a.score + a.bonus))
    .slice(0, MAX_ROWS)
    .sort(
      (a, b) => KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind) || Number(!!a.disabled) - Number(!!b.disabled),
    );
  if (!query) return rows;

  const ask: ResultRow = {
    kind: 'ask',
    title: t('spotlightAsk', { q: query }),
    sub: t('spotlightHintAsk'),
    look: { logoUrl: OSTREL_LOGO },
    run: () => openWindow('chat', { draft: query, autoSend: true }),
  };
  // Added after the cut, so it is there however many rows match.
  return [...rows, ask];
}
