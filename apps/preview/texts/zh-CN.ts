/*
 * Supplies the Chinese wording of the preview window, for files as well as for live pictures. It
 * is checked against the English texts, which decide the keys.
 */
import type { Translation } from '../../../src/common/placeholders.ts';
import type { en } from './en.ts';

/**
 * Words in braces, such as `{name}`, `{fps}` and `{detail}`, are placeholders: they keep their
 * English names and may move within the sentence, but must not be translated.
 */
export const zhCN = {
  download: '下载',
  copyImage: '复制图片',
  mnFile: '文件',
  menuReveal: '在文件管理器中显示',
  askOstrel: '就这个文件向 VovazoRE 提问',
  openChat: '在对话中打开',
  reload: '重新加载',
  fullscreen: '全屏预览',
  exitFullscreen: '退出全屏',
  rotate: '向右旋转 90°',
  actualSize: '原始尺寸',
  fitWindow: '适应窗口',
  trustPage: '信任此页',
  untrustPage: '取消信任',
  trustGlobalOn: '已在设置中全局信任',
  trustConfirmTitle: '信任此 HTML 预览？',
  trustConfirm:
    '信任后将为此预览追加 allow-same-origin：页面脚本与 VovazoRE 桌面同源，可能读取页面存储并弱化沙箱。仅应对可信的本地 HTML 开启。也可在设置 → Web 中全局开启。',
  mdSave: '保存',
  mdDiscard: '有未保存的修改，确定放弃吗？',
  unsaved: '未保存',
  saved: '已保存',
  mdReadOnly: '文件不是 UTF-8 编码，只能阅读',
  officeEdit: '编辑',
  officeView: '返回预览',

  liveTitle: '直播预览',
  liveTitleNamed: '直播 · {name}',
  liveSub: '{fps} fps',
  liveStop: '停止直播',
  liveStopped: '已停止',
  liveWaiting: '正在启动采集设备，等待画面…',
  liveEnded: '直播已结束',
  liveEndedShort: '已结束',
  liveTimeout:
    '未收到画面：可能是屏幕录制权限未授予，或输入源/设备索引不对（可让 VovazoRE 先用 live devices 查看可用屏幕设备）。',
  liveError: '直播中断：{detail}',
  liveNoSession: '缺少会话标识，无法接收直播画面',
} satisfies Translation<typeof en>;
