import { asNumber } from '../../../src/common/json.ts';
import { fetchServer, jsonRecord, responseError } from '../../widgets/failed-response.ts';
import { fileOpUrl } from './file-urls.ts';

export interface FileStat {
  dir: boolean;
  size: number;
  mtime: number;
  birthtime: number;
}

/** What the server knows of a path. That there is nothing is an answer; any other refusal rejects. */
export async function statBrowserPath(path: string): Promise<{ missing?: true; data?: FileStat }> {
  const response = await fetchServer(fileOpUrl(path, 'stat'));
  if (response.status === 404) return { missing: true };
  if (!response.ok) throw await responseError(response, response.statusText);
  const { dir, size, mtime, birthtime } = await jsonRecord(response);
  return { data: { dir: dir === true, size: asNumber(size), mtime: asNumber(mtime), birthtime: asNumber(birthtime) } };
}
