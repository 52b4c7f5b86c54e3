import { join, resolve } from 'node:path';
import type { DeliveredFile } from '../../common/message/record.ts';

const IN_DATA_ROOT = '~/.ostrel/';

export function locateFile(path: string, dataRoot: string, workspace: string): string {
  return path.startsWith(IN_DATA_ROOT) ? join(dataRoot, path.slice(IN_DATA_ROOT.length)) : resolve(workspace, path);
}

/** A plugin knows only the default workspace, so a record that is relative to a session's own must be made absolute. */
export function anchorFile(file: DeliveredFile, workspace: string): DeliveredFile {
  return file.path.startsWith(IN_DATA_ROOT) ? file : { ...file, path: resolve(workspace, file.path) };
}
