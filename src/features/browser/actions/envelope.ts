import type { BrowserSessions } from '../sessions.ts';
import type { Call } from './call.ts';
import { maybeObserve } from './snapshots.ts';

const SHOWN_ERRORS = 8;

export interface Envelope {
  url?: string;
  title?: string;
  /** The answer of an action that may have started the browser: it says which one, and its errors on request. */
  opening?: boolean;
  files?: string[];
  extra?: string;
  snapshot?: string;
}

/** The tool's usual answer. Dialogs and pop-ups are reported in the first one after they came up. */
export function formatEnvelope({ sessions, args }: Call, envelope: Envelope): string {
  const { url, title, opening, files = [], extra, snapshot } = envelope;
  const lines = [
    url && `url: ${url}`,
    title && `title: ${title}`,
    ...(opening ? browserLines(sessions) : []),
    ...collectEvents(sessions).map((event) => `event: ${event}`),
    ...section('files', files, (file) => `- ${file}`),
    ...(opening && args.errors ? errorLines(sessions) : []),
    extra,
    snapshot && `\nsnapshot:\n${snapshot}`,
  ];
  return lines.filter(Boolean).join('\n').trim();
}

/** An envelope that says where the tab is. */
export async function pageEnvelope(call: Call, envelope: Envelope = {}): Promise<string> {
  return formatEnvelope(call, { ...(await pageMeta(call)), ...envelope });
}

/** An envelope that says where the tab is and what has changed on it. */
export async function observingEnvelope(call: Call, envelope: Envelope = {}): Promise<string> {
  const meta = await pageMeta(call);
  return formatEnvelope(call, { ...meta, ...envelope, snapshot: await maybeObserve(call) });
}

/** The address and the title, unless both are as the model was last told. */
async function pageMeta({ sessions, page }: Call): Promise<Envelope> {
  const tab = await page.tab();
  const location = await sessions.readLocation(tab, page);
  if (location.url) Object.assign(tab, location);
  const { url, title, reported } = tab;
  tab.reported = { url, title };
  return reported?.url === url && reported.title === title ? {} : { url, title };
}

function browserLines(sessions: BrowserSessions): string[] {
  const status = sessions.status();
  if (!status.running) return [];
  const { kind, profileMode, owned, userDataDir, note } = status;
  const items = [
    kind && `kind=${kind}`,
    `profile=${profileMode}`,
    owned ? 'spawned' : 'attached',
    userDataDir && `userDataDir=${userDataDir}`,
  ];
  return [`browser: ${items.filter(Boolean).join(' ')}`, note && `note: ${note}`];
}

function collectEvents(sessions: BrowserSessions): string[] {
  const dialogs = sessions.drainDialogs().map(({ type, message, accept }) => {
    return `dialog[${type}] ${JSON.stringify(message)} → auto-${accept ? 'accepted' : 'dismissed'}`;
  });
  const popups = sessions.drainNewTargets().map(({ targetId, url }) => {
    return `new_tab targetId=${targetId} url=${url || '?'} (use tabs op=switch)`;
  });
  return [...dialogs, ...popups];
}

function errorLines(sessions: BrowserSessions): string[] {
  const errors = sessions.drainErrors();
  return [
    ...section('console', errors.console.slice(-SHOWN_ERRORS), ({ type, text }) => `[${type}] ${text}`),
    ...section('network_errors', errors.network.slice(-SHOWN_ERRORS), ({ error, url }) => `${error} ${url}`),
  ];
}

function section<T>(heading: string, items: T[], line: (item: T) => string): string[] {
  return items.length > 0 ? [`${heading}:`, ...items.map((item) => `  ${line(item)}`)] : [];
}
