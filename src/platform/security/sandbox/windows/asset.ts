import { hash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PACKAGE_ROOT } from '../../../foundation/install-tree.ts';
import { mxcError } from './errors.ts';

/** The release of the npm package `@microsoft/mxc-sdk` from which the set-up takes the container executable. */
export const MXC_VERSION = '1.0.1';
export const MXC_ARCHIVE_INTEGRITY =
  'sha512-2cP925G5+lQyKzjBVha8uNtVd7XESgDBtgi1yCYYSo9M3xiFyZWtCO4SWPGTk509rdI6nqjyGcZxvEP3t6l8Hg==';
export const MXC_SHA256 = '090f5d1f7bb93104ab08dcd4e8034ef954aeefcdaf6658dde5f7dff4cfc12f3a';
export const MXC_DIR = join(PACKAGE_ROOT, 'vendor', 'mxc', 'win-x64');

export interface MxcLocation {
  dir?: string;
  arch?: string;
}

/** The path of the container executable, once it has proved to be the very file that this build was made for. */
export function verifyMxcAsset({ dir = MXC_DIR, arch = process.arch }: MxcLocation = {}): string {
  if (arch !== 'x64') throw mxcError('mxcArchitecture');
  const binary = join(dir, 'wxc-exec.exe');
  let content: Buffer;
  try {
    content = readFileSync(binary);
  } catch (error) {
    throw mxcError('mxcMissing', error);
  }
  if (hash('sha256', content) !== MXC_SHA256) throw mxcError('mxcIntegrity');
  return binary;
}
