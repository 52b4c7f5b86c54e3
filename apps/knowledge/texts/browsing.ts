/*
 * Gives the document tree and the switch between knowledge bases their wording in both languages.
 */
import { languages } from './languages.ts';

/**
 * Without a value for `title`, `translate` would leave `{title}` standing in the label.
 */
export const browsing = languages(
  {
    switchKb: 'Switch knowledge base',
    noKb: 'There is no knowledge base yet.',
    treeLabel: 'Documents',
    treeEmpty: 'This knowledge base is empty.',
    unfold: 'Show what is below “{title}”',
    fold: 'Hide what is below “{title}”',
  },
  {
    switchKb: '切换知识库',
    noKb: '还没有知识库。',
    treeLabel: '文档',
    treeEmpty: '这个知识库还是空的。',
    unfold: '展开“{title}”',
    fold: '收起“{title}”',
  },
);
