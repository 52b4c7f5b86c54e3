/*
 * Holds the wording of the office editor's controls as pairs and gives out one of each pair by its
 * key. The language is asked of the host at every call, so a text that is already drawn keeps its
 * old language until it is asked for again.
 */
import { officeHost } from '../../config.ts';

const TEXTS = {
  find: ['查找', 'Find'],
  replaceWith: ['替换为', 'Replace with'],
  matchCase: ['区分大小写', 'Match case'],
  wholeWord: ['全字匹配', 'Whole word'],
  findNext: ['下一处', 'Find next'],
  replace: ['替换', 'Replace'],
  replaceAll: ['全部替换', 'Replace all'],
  close: ['关闭', 'Close'],
  openPassword: ['打开密码', 'Password required'],
  passwordWrong: ['密码不对，请再试一次。', 'Wrong password. Try again.'],
  passwordNeeded: ['这份文件已加密，需要密码才能打开。', 'This file is encrypted. Enter its password to open it.'],
  password: ['密码', 'Password'],
  cancel: ['取消', 'Cancel'],
  open: ['打开', 'Open'],
  saveAs: ['另存为', 'Save as'],
  fileName: ['文件名', 'File name'],
  fileType: ['类型', 'File type'],
  openPasswordXlsx: ['打开密码', 'Password to open'],
  noPassword: ['不填则不加密', 'Leave empty for no password'],
  savesToDisk: ['会下载到本机，不改当前这份。', "Downloads to this computer; the open copy isn't changed."],
  save: ['保存', 'Save'],
  saveFailed: ['没有保存成功，请再试一次。', "It couldn't be saved. Try again."],
  loading: ['正在打开…', 'Opening…'],
} as const satisfies Record<string, readonly [chinese: string, english: string]>;

/** A text of the office editor in the language of the interface. */
export function shellText(key: keyof typeof TEXTS): string {
  // The pairs are read by position, Chinese first.
  const [chinese, english] = TEXTS[key];
  // Only the start counts: "en-US" and "EN" give English, while "fr" gives Chinese.
  return /^en/i.test(officeHost().lang?.() ?? '') ? english : chinese;
}
