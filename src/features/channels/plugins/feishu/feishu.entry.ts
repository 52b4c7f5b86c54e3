/*
 * Describes the Feishu channel to the host, with functions that import its wizard and its
 * connection when called.
 */
import { channelPlugin } from '../shared/channel-plugin.ts';

export default channelPlugin(
  {
    name: 'feishu',
    version: '0.5.0',
    title: '飞书',
    titleEn: 'Lark',
    required: ['appId', 'appSecret'],
    setupKind: 'qr',
    setup: async (setupCtx) => (await import('./register.ts')).setUpFeishu(setupCtx),
  },
  async () => (await import('./channel.ts')).openFeishu,
);
