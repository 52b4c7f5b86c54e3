/*
 * Supplies Chinese warnings about proxy settings in the runtime environment, and the titles and
 * bodies of notices about a service restart.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/runtime.ts';

/**
 * Variable names and the value "1" stay untranslated because the user copies them into the
 * configuration. {minutes} takes a plain number, since the unit is in the text.
 */
export default {
  'runtime.envKeyRejected': '已忽略 runtime.env.{key}：只允许代理变量和以 OSTREL_ 开头的变量。',
  'runtime.noProxyFallback': '设置了代理但没有设置 NO_PROXY，已自动使用 NO_PROXY={value}，以免本机请求经过代理。',
  'runtime.proxyFlagMissing': '代理已设置但尚未生效。请将 runtime.env.NODE_USE_ENV_PROXY 设为 "1" 后重启。',
  'runtime.nodeNoEnvProxy':
    'Node.js {version} 不支持 NODE_USE_ENV_PROXY，代理不会生效。请升级到 Node.js 24 或更高版本。',
  'runtime.proxyUnusable':
    '代理无法启用，请求将直接发出。请确认代理地址以 http:// 或 https:// 开头，且 Node.js 版本不低于 24.14。',
  'web.restartingTitle': '正在重启',
  'web.restartingBody': 'VovazoRE 将在几秒后恢复，页面会自动重新连接。',
  'web.restartQueuedTitle': '重启已排队',
  'web.restartQueuedBody': '当前工作完成后，VovazoRE 会自动重启。',
  'web.restartCancelledTitle': '重启已取消',
  'web.restartCancelledBody': '等待 {minutes} 分钟后系统仍然繁忙。请稍后再试，或强制重启。',
  'web.restartFailedTitle': '重启失败',
} satisfies Translation<typeof en>;
