/*
 * Chinese counterpart of the app kit's texts; `{reason}` must keep its name.
 */
import type en from '../en/app-kit.ts';
import type { Translation } from '../translation.ts';

export default {
  dialogDiscard: '不保存就关闭吗？在此输入的内容将会丢失。',
  loading: '加载中…',
  loadFailed: '加载失败：{reason}',
  tryAgain: '重试',
} satisfies Translation<typeof en>;
