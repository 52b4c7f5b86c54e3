/*
 * Declares the Telegram plugin; its channel module is imported only on demand.
 */
import { channelPlugin } from '../shared/channel-plugin.ts';

export default channelPlugin(
  { name: 'telegram', version: '0.1.0', title: 'Telegram', titleEn: 'Telegram', required: ['botToken'] },
  async () => (await import('./channel.ts')).openTelegram,
);
