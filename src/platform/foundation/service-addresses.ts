import { KESSAM_API_BASE, KESSAM_DOMAIN } from '../../common/gateway-links.ts';

export { KESSAM_DOMAIN };

/** The default address of every outside service; settings and environment variables can point each elsewhere. */
export const SERVICE_ADDRESSES = {
  gatewayApi: KESSAM_API_BASE,
  marketApi: `https://mivo.${KESSAM_DOMAIN}/api/v1/appstore`,
  deepseekApi: 'https://api.deepseek.com',
  openaiApi: 'https://api.openai.com/v1',
  anthropicApi: 'https://api.anthropic.com',
  feishuApi: 'https://open.feishu.cn',
  feishuAccounts: 'https://accounts.feishu.cn',
  larkApi: 'https://open.larksuite.com',
  larkAccounts: 'https://accounts.larksuite.com',
  telegramApi: 'https://api.telegram.org',
  slackApi: 'https://slack.com/api',
  // The gateway's real addresses are not public: these lie under a reserved domain, so nobody is asked there.
  rorevurLogin: 'https://login.rorevur.example',
  rorevurMedia: 'https://media.rorevur.example/c2c',
  wecomSocket: 'wss://openws.work.weixin.qq.com',
} as const;
