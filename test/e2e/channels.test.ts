import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { feishuPlatform } from '../support/channels/feishu.ts';
import { rorevurGateway } from '../support/channels/rorevur.ts';
import { slackPlatform } from '../support/channels/slack.ts';
import { telegramPlatform } from '../support/channels/telegram.ts';
import { wecomPlatform } from '../support/channels/wecom.ts';
import { tempHome } from '../support/home.ts';
import { scriptedModel } from '../support/model.ts';
import { startWebProgram } from '../support/program.ts';
import { connectSocket } from '../support/socket.ts';

test('the built program pairs, answers and asks for approval in every channel', async () => {
  const [feishu, slack, telegram, wecom, wechat] = await Promise.all([
    feishuPlatform(),
    slackPlatform(),
    telegramPlatform(),
    wecomPlatform(),
    rorevurGateway(),
  ]);
  wechat.confirm();
  // Groups, where the bot only hears what mentions it.
  const [feishuGroup, telegramGroup] = [{ chat_type: 'group' }, { chat: { id: -5, type: 'supergroup' } }];
  const [slackGroup, wecomGroup] = [
    { type: 'app_mention', channel: 'C1' },
    { chattype: 'group', chatid: 'g' },
  ];
  const mentions = [{ key: '@_user_1', id: { open_id: 'ou_bot' }, name: 'Bot' }];
  const entities = [{ type: 'mention', offset: 0, length: 11 }];
  // Gives the four services one shape, so that a single loop can drive them. The keys are used
  // again as folder names under uploads and as names of the files made.
  const chats = {
    feishu: {
      say: (text: string) => feishu.say('oc_1', { text: `@_user_1 ${text}` }, { ...feishuGroup, mentions }),
      showPicture: () => feishu.say('oc_1', { image_key: 'k' }, { ...feishuGroup, mentions, message_type: 'image' }),
      texts: feishu.texts,
    },
    slack: {
      say: (text: string) => slack.say(`<@UBOT> ${text}`, slackGroup),
      showPicture: () => slack.say('<@UBOT>', { ...slackGroup, files: [{ url_private: `${slack.origin}/files/f` }] }),
      texts: slack.texts,
    },
    telegram: {
      say: (text: string) => telegram.say({ ...telegramGroup, text: `@Helper_Bot ${text}`, entities }),
      showPicture: () =>
        telegram.say({
          ...telegramGroup,
          photo: [{ file_id: 'f' }],
          caption: '@Helper_Bot',
          caption_entities: entities,
        }),
      texts: telegram.texts,
    },
    wecom: {
      say: (text: string) => wecom.say({ ...wecomGroup, text: { content: `@Bot ${text}` } }),
      showPicture: () => wecom.say({ ...wecomGroup, msgtype: 'image', image: { url: wecom.url } }),
      texts: wecom.shown,
    },
  };

  const model = await scriptedModel();
  const home = tempHome({
    ...model.config,
    plugins: {
      feishu: { enabled: true, appId: 'a', appSecret: 's', baseUrl: feishu.url },
      slack: { enabled: true, appToken: 'xapp-1', botToken: 'xoxb-1', baseUrl: slack.url },
      telegram: { enabled: true, botToken: telegram.token, baseUrl: telegram.url },
      wecom: { enabled: true, botId: 'b', secret: 's', wsUrl: wecom.url },
      'wechat-rorevur': { enabled: true, loginUrl: wechat.url },
    },
  });
  const { url, token } = await startWebProgram(home);
  // Every call opens another connection, as a further desktop would.
  const desktop = () =>
    connectSocket(`ws://${new URL(url).host}/ws`, { headers: { authorization: `Bearer ${token}` } });
  const { ask } = await desktop();
  // Nothing is said in any channel until all five report that they are connected or bound.
  await expect
    .poll(async () => (await ask('plugins_list', {}, 'plugins')).items.map(({ name, info }) => [name, info]))
    .toEqual(
      expect.arrayContaining([
        ['feishu', expect.objectContaining({ ws: 'connected' })],
        ['slack', expect.objectContaining({ ws: 'connected' })],
        ['telegram', expect.objectContaining({ polling: 'ok' })],
        ['wecom', expect.objectContaining({ ws: 'connected' })],
        ['wechat-rorevur', expect.objectContaining({ bound: true })],
      ]),
    );

  async function approveCommand(name: string, { say, texts }: { say(text: string): void; texts(): string[] }) {
    // The answers are queued before the message is sent, so the model has them when it is asked.
    // The first leads to the question, and the second follows once "yes" has let the command run.
    model.say({ calls: [{ name: 'exec', args: { command: `touch ${name}.txt` } }] }, `Made for ${name}`);
    say('Make a file');
    await expect.poll(() => texts().at(-1)).toContain(`touch ${name}.txt`);
    say('yes');
    await expect.poll(() => texts().join('\n')).toContain(`Made for ${name}`);
  }

  for (const [name, chat] of Object.entries(chats)) {
    // The first message comes from a chat that isn't paired yet, and it must get exactly one
    // reply.
    chat.showPicture();
    await expect.poll(chat.texts).toHaveLength(1);
    // A desktop that comes later is told the code as well.
    const notice = await (await desktop()).next('notify');
    // Sends the six digits from the notice back through the chat. Without a code the text is
    // empty, and the wait for "Paired" fails.
    chat.say(/\d{6}/.exec(notice.body)?.[0] ?? '');
    await expect.poll(() => chat.texts().at(-1)).toContain('Paired');
    // The picture came before the pairing, so nothing of it may have been stored.
    expect(existsSync(join(home.dataRoot, 'uploads', name))).toBe(false);
    await approveCommand(name, chat);
  }
  await approveCommand('wechat', wechat);
  expect(readdirSync(join(home.dir, 'Ostrel/workspace'))).toEqual(
    expect.arrayContaining(['feishu.txt', 'slack.txt', 'telegram.txt', 'wecom.txt', 'wechat.txt']),
  );
});
