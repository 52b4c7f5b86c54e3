/*
 * Renders the history view of a session as text: each row becomes a list of paragraphs, and blank
 * lines join them all under one title.
 */
import type { HistoryRow } from '../../../common/history/rows.ts';
import type { Interaction } from '../../../common/interaction.ts';
import type { Message } from '../../../common/message/record.ts';
import { preview } from '../../../common/shorten.ts';
import { historyView } from '../../../platform/foundation/turn/history-view.ts';

const RESULT_CHARS = 200;

/** A whole conversation as a Markdown document. */
export function sessionToMarkdown(
  sid: string,
  messages: readonly Message[],
  interactions: readonly Interaction[],
): string {
  const rows = historyView(messages, Infinity, { interactions });
  return `${[`# VovazoRE · ${sid}`, ...rows.flatMap(paragraphs)].join('\n\n')}\n`;
}

/**
 * An empty list leaves the row out altogether, whereas an empty string would add a blank
 * paragraph.
 */
function paragraphs(row: HistoryRow): string[] {
  // An empty time adds neither the time nor its separator.
  const heading = (title: string) => `## ${title}${row.time && ` · ${row.time}`}`;
  switch (row.role) {
    case 'user':
      return [heading('🧑 User'), row.content];
    case 'assistant': {
      const calls = row.toolCalls.map((call) => `- ⚙ \`${call.name}\` ${call.preview}`);
      // A reply may consist of tool calls alone or of text alone, and the filter drops the missing
      // part. The calls are joined by single line breaks, which keeps them together as one list.
      return [heading('🤖 VovazoRE'), row.content, calls.join('\n')].filter(Boolean);
    }
    case 'tool':
      return [`> ${row.ok ? '✓' : '✗'} \`${row.name}\` ${preview(row.preview, RESULT_CHARS)}`];
    case 'notice':
      return [heading('⚠ Error'), row.text];
    case 'citations': {
      // A source without a title is named by its `ref`, and one with neither is skipped.
      const titles = row.items.map(({ title, ref }) => title || ref).filter(Boolean);
      return titles.length > 0 ? [`- 📚 ${titles.join(' · ')}`] : [];
    }
    case 'confirm':
      return [heading(`🔐 Confirm (${row.status})`), row.text];
    case 'clarify':
      return [heading(`❓ Clarify (${row.status})`)];
  }
}
