// Where sessions come from: the names and icons of channels, and of the categories that lists filter them by.

import { channelCategory } from '../../src/common/session-channel.ts';
import type { MessageKey } from '../core/i18n/translate.ts';
import type { Translate } from './shell.ts';

/**
 * Keyed by the whole channel name. `chanLabel` looks here first, so an entry wins over the rules
 * for prefixes.
 */
const NAMED_CHANNELS = new Map<string, MessageKey>([
  ['ostrel', 'chOstrel'],
  ['plugin:wechat-rorevur', 'chWechat'],
  ['plugin:feishu', 'chFeishu'],
  ['plugin:telegram', 'chTelegram'],
  ['plugin:slack', 'chSlack'],
  ['plugin:wecom', 'chWecom'],
]);

/** In the order of the filter chips. */
const CATEGORIES = new Map<string, { icon: string; label?: MessageKey }>([
  ['web', { icon: 'globe', label: 'chWeb' }],
  ['cli', { icon: 'terminal' }],
  ['task', { icon: 'clock', label: 'chTask' }],
  ['subagent', { icon: 'chatDots', label: 'chSubagent' }],
  ['wechat', { icon: 'wechat', label: 'chWechat' }],
  ['feishu', { icon: 'feishu', label: 'chFeishu' }],
  ['telegram', { icon: 'telegram', label: 'chTelegram' }],
  ['slack', { icon: 'slack', label: 'chSlack' }],
  ['wecom', { icon: 'wecom', label: 'chWecom' }],
  ['plugin', { icon: 'plug' }],
]);

/**
 * A `Map` keeps the order of insertion, so moving an entry above moves it here too.
 */
export const channelCategories = [...CATEGORIES.keys()];

/**
 * Goes from the exact name to the general: a listed channel, another plugin, the command line,
 * then the part before the first colon. "task:7" has the family "task" and so gets `chTask`.
 */
export function chanLabel(channel: string, t: Translate): string {
  const named = NAMED_CHANNELS.get(channel);
  if (named) return t(named);
  // A plugin without an entry shows its bare id: "plugin:foo" becomes "foo".
  if (channel.startsWith('plugin:')) return channel.slice('plugin:'.length);
  if (channel === 'cli') return 'CLI';
  const [family] = channel.split(':');
  // Whatever matches nothing, an empty channel included, is labelled as the web.
  return t(family === 'subagent' ? 'chSubagent' : family === 'task' ? 'chTask' : 'chWeb');
}

export const chanIcon = (channel: string) => categoryIcon(channelCategory(channel));

/**
 * "cli" and "plugin" have an icon but no label: the first is written "CLI", the second as it
 * stands, like an unknown category.
 */
export function categoryLabel(category: string, t: Translate): string {
  const label = CATEGORIES.get(category)?.label;
  return label ? t(label) : category === 'cli' ? 'CLI' : category;
}

export const categoryIcon = (category: string) => CATEGORIES.get(category)?.icon ?? 'globe';
