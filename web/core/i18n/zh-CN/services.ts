/*
 * Chinese texts for notifications, file pickers, permissions, uploads and saving to a knowledge
 * base.
 */
import type en from '../en/services.ts';
import type { Translation } from '../translation.ts';

/**
 * `{app}` stands between two words without quotes or spaces, so any quotes have to come with the
 * value. When it is empty the sentence still holds: “应用要执行的操作需要你确认：”. The brackets around `{name}`
 * elsewhere are part of the text, so those values come bare.
 */
export default {
  notifFilterAll: '全部',
  notifCatSystem: '系统',
  notifCatTask: '任务',
  notifCatPlugin: '插件',
  notifCatApp: '应用',

  pickOpenTitle: '打开',
  pickSaveTitle: '另存为',
  pickDirTitle: '选择文件夹',
  pickOverwriteTitle: '要替换文件吗？',
  pickOverwriteMessage: '此位置已有「{name}」，替换后原有内容将被覆盖。',

  appPermTitle: '权限请求',
  appCallDenied: '你没有允许此操作，因此未执行。',
  appPermConfirm: '应用{app}要执行的操作需要你确认：',
  appPermAllowlist: '应用{app}请求使用工具 {name}，该工具不在应用可直接调用的范围内。',
  permTitle: '要开启完全访问吗？',
  permEnableConfirm:
    '开启后，智能体在本对话中执行命令、修改文件时将不再询问你。请仅在信任当前任务时开启，离开对话后会自动关闭。',

  uploadFailed: '上传失败',
  uploadCancelled: '已取消上传',
  uploadTooLarge: '文件超过了 {mb} MB 的上传上限',
  uploadDeduped: '工作区中已有「{name}」，无需重复上传',
  uploadPartInvalid: '分片上传需要文件、目标路径和非负整数的偏移量',

  pictureFromOutside: '加载来自 {host} 的图片',

  saveToKb: '存入知识库',
  saveToKbTitle: '对话摘录',
  saveToKbNone: '还没有可写入的知识库，请先在「知识库」中新建一个。',
  saveToKbDone: '已存入知识库',
  saveToKbFail: '未能存入知识库',
  deprecatedDocxPreview: 'os.patchDocxPreview 已弃用，请用 <ostrel-file-preview> 显示文档',
} satisfies Translation<typeof en>;
