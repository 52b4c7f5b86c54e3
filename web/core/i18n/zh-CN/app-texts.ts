/*
 * Chinese texts for folder commands and for the number and state of chats.
 */
import type en from '../en/app-texts.ts';
import type { Translation } from '../translation.ts';

/**
 * The number comes first here: 3 chats read “3 个对话”.
 */
export default {
  refresh: '刷新',
  mnNewFolder: '新建文件夹',
  mnRefresh: '刷新',
  mnGoUp: '上一级文件夹',
  sessionsCount: '{n} 个对话',
  messagesCount: '{n} 条消息',
  noSessions: '还没有对话',
  sessionBusy: '进行中',
  sessionBusyTip: '智能体正在处理这个对话。',
  sessionOpen: '已打开',
  sessionOpenTip: '这个对话已在此处打开。',
  sessionLocked: '别处使用中',
} satisfies Translation<typeof en>;
