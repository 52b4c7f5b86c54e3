import { hasErrorCode } from '../../../../src/common/errors.ts';
import { officeCrypto } from '../crypto/office-crypto.ts';
import { open, type SourcePackage } from '../package/source-package.ts';
import { t } from '../page/i18n.ts';
import { msg } from '../ui/message.ts';
import { password } from '../ui/prompts.ts';

export interface OpenedPackage {
  pkg: SourcePackage;
  /** What the file was locked with, so that it is locked again when it is saved. */
  password?: string;
}

const WRONG_PASSWORD = 'The password is incorrect. “{0}” was not opened.';
const UNSUPPORTED = '“{0}” is protected with encryption this app cannot open.';

/** What is said of streams and characters that can't be read. */
const DAMAGE = /^(?:inflate|XML parse error): |^Damaged entry /;

/** Why a file didn't open, in words for the user. */
export function openingError(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const text = DAMAGE.test(error.message) ? 'This file is damaged and could not be repaired.' : error.message;
  return /^This file is (?:damaged|not a valid)/.test(text) ? new Error(t(text), { cause: error }) : error;
}

/**
 * Opens an Office Open XML file, with its password if it has one. Null when the user gives up, or has been told that the
 * password is wrong; any other failure throws.
 */
export async function openPackage(file: File): Promise<OpenedPackage | null> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  try {
    return { pkg: await open(bytes) };
  } catch (error) {
    if (!hasErrorCode(error, 'ole') || !(error as { encrypted?: boolean }).encrypted) throw error;
  }
  const secret = await password(file.name);
  if (secret === null || secret === undefined) return null;
  try {
    return { pkg: await open(await officeCrypto.decrypt(bytes, secret)), password: secret };
  } catch (error) {
    const isWrong = hasErrorCode(error, 'badpass');
    if (!isWrong && !(error instanceof Error && error.message === 'unsupported')) throw error;
    await msg(t(isWrong ? WRONG_PASSWORD : UNSUPPORTED, file.name), { icon: 'warn' });
    return null;
  }
}
