import { channelPlugin } from '../shared/channel-plugin.ts';

export default channelPlugin(
  { name: 'slack', version: '0.1.0', title: 'Slack', titleEn: 'Slack', required: ['appToken', 'botToken'] },
  async () => (await import('./channel.ts')).openSlack,
);
