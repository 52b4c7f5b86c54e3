import { channelPlugin } from '../shared/channel-plugin.ts';

export default channelPlugin(
  { name: 'wecom', version: '0.1.0', title: '企业微信', titleEn: 'WeCom', required: ['botId', 'secret'] },
  async () => (await import('./channel.ts')).openWecom,
);
