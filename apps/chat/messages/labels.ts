/*
 * Builds the one-line hint of a message from its time and the label of its channel, leaving out
 * whichever is empty, so an undated message shows the channel alone.
 */
import { chanLabel } from '../../../web/app-kit/channels.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { fmtTime } from '../../../web/app-kit/times.ts';
import type { AssistantItem, UserItem } from '../../../web/chat/turn/items.ts';

/** When a message was written, and where. */
export function msgHint(item: UserItem | AssistantItem, sessionChannel: string, { t, locale }: Shell): string {
  const channel = item.kind === 'assistant' ? 'ostrel' : item.channel || sessionChannel;
  return [item.time && fmtTime(item.time, locale()), chanLabel(channel, t)].filter(Boolean).join(' · ');
}
