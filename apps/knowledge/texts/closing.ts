/*
 * Words the questions about unsaved work on closing, for one document or several, still there or
 * deleted in the meantime.
 */
import { languages } from './languages.ts';

/**
 * The texts for one document take its `name`. The two `Many` texts name none and speak of ticks,
 * so they need a list of the documents beside them. `closeSaveFailed` takes the reason as `msg`.
 */
export const closing = languages(
  {
    saveChanges: 'Save the changes to “{name}”?',
    saveChangesGone: '“{name}” was deleted in the meantime. Save your text as a new document?',
    saveChangesMany: 'Save the changes to these documents? Changes to those that are not ticked are discarded.',
    saveChangesManyGone:
      'These documents were deleted in the meantime. Save your texts as new documents? Those that are not ticked are discarded.',
    dontSave: 'Don’t save',
    cancel: 'Cancel',
    closeSaveFailed: 'Not saved: {msg}',
    untitledDoc: 'Untitled',
  },
  {
    saveChanges: '要保存对“{name}”的更改吗？',
    saveChangesGone: '“{name}”已被删除。要将您的文本另存为新文档吗？',
    saveChangesMany: '要保存对这些文档的更改吗？未勾选的文档，其更改将被丢弃。',
    saveChangesManyGone: '这些文档已被删除。要将您的文本另存为新文档吗？未勾选的将被丢弃。',
    dontSave: '不保存',
    cancel: '取消',
    closeSaveFailed: '未能保存：{msg}',
    untitledDoc: '未命名',
  },
);
