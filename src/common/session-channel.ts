const OWN_CATEGORIES = new Map([
  ['cli', 'cli'],
  ['plugin:wechat-rorevur', 'wechat'],
  ['plugin:feishu', 'feishu'],
  ['plugin:telegram', 'telegram'],
  ['plugin:slack', 'slack'],
  ['plugin:wecom', 'wecom'],
]);

/** The group under which session lists count and filter a channel. */
export function channelCategory(channel: string): string {
  const own = OWN_CATEGORIES.get(channel);
  if (own) return own;
  const [kind] = channel.split(':', 1);
  if (kind === 'subagent' || kind === 'task') return kind;
  return channel.startsWith('plugin:') ? 'plugin' : 'web';
}

/** A key with a colon names one channel exactly; any other names a category. */
export function channelKeyMatches(channel: string, keys: readonly string[]): boolean {
  return keys.some((key) => key === (key.includes(':') ? channel : channelCategory(channel)));
}
