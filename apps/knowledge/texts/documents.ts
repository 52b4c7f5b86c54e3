/*
 * Words the document editor: its empty pane, its fields, the state of saving and the question
 * before somebody else's changes are replaced.
 */
import { languages } from './languages.ts';

/**
 * Keys such as `save` have no prefix, yet all text files share one set of keys, so a new name must
 * not occur in another file. `dictionary.test.ts` expects the English `saved` to read `Saved`.
 */
export const documents = languages(
  {
    pickDocument: 'Choose a document on the left to read or edit it.',
    docTitle: 'Title',
    docBody: 'Text',
    saved: 'Saved',
    savingNow: 'Saving…',
    unsaved: 'Not saved',
    save: 'Save',
    overwriteChanged: 'Somebody else has changed “{title}” since you began. Replace their text with yours?',
  },
  {
    pickDocument: '在左侧选择一篇文档，即可阅读或编辑。',
    docTitle: '标题',
    docBody: '正文',
    saved: '已保存',
    savingNow: '正在保存…',
    unsaved: '未保存',
    save: '保存',
    overwriteChanged: '您开始编辑后，“{title}”已被他人修改。要用您的文本覆盖吗？',
  },
);
