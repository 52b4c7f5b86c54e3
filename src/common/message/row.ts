import { formatMessageTime } from '../message-time.ts';
import { preview } from '../shorten.ts';

/** What marks a speaker's line in a terminal. Each is two columns wide. */
export const CLI_PREFIX = { user: '› ', agent: '▸ ' } as const;

export function formatUserMessageRow({ time, content }: { time: string; content: string }, contentLimit = 160): string {
  return `${formatMessageTime(time)}  ${CLI_PREFIX.user}${preview(content, contentLimit)}`;
}
