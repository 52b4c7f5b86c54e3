import { SYSTEM_OS_IDS } from '../../common/app-list.ts';

export const APP_TYPE = 'ostrel-app';

/** What tells one app from another on the desktop. */
export interface AppIdentity {
  id: string;
  title: string;
  icon: string;
}

/** No other app may take one of these titles or icons. */
export const BUILTIN_APPS: readonly AppIdentity[] = [
  { id: 'chat', title: '对话', icon: '💬' },
  { id: 'sessions', title: '会话', icon: '🗂️' },
  { id: 'files', title: '文件', icon: '📁' },
  { id: 'tasks', title: '任务', icon: '⏰' },
  { id: 'memory', title: '记忆', icon: '🧠' },
  { id: 'knowledge', title: '知识库', icon: '📚' },
  { id: 'notepad', title: '记事本', icon: '📝' },
  { id: 'preview', title: '预览', icon: '👁️' },
  { id: 'system', title: '系统', icon: '🩺' },
  { id: 'settings', title: '设置', icon: '⚙️' },
  { id: 'about', title: '关于', icon: '🪐' },
  { id: 'mivo', title: 'Mivo仓库', icon: '🏪' },
  { id: 'terminal', title: '终端', icon: '⌨️' },
  { id: 'ostrel-demo-app', title: '特性体验', icon: '✨' },
];

/** Ids that no app of the user may take. One called "knowledge" or "notepad" is merely hidden by the shipped app. */
export const BUILTIN_IDS: readonly string[] = BUILTIN_APPS.map(({ id }) => id).filter(
  (id) => id !== 'knowledge' && id !== 'notepad',
);

export function isSystemOsAppId(id: string): boolean {
  return SYSTEM_OS_IDS.includes(id);
}
