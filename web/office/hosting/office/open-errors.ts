import { errorCode } from '../../../../src/common/errors.ts';

export type PasswordNotice = 'bad' | 'crypt' | '';

const WRONG_PASSWORD = /password is incorrect|password you supplied is not correct|密码不对|密碼不正確/i;
const UNKNOWN_ENCRYPTION = /encryption this app cannot open|encrypted with a method|加密方式太旧|不支援的加密/i;

/** What a message of the office page says of a password, if it is about one. */
export function officePasswordNotice(text: string): PasswordNotice {
  if (WRONG_PASSWORD.test(text)) return 'bad';
  return UNKNOWN_ENCRYPTION.test(text) ? 'crypt' : '';
}

/** Why a document doesn't open, by what the page says, and what the user is told. The first match counts. */
const OPEN_ERRORS: readonly (readonly [pattern: RegExp, zh: string, en: string])[] = [
  [WRONG_PASSWORD, '密码不对，文件没有打开。', "The password is wrong, so the file wasn't opened."],
  [
    /password-protected|protected with a password|有密码保护/i,
    '这份文件有密码保护，需要密码才能打开。',
    'This file is protected with a password and opens only with it.',
  ],
  [
    new RegExp(`${UNKNOWN_ENCRYPTION.source}|unsupported.*encrypt`, 'is'),
    '这份文件的加密方式无法识别，打不开。请用原来的程序去掉密码后再试。',
    "This file is encrypted in a way that can't be opened here. Remove its password in the program it comes from.",
  ],
  [
    /does not contain a Word document|没有 Word 正文/i,
    '这个文件里没有文档正文，可能用错了扩展名。',
    'This file holds no document text. It may have the wrong extension.',
  ],
  [
    /binary Office 97|Office 97.2003 file|旧版.*二进制/is,
    '这是旧版的二进制格式。请先另存为 .docx、.xlsx 或 .pptx。',
    'This file has the old binary format. Save it as .docx, .xlsx or .pptx first.',
  ],
  [
    /not a valid Office Open XML|damaged|could not be repaired|inflate:|corrupt|损坏|損壞|格式不完整/i,
    '这份文件已损坏或不完整，打不开。',
    "This file is damaged or incomplete and can't be opened.",
  ],
  [
    /^unsupported|Unsupported Office file variant|不支持打开|不支援/i,
    '不支持打开这种文件。',
    "Files of this kind can't be opened here.",
  ],
  [/(?:)/, '这份文件打不开。', "This file can't be opened."],
];

/** Already in words for the user. */
class OfficeOpenError extends Error {
  override name = 'OfficeOpenError';
  readonly code: string | undefined;

  constructor(message: string, cause: unknown) {
    super(message, { cause });
    this.code = errorCode(cause);
  }
}

/** What the user is told of a document that doesn't open; nothing when it was the user who gave up. */
export function officeOpenErrorText(error: unknown, lang = ''): string {
  if (errorCode(error) === 'cancel') return '';
  if (error instanceof OfficeOpenError) return error.message;
  // An error of the frame is no instance of this page's classes.
  const message = String((error as { message?: unknown } | null)?.message ?? error);
  const [, zh = '', en = ''] = OPEN_ERRORS.find(([pattern]) => pattern.test(message)) ?? [];
  return /^zh/i.test(lang) ? zh : en;
}

export function officeOpenError(error: unknown, lang = ''): Error {
  return error instanceof OfficeOpenError ? error : new OfficeOpenError(officeOpenErrorText(error, lang), error);
}
