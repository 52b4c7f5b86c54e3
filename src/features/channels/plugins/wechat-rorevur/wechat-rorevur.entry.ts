/*
 * Declares the WeChat channel and puts off importing its implementation until the loader function
 * is called.
 */
import { channelPlugin } from '../shared/channel-plugin.ts';

export default channelPlugin(
  { name: 'wechat-rorevur', version: '0.4.0', title: '微信', titleEn: 'WeChat' },
  async () => (await import('./channel.ts')).openWechat,
);
