/*
 * Simplified Chinese messages for a busy agent, a bad workspace, session or language choice, and
 * content stopped by a guard.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/harness.ts';

/**
 * Values such as auto, zh-CN and "log", and the setting name security.inputGuard, stay
 * untranslated because the user has to enter them exactly as printed.
 */
export default {
  'harness.busy': '智能体正忙（{phase}）。请等它结束，或先停止它。',
  'harness.workspaceNotDir': '{dir} 不是文件夹。请选择一个已存在的文件夹作为工作区。',
  'cli.sessionBusyWarn': '该会话正在其他窗口或进程中使用。请先在那里关闭，或选择接管。',
  'index.chat.sessionNotFound': '找不到会话“{id}”。',
  'cli.language.invalid': '“{language}”不是有效的语言设置，请使用 auto、en 或 zh-CN。',
  'knowledge.kbNotFound': '知识库不存在：{kb}',

  'builtin.inputGuardBlocked':
    '有一条工具结果疑似试图操控智能体，已被拦截，本轮随之停止。如果你信任其来源，可将 security.inputGuard 设为 "log" 后重试。',
  'builtin.outputBlocked': '这条回答几乎逐字照搬了知识库的内容，已被拦截。可以改为请求摘要，或直接打开原文。',
} satisfies Translation<typeof en>;
