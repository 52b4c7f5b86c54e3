/*
 * Holds five channels to the same two promises: a long command is shown whole before its approval,
 * and messages are taken up in the order in which they were sent. The table hides what differs
 * between the platforms, such as the shape of a picture message and where its bytes are stored.
 * `connected` joins a simulated platform to a running channel, and the tests then only speak and
 * look at the texts or the turns.
 */
import { expect, test } from 'vitest';
import { feishuPlatform } from '../../../../test/support/channels/feishu.ts';
import { startChannel, type Turn } from '../../../../test/support/channels/host.ts';
import { rorevurGateway } from '../../../../test/support/channels/rorevur.ts';
import { slackPlatform } from '../../../../test/support/channels/slack.ts';
import { telegramPlatform } from '../../../../test/support/channels/telegram.ts';
import { wecomPlatform } from '../../../../test/support/channels/wecom.ts';
import type { PluginConfig } from '../../../common/config.ts';

interface Chat {
  section: PluginConfig;
  ask: () => void;
  /** Sends a picture, which the channel has to fetch. */
  show: () => void;
  texts: () => string[];
}

const PICTURE = Buffer.from('pixels');

const CHATS: Readonly<Record<string, () => Promise<Chat>>> = {
  async feishu() {
    const { url, say, texts, resources } = await feishuPlatform();
    resources.set('pic', { bytes: PICTURE, type: 'image/png' });
    return {
      section: { appId: 'a', appSecret: 's', baseUrl: url, allowFrom: ['oc_1'] },
      ask: () => say('oc_1', { text: 'Go' }),
      show: () => say('oc_1', { image_key: 'pic' }, { message_type: 'image' }),
      texts,
    };
  },
  async slack() {
    const { url, origin, say, texts, files } = await slackPlatform();
    // This store takes text. The bytes survive the conversion because `pixels` is plain ASCII.
    files.set('pic', String(PICTURE));
    return {
      section: { appToken: 'xapp-1', botToken: 'xoxb-1', baseUrl: url, allowFrom: ['D1'] },
      ask: () => say('Go'),
      show: () => say('', { subtype: 'file_share', files: [{ name: 'a.png', url_private: `${origin}/files/pic` }] }),
      texts,
    };
  },
  async telegram() {
    const { url, token, say, texts, files } = await telegramPlatform();
    files.set('pic', String(PICTURE));
    return {
      section: { botToken: token, baseUrl: url, allowFrom: ['1'] },
      ask: () => say({ text: 'Go' }),
      show: () => say({ photo: [{ file_id: 'pic' }] }),
      texts,
    };
  },
  async wecom() {
    const { url, say, shown, store } = await wecomPlatform();
    return {
      section: { botId: 'b', secret: 's', wsUrl: url, allowFrom: ['ann'] },
      ask: () => say('Go'),
      show: () => say({ msgtype: 'image', image: store(PICTURE) }),
      texts: shown,
    };
  },
  async 'wechat-rorevur'() {
    const { url, confirm, say, texts, store } = await rorevurGateway();
    // Confirmed before the channel starts, so that `bound` can become true without a further step
    // in the test.
    confirm();
    return {
      section: { loginUrl: url, cdnUrl: `${url}/store` },
      ask: () => say('Go'),
      show: () => say([{ type: 2, image_item: { media: store(PICTURE) } }]),
      texts,
    };
  },
};

/**
 * Takes a key of the table and returns once the channel reports itself ready. The kinds of channel
 * use different fields for that, so one of the three is enough.
 */
async function connected(name: string, turn?: Turn) {
  const chat = await CHATS[name]!();
  const channel = await startChannel(name, chat.section, turn);
  await expect
    .poll(channel.info)
    .toEqual(expect.toSatisfy((state) => state.ws === 'connected' || state.polling === 'ok' || state.bound === true));
  // The channel's fields come last and win wherever both objects have the same name.
  return { ...chat, ...channel };
}

test.each(Object.keys(CHATS))('%s hides no end of what is to be approved', async (name) => {
  const command = `echo ${'中'.repeat(16_000)}; touch hidden`;
  const { ask, texts } = await connected(name, async ({ confirm }) => String(await confirm(command)));
  ask();
  await expect.poll(() => texts().join('\n')).toMatch(/touch hidden[^]*Reply "yes"/);
});

test.each(Object.keys(CHATS))('in %s, a question comes after the picture that it is about', async (name) => {
  const { show, ask, turns } = await connected(name);
  show();
  ask();
  // The two messages go out without a wait between them, and fetching the picture takes longer
  // than reading a text. The first turn is known by the folder in which the picture was saved, so
  // a question that overtook it would fail here.
  await expect.poll(() => turns).toEqual([expect.stringContaining('uploads'), expect.stringContaining('Go')]);
});
