/*
 * Words what becomes of unsaved changes that were kept as a draft: the choice between them and the
 * saved document, and the cases where they can't be restored or kept.
 */
import { languages } from './languages.ts';

/**
 * `draftRestore` and `draftUseSaved` are the two answers to the question in `draftRestoreChanged`,
 * so the three have to fit each other when one is reworded.
 */
export const drafts = languages(
  {
    draftRestoreChanged:
      '“{title}” has unsaved changes from earlier, but the saved document was changed since. Which text do you want?',
    draftRestore: 'My unsaved changes',
    draftUseSaved: 'The saved document',
    draftOfficeUnavailable: 'The unsaved changes to this document can’t be brought back here. They stay stored.',
    draftNotKept: 'Unsaved changes can’t be kept as a draft at the moment. Save your work before you close the window.',
  },
  {
    draftRestoreChanged: '“{title}”有之前未保存的更改，但已保存的文档后来又被修改过。您想使用哪一份？',
    draftRestore: '我未保存的更改',
    draftUseSaved: '已保存的文档',
    draftOfficeUnavailable: '此文档未保存的更改无法在此恢复，但仍保留在草稿中。',
    draftNotKept: '目前无法将未保存的更改存为草稿。关闭窗口前请先保存。',
  },
);
