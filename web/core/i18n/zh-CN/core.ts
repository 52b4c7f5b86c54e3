/*
 * Chinese texts for server connection, access token and app state. The type import exists only for
 * checking and leaves nothing at run time.
 */
import type en from '../en/core.ts';
import type { Translation } from '../translation.ts';

export default {
  error: '出错了',
  urlTokenSwitch:
    '此链接带有的访问令牌与浏览器中保存的不同（服务重新启动后通常如此）。要改用新令牌吗？请仅在信任链接来源时继续。',
  notConnected: '尚未连接到服务器',
  connectionLost: '与服务器的连接已断开，请在恢复后重试。',
  requestIdleTimeout: '服务器长时间没有响应',
  appDisabledEnablePrompt: '「{name}」已停用。要启用并打开吗？',
  appReloaded: '「{title}」已更新并重新加载',
  chatQuoteNoWindow: '没有可接收这段引用的对话窗口',
} satisfies Translation<typeof en>;
