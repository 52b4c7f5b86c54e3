// A message before it is sent, and the two texts that are made of it.

import type { AppRef, ComposeFile, composeDisplayText } from '../../../src/common/compose-refs.ts';
import type { MentionItem } from '../../../src/common/mention.ts';
import { parseRefMarkers, plainRefText } from '../../../src/common/ref-markers.ts';
import type { collectQuotePicks } from '../../core/quotes/quote-target.ts';
import type { ElementPick } from '../../core/records/window.ts';
import { type PickContext, targetsLead } from '../picks.ts';
import type { prependDirDraft } from '../wire/dir-draft.ts';
import type { composeWireText } from '../wire/write.ts';

/** An element that the user pointed at or, with the kind "quote", a text that they selected. */
export type PendingPick = ElementPick & { kind?: string; id?: string };

export interface ComposedMessage {
  /** Reference markers stand in it for the chips. */
  text: string;
  mentions: MentionItem[];
  files: ComposeFile[];
  picks: PendingPick[];
  apps: AppRef[];
  /** The files came as a batch, and get one lead sentence together. */
  multiLead: boolean;
}

export interface MessageTexts {
  /** What the session stores and the bubble shows. */
  content: string;
  /** What the model reads. */
  prompt: string;
}

/** The shell's side of it: `os` has all of these. */
interface Writer {
  composeWireText: typeof composeWireText;
  composeDisplayText: typeof composeDisplayText;
  prependDirDraft: typeof prependDirDraft;
  collectQuotePicks: typeof collectQuotePicks;
  pick: { context(): PickContext | null };
}

export function textMessage(text = ''): ComposedMessage {
  return { text, mentions: [], files: [], picks: [], apps: [], multiLead: false };
}

/** Null when the message holds nothing that the model could read. `quoteText` has the quotes' full texts by id. */
export function messageTexts(
  os: Writer,
  message: ComposedMessage,
  quoteText: Readonly<Record<string, string>>,
): MessageTexts | null {
  const { text, files, picks } = message;
  const body = os.prependDirDraft(os.composeWireText(message).trim(), files);
  const quotes = os.collectQuotePicks({ parts: parseRefMarkers(text).parts, picks, quoteText });
  if (!body && quotes.length === 0 && !picks.some((pick) => pick.path)) return null;

  const elements = picks.filter(({ kind, path, appId }) => (kind ? kind !== 'quote' : path || appId));
  const lead = composePickLead([...elements, ...quotes], os.pick.context());
  const prompt = lead ? `${lead}\n\n${body}`.trim() : body;
  // An element is in the text as a chip of its own kind, and would be lifted to the head as a quote besides.
  const shown = { ...message, picks: picks.filter((pick) => !elements.includes(pick)) };
  const content = os.composeDisplayText(shown).trim() || os.composeDisplayText({ picks: quotes }) || body || prompt;
  return { content, prompt };
}

function composePickLead(picks: readonly PendingPick[], context: PickContext | null): string {
  const targets = picks
    .filter((pick) => pick.text || pick.path)
    .map(({ text, label, path, appId, title }) => ({
      text,
      label,
      path,
      ...(appId && { appId }),
      ...(title && { title }),
    }));
  return targetsLead(targets, context);
}

/** The line that stands for a message in the queue; empty when nothing in it has a name. */
export function queuedPreview({ text, files, apps, picks }: ComposedMessage): string {
  const names = [
    ...files.map((file) => file.name || file.path),
    ...apps.map((app) => app.title || app.key),
    ...picks.map((pick) => pick.label || pick.text),
  ];
  return plainRefText(text).trim() || text.trim() || names.filter(Boolean).join('、');
}
