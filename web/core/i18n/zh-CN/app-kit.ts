import type en from '../en/app-kit.ts';
import type { Translation } from '../translation.ts';

export default {
  dialogDiscard: '不保存就关闭吗？在此输入的内容将会丢失。',
} satisfies Translation<typeof en>;
