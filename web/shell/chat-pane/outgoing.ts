/*
 * Turns what the composer holds into an outgoing message, and decides whether there is one to
 * send. The same composition serves both questions, and quotes are gathered in one place for both,
 * so a quote that makes a message sendable also reaches the prompt. The model's text starts with
 * leads about the picked things, followed by the quoted passages and the user's words. The
 * bubble's text is composed separately and falls back to the wire text when it is empty.
 */
import { collectComposeRefs, composeDisplayText, type ComposeFile } from '../../../src/common/compose-refs.ts';
import type { MentionCandidate } from '../../../src/common/mention.ts';
import { parseRefMarkers, plainRefText } from '../../../src/common/ref-markers.ts';
import { type Material, withMaterial } from '../../chat/conversation/material.ts';
import { knowledgeRefLead, pickLead } from '../../chat/picks.ts';
import { prependDirDraft } from '../../chat/wire/dir-draft.ts';
import { composeWireText } from '../../chat/wire/write.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { isQuote } from './context-items.ts';
import type { ChatContextItem } from './window-fields.ts';

export interface Composition {
  text: string;
  mentions: MentionCandidate[];
  files: ComposeFile[];
  context: readonly ChatContextItem[];
}

/**
 * An element with neither text nor path is left out, since it would say nothing about its target.
 */
export function elementsOf(context: readonly ChatContextItem[]): ChatContextItem[] {
  return context.filter(({ kind, text, path }) => kind === 'element' && (text || path));
}

/** The chip of a quote holds its whole text, so one that came back with a stored draft is still a quote. */
function quotesOf({ text, context }: Composition) {
  const listed = context.filter((item) => isQuote(item) || item.kind === 'canvas');
  const marked = parseRefMarkers(text).refs.filter(({ kind }) => kind === 'quote');
  const texts = [...listed.map((item) => item.text?.trim() ?? ''), ...marked.map(({ id }) => id)];
  // A quote present both as a context item and as a marker in the text counts once: Quoted in both
  // places gives one passage. Blank texts are dropped.
  return [...new Set(texts.filter(Boolean))];
}

/** Picked elements and entries say what a message is about, but make none by themselves. */
export function hasMessage(composition: Composition): boolean {
  const { text, files, mentions, apps } = collectComposeRefs(composition);
  // The text here no longer holds its markers, so a draft that is only an element chip counts as
  // empty. One file, mention, app or quote is enough without words.
  return text !== '' || files.length + mentions.length + apps.length + quotesOf(composition).length > 0;
}

function quotedPassages(quotes: readonly string[]): Material {
  const pieces = quotes.map((text, index) => ({ title: `Passage ${index + 1}`, text }));
  return { intro: 'The user attached quoted passages.', name: 'passages', pieces };
}

/** The two texts of a message: the model's, and that of the user's bubble. */
export function outgoingMessage(composition: Composition, pickContext: WindowRecord['pickContext']) {
  const { text, files, context } = composition;
  const wire = composeWireText(composition) || plainRefText(text).trim();
  const picks = context.filter(isQuote).map(({ text: quoted, label, id }) => ({ text: quoted, label, id }));

  const leads = [
    pickLead(elementsOf(context), pickContext),
    ...context.filter(({ kind }) => kind === 'entry').map(knowledgeRefLead),
  ];
  const body = prependDirDraft(withMaterial([quotedPassages(quotesOf(composition))], wire), files);
  // Empty leads are filtered out, so a message without picks begins directly with its body.
  return {
    prompt: [leads.filter(Boolean).join('\n'), body].filter(Boolean).join('\n\n'),
    display: composeDisplayText({ ...composition, picks }) || wire,
  };
}
