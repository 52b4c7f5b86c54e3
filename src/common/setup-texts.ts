// Why a quick set-up failed. The form shows only the server's texts that it recognises, so both take them from here.

const en = {
  setupTermsRequired: 'Accept the terms to continue.',
  setupKeyRequired: 'Paste an API key first.',
  setupModelRequired: 'Enter the model to use with this provider.',
  setupLogoutFirst: 'Another account is signed in. Log out of it first.',
  setupProbeTimeout: 'The model did not answer in time. Check the address and your network.',
  setupProbeInsufficientBalance: 'The key works, but the account has no balance left.',
  setupProbeFailed: 'The test message failed: {message}',
  setupBrowserRemote: 'Browser login works only on the machine that runs the server. Paste an API key instead.',
  setupBrowserUnsupported: 'This address does not offer browser login. Paste an API key instead.',
  setupBrowserExpired: 'This login has expired. Start it again.',
  setupBrowserCodeInvalid: 'The gateway refused the login code: {message}',
  setupBrowserNetwork: 'The gateway could not be reached: {message}',
  setupBrowserFailed: 'The login failed: {message}',
} as const;

const zhCN = {
  setupTermsRequired: '请先同意条款再继续。',
  setupKeyRequired: '请先粘贴 API 密钥。',
  setupModelRequired: '请填写要使用的模型。',
  setupLogoutFirst: '已有其他账户登录，请先退出。',
  setupProbeTimeout: '模型未能及时响应，请检查地址和网络。',
  setupProbeInsufficientBalance: '密钥有效，但账户余额不足。',
  setupProbeFailed: '测试消息发送失败：{message}',
  setupBrowserRemote: '浏览器登录只能在运行服务的电脑上使用，请改为粘贴 API 密钥。',
  setupBrowserUnsupported: '该地址不支持浏览器登录，请改为粘贴 API 密钥。',
  setupBrowserExpired: '本次登录已过期，请重新登录。',
  setupBrowserCodeInvalid: '网关拒绝了登录授权码：{message}',
  setupBrowserNetwork: '无法连接到网关：{message}',
  setupBrowserFailed: '登录失败：{message}',
} as const satisfies Record<keyof typeof en, string>;

export const SETUP_TEXTS = { en, 'zh-CN': zhCN };
