import type { Translate } from '../../foundation/i18n/i18n.ts';

/** Title, body and link line for each failure that the user can put right in the gateway's console. */
const IM_KEY_COPY = {
  credits: ['llm.imCreditsTitle', 'llm.imCreditsBody', 'llm.imCreditsGo'],
  keyLimit: ['llm.imKeyLimitTitle', 'llm.imKeyLimitBody', 'llm.imKeyLimitGo'],
  keyPrefix: ['llm.imKeyPrefixTitle', 'llm.imKeyPrefixBody', 'llm.imKeyPrefixGo'],
  invalidKey: ['llm.imInvalidKeyTitle', 'llm.imInvalidKeyBody', 'llm.imInvalidKeyGo'],
  managementKey: ['llm.imManagementKeyTitle', 'llm.imManagementKeyBody', 'llm.imManagementKeyGo'],
} as const;

const KEY_SCENE_PHRASES = [
  ['keyLimit', /密钥用量已用完|额度已用尽|exhausted|credit limit|usage limit/i],
  ['managementKey', /管理密钥|管理 Key|management key/i],
  ['keyPrefix', /密钥格式不正确|前缀有误|prefix is incorrect|Incorrect key format/i],
] as const;
const NETWORK_PHRASES = /^📡|大模型网络错误|暂时无法连接模型服务|LLM network error|Unable to reach the model/iu;

interface Markup {
  bold: string;
  link(url: string): string;
}

const MARKDOWN: Markup = { bold: '**', link: (url) => `[${url}](${url})` };
const PLAIN: Markup = { bold: '', link: (url) => url };
const CHANNEL_MARKUP = new Map<string | undefined, Markup>([
  ['feishu', MARKDOWN],
  ['wecom', MARKDOWN],
  ['slack', { bold: '*', link: (url) => `<${url}|${url}>` }],
]);

export interface FailedTurn {
  message: string;
  /** The `scene` of an `LLMError`; worked out from the wording when only the text is left. */
  scene?: string;
  pluginName?: string;
  t: Translate;
}

const hasCopy = (scene: string): scene is keyof typeof IM_KEY_COPY => Object.hasOwn(IM_KEY_COPY, scene);

/** A failed turn as a short chat message, in the markup of the channel and without technical details. */
export function formatImTurnError({ message, scene: given, pluginName, t }: FailedTurn): string {
  const summary = message
    .split('\n')
    .filter((line) => !line.startsWith('- '))
    .join('\n');
  const scene = given || inferScene(summary);
  if (scene === 'network') return t('llm.networkFailedIm');
  if (!hasCopy(scene)) return summary;

  const [title, body, go] = IM_KEY_COPY[scene];
  const markup = CHANNEL_MARKUP.get(pluginName) ?? PLAIN;
  const link = summary.match(/https?:\/\/\S+/g)?.find((url) => /\/console\/(?:credits|keys)/.test(url));
  return [formatTitle(t(title), markup), t(body), ...(link ? [t(go, { url: markup.link(link) })] : [])].join('\n');
}

function inferScene(summary: string): string {
  if (summary.includes('/console/credits')) return 'credits';
  if (summary.includes('/console/keys')) {
    return KEY_SCENE_PHRASES.find(([, phrases]) => phrases.test(summary))?.[0] ?? 'invalidKey';
  }
  return NETWORK_PHRASES.test(summary.trim()) ? 'network' : '';
}

/** The leading emoji stays outside the emphasis. */
function formatTitle(title: string, { bold }: Markup): string {
  const [, emoji, words] = /^(\S+)\s+(.+)$/.exec(title) ?? [];
  return words ? `${emoji} ${bold}${words}${bold}` : bold + title + bold;
}
