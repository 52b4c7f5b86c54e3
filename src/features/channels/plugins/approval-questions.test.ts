/*
 * Checks for five chat platforms that a very long command is shown to its very end before the user
 * is asked to approve it. Each entry of the table starts a simulated platform and gives the
 * settings that reach it, a way to speak as the user, and the texts that the chat has received.
 * The test starts the channel with those settings, waits until it is ready, speaks once and reads
 * the chat.
 */
import { expect, test } from 'vitest';
import { feishuPlatform } from '../../../../test/support/channels/feishu.ts';
import { startChannel } from '../../../../test/support/channels/host.ts';
import { rorevurGateway } from '../../../../test/support/channels/rorevur.ts';
import { slackPlatform } from '../../../../test/support/channels/slack.ts';
import { telegramPlatform } from '../../../../test/support/channels/telegram.ts';
import { wecomPlatform } from '../../../../test/support/channels/wecom.ts';
import type { PluginConfig } from '../../../common/config.ts';

interface Chat {
  section: PluginConfig;
  ask: () => void;
  texts: () => string[];
}

const CHATS: Readonly<Record<string, () => Promise<Chat>>> = {
  async feishu() {
    const { url, say, texts } = await feishuPlatform();
    const section = { appId: 'a', appSecret: 's', baseUrl: url, allowFrom: ['oc_1'] };
    return { section, ask: () => say('oc_1', { text: 'Go' }), texts };
  },
  async slack() {
    const { url, say, texts } = await slackPlatform();
    return {
      section: { appToken: 'xapp-1', botToken: 'xoxb-1', baseUrl: url, allowFrom: ['D1'] },
      ask: () => say('Go'),
      texts,
    };
  },
  async telegram() {
    const { url, token, say, texts } = await telegramPlatform();
    return { section: { botToken: token, baseUrl: url, allowFrom: ['1'] }, ask: () => say({ text: 'Go' }), texts };
  },
  async wecom() {
    const { url, say, shown } = await wecomPlatform();
    return { section: { botId: 'b', secret: 's', wsUrl: url, allowFrom: ['ann'] }, ask: () => say('Go'), texts: shown };
  },
  async 'wechat-rorevur'() {
    const { url, confirm, say, texts } = await rorevurGateway();
    confirm();
    return { section: { loginUrl: url }, ask: () => say('Go'), texts };
  },
};

test.each(Object.keys(CHATS))('%s hides no end of what is to be approved', async (name) => {
  const chat = await CHATS[name]!();
  // The telling part stands last, behind 16,000 characters of three UTF-8 bytes each: 16,019
  // characters or 48,019 bytes in all. A prompt cut at either measure would lose it.
  const command = `echo ${'中'.repeat(16_000)}; touch hidden`;
  const { info } = await startChannel(name, chat.section, async ({ confirm }) => String(await confirm(command)));
  await expect
    .poll(info)
    .toEqual(expect.toSatisfy((state) => state.ws === 'connected' || state.polling === 'ok' || state.bound === true));
  chat.ask();
  // Joined, since the command may be spread over several messages. `[^]*` also crosses line
  // breaks, and the order demands the command's end before the request to reply.
  await expect.poll(() => chat.texts().join('\n')).toMatch(/touch hidden[^]*Reply "yes"/);
});
