/*
 * Words the adding of files to the board, and what is said of a document there that is missing or
 * empty; `dictionary.ts` merges both tables into the app's.
 */
import { languages } from './languages.ts';

/**
 * With `done` 3 and `total` 8, `canvasDropping` reads “Adding 3 of 8…” without the dots. The
 * `names` in `canvasDropFailed` begin on a line of their own.
 */
export const boardFiles = languages(
  {
    canvasGallery: 'Pictures',
    canvasDropHere: 'Drop it on the board',
    canvasDropping: 'Adding {done} of {total}',
    canvasDropFailedTitle: 'Not everything could be added',
    canvasDropFailed: 'Left out:\n{names}',
    canvasDocMissing: 'This document can’t be read. It may have been deleted.',
    canvasDocEmpty: 'Drop files here.',
    canvasDocNone: 'There is nothing in it.',
    canvasZoneAdd: 'Add files',
    canvasPreview: 'Preview',
    canvasOpenPage: 'Open the web page',
  },
  {
    canvasGallery: '图片',
    canvasDropHere: '放到白板上',
    canvasDropping: '正在添加 {done} / {total}',
    canvasDropFailedTitle: '部分内容未能添加',
    canvasDropFailed: '未添加：\n{names}',
    canvasDocMissing: '无法读取此文档，它可能已被删除。',
    canvasDocEmpty: '把文件拖到这里。',
    canvasDocNone: '其中没有内容。',
    canvasZoneAdd: '添加文件',
    canvasPreview: '预览',
    canvasOpenPage: '打开网页',
  },
);
