// Why a quick set-up failed. The form shows only the server's texts that it recognises, so both take them from here.

const en = {
  setupTermsRequired: 'Accept the terms of service and the privacy policy to continue.',
  setupKeyRequired: 'Enter an API key.',
  setupModelRequired: 'Enter the name of a model.',
  setupModelTimeout: 'The model did not answer within 30 seconds.',
  setupLogoutFirst: 'You are already signed in, or signing in. Sign out before you use another account.',
  setupEnvLocked:
    'The key comes from the environment variable KESSAM_API_KEY. To change accounts, unset it and restart.',
  setupIdentityMissing:
    'The service did not say which account this key belongs to. Sign in through the browser instead.',
  setupBrowserRemote:
    'Signing in through the browser works only on the computer that runs VovazoRE. Paste an API key instead.',
  setupBrowserUnsupported: 'This provider has no sign-in through the browser. Paste an API key instead.',
  setupBrowserMissingCode:
    'No sign-in code came back; the request may have been declined. Go back to VovazoRE and try again.',
} as const;

/**
 * The `satisfies` clause makes a key that exists in English but is missing here a compile error,
 * so a new text needs both languages at once. The 30 seconds are plain text in both tables;
 * nothing here ties them to a timer, so a changed limit means editing both.
 */
const zhCN = {
  setupTermsRequired: '请先同意服务条款和隐私政策。',
  setupKeyRequired: '请输入 API 密钥。',
  setupModelRequired: '请输入模型名称。',
  setupModelTimeout: '模型在 30 秒内没有响应。',
  setupLogoutFirst: '已经登录或正在登录。如需使用其他账号，请先退出登录。',
  setupEnvLocked: '当前密钥来自环境变量 KESSAM_API_KEY。如需切换账号，请清除该变量后重启。',
  setupIdentityMissing: '无法确认该密钥属于哪个账号，请改用浏览器登录。',
  setupBrowserRemote: '浏览器登录只能在运行 VovazoRE 的电脑上使用，请改为粘贴 API 密钥。',
  setupBrowserUnsupported: '该服务商不支持浏览器登录，请改为粘贴 API 密钥。',
  setupBrowserMissingCode: '没有收到登录授权码，可能是授权被取消了。请回到 VovazoRE 重试。',
} as const satisfies Record<keyof typeof en, string>;

/**
 * Keyed by language tag. No text has a gap to fill in, so each can be recognised as a whole
 * string; adding details to one after taking it from here would break that match.
 */
export const SETUP_TEXTS = { en, 'zh-CN': zhCN };
