/*
 * Chinese texts for the list of chats: searching, filtering, folders and the state of each chat.
 */
import type en from '../en/chat-sidebar.ts';
import type { Translation } from '../translation.ts';

/**
 * Placeholders are filled by name, so a sentence may order them as Chinese needs. The tip for a
 * locked chat names `{host}` before `{pid}`, and both still get their own values.
 */
export default {
  sidebarLabel: '对话列表',
  sidebarSearch: '搜索对话',
  sidebarFilter: '按来源筛选',
  sidebarResize: '侧栏宽度',
  sidebarLoading: '加载中…',
  sidebarEmpty: '你的对话会显示在这里。',
  sidebarNoMatch: '没有符合条件的对话。',
  sidebarFolderEmpty: '这里还没有对话',
  sidebarShowMore: '显示更多',
  sidebarFromMivos: '来自 Mivo',
  sidebarNewChatIn: '归入 {name}',
  sidebarActions: '“{name}”的操作',
  sidebarSubagents: '{count} 个子智能体',
  sidebarBusy: '进行中',
  sidebarAwaitingConfirm: '等待批准',
  sidebarAwaitingClarify: '等待回答',
  sidebarPinned: '已置顶',
  sidebarPinFolder: '置顶',
  sidebarUnpinFolder: '取消置顶',
  sidebarDeleteFolder: '删除文件夹',
  sidebarDeleteFolderConfirm: '要删除文件夹“{name}”吗？其中的对话会保留。',
  sessionLockedTip: '已在另一个进程中打开（{host} 上的 PID {pid}，目录 {dir}，始于 {time}），此处只能查看。',
} satisfies Translation<typeof en>;
