import { escapeHtml } from '../../../src/common/escape-html.ts';

/**
 * Types the text into the focused editor as one step that can be undone. Text of several lines goes in as escaped
 * markup: inserted as text, each line becomes a block of its own, which takes seconds for a long paste.
 */
export function insertPlainText(text: string): void {
  const lines = text.replace(/\r\n?/g, '\n');
  if (lines.includes('\n')) document.execCommand('insertHTML', false, escapeHtml(lines));
  else document.execCommand('insertText', false, lines);
}
