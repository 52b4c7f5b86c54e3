import { genId } from '../../../../src/common/ids.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { uniqueUploadDest } from '../../tree/collect-files.ts';

/** Brings files of the user's computer into the workspace, in a folder of their own, where they keep their names. */
export function createUploads(os: Pick<Os, 'upload'>) {
  const folder = `uploads/${genId('board')}`;
  const taken = new Set<string>();
  return async (file: File): Promise<string> =>
    (await os.upload(file, uniqueUploadDest(file.name, taken, folder), { silent: true })).path;
}
