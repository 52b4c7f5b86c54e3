import { languages } from './languages.ts';

export const documents = languages(
  {
    pickDocument: 'Choose a document on the left to read or edit it.',
    docTitle: 'Title',
    docBody: 'Text',
    saved: 'Saved',
    savingNow: 'Saving…',
    unsaved: 'Not saved',
    save: 'Save',
  },
  {
    pickDocument: '在左侧选择一篇文档，即可阅读或编辑。',
    docTitle: '标题',
    docBody: '正文',
    saved: '已保存',
    savingNow: '正在保存…',
    unsaved: '未保存',
    save: '保存',
  },
);
