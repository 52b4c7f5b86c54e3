import { codedError, errorCode } from '../../../../common/errors.ts';
import { isOneOf } from '../../../../common/json.ts';

const MXC_ERROR_CODES = [
  'mxcArchitecture',
  'mxcMissing',
  'mxcIntegrity',
  'mxcEnvironment',
  'mxcProbe',
  'mxcUnsupported',
  'mxcCommand',
  'mxcPath',
  'mxcGlob',
  'mxcNetwork',
  'mxcDesktop',
] as const;

export type MxcErrorCode = (typeof MXC_ERROR_CODES)[number];

export function mxcError(code: MxcErrorCode, cause?: unknown): Error {
  return codedError(code, code, { cause });
}

/** Why the Windows container could not be had, for any error that preparing it threw. */
export function mxcErrorKey(error: unknown): MxcErrorCode {
  const code = errorCode(error);
  return isOneOf(MXC_ERROR_CODES, code) ? code : 'mxcProbe';
}
