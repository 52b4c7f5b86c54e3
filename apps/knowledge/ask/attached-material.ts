/*
 * Sorts what was attached to a question into quoted passages and pieces of whiteboards, and frames
 * both ahead of the user's text.
 */
import type { ChatContextItem } from '../../../web/shell/chat-pane/window-fields.ts';
import { type Material, withMaterial } from '../../../web/chat/conversation/material.ts';

export const isBoardSelection = ({ kind, source }: ChatContextItem) => kind === 'canvas' || source === 'canvas';

/** Passages and pieces of boards, framed as material, and after them what the user wants. */
export function buildKnowledgeSelectionPrompt(items: readonly ChatContextItem[], userText: string): string {
  // Items without text, or with nothing but white space, are dropped before the numbering, so it
  // has no gaps.
  const pieces = items.filter(({ text }) => text?.trim());
  const inBrackets = (title = '') => (title ? ` (${title})` : '');
  const passages: Material = {
    intro: 'The user attached quoted passages from the knowledge base.',
    name: 'passages',
    pieces: pieces
      .filter((item) => !isBoardSelection(item))
      .map(({ title, text = '' }, at) => ({ title: `Passage ${at + 1}${inBrackets(title)}`, text: text.trim() })),
  };
  // Counted apart from the passages: a quote, a board piece and another quote become Passage 1,
  // Board selection 1 and Passage 2.
  const selections: Material = {
    intro: 'The user attached selected elements from a whiteboard.',
    name: 'elements',
    pieces: pieces.filter(isBoardSelection).map(({ title, entryId, text = '' }, at) => ({
      title: `Board selection ${at + 1}${inBrackets(title)}${entryId ? ` entry=${entryId}` : ''}`,
      text: text.trim(),
    })),
  };
  return withMaterial([passages, selections], userText.trim());
}
