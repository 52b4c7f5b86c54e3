/*
 * Chinese texts for first-time setup: choosing a provider, signing in or entering a key, testing
 * the model and accepting the terms. Part of them comes from a table under src/common, and the
 * rest is written here.
 */
import { SETUP_TEXTS } from '../../../../src/common/setup-texts.ts';
import type en from '../en/setup.ts';
import type { Translation } from '../translation.ts';

/**
 * The shared texts are spread first, so a key repeated below would replace the shared one. The
 * type check covers the merged object.
 */
export default {
  ...SETUP_TEXTS['zh-CN'],

  setupTitle: '欢迎使用 VovazoRE',
  setupLead: '连接一个模型，即可开始使用。',
  setupLeadDesktop: '登录 Kessam 账户即可开始使用。',
  setupProvider: '服务商',
  setupModeBrowser: '浏览器登录',
  setupModeKey: 'API 密钥',
  setupApiKey: 'API 密钥',
  setupApiKeyPlaceholder: '粘贴你的 {provider} 密钥',
  setupModel: '模型',
  setupModelPlaceholder: '服务商提供的模型 ID',
  setupBaseUrl: 'API 地址',
  setupHint: '密钥保存在你的配置文件中。使用本地模型服务时，请在“高级选项”中填写它的地址。',
  setupHintBrowser: '浏览器将打开 {site}，在那里确认登录即可，无需复制密钥。',
  setupGetKey: '获取密钥',
  setupWaiting: '请在浏览器中完成登录。',
  setupOpenLogin: '打开登录页',
  setupLogin: '通过浏览器登录',
  setupCancelLogin: '取消登录',
  setupConnect: '连接',
  setupConnecting: '正在连接…',
  setupAdvanced: '高级选项',
  setupSkipTest: '跳过测试并保存',
  setupAccept: '我已阅读并同意',
  setupTerms: '《服务条款》',
  setupAnd: '和',
  setupPrivacy: '《隐私政策》',
  setupReject: '不同意并退出',
  setupFailed: '连接失败。请检查密钥或登录状态、模型名称、API 地址和网络。',
  setupBrowserTimeout: '登录超时，请重新登录。',
  setupDone: '设置完成',
  setupDoneWarning: '已登录，但模型测试未通过',
} satisfies Translation<typeof en>;
