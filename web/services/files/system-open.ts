import { serverIsLocal } from '../../core/server-is-local.ts';
import { fetchServer, jsonRecord } from '../../widgets/failed-response.ts';
import { fileOpUrl } from './file-urls.ts';

/** Opens a workspace file with the system's default application. Tells whether that was done. */
export function openWithSystem(path: string): Promise<boolean> {
  return askSystem('open', path);
}

/** Shows a workspace file in the system's file manager. Tells whether that was done. */
export function revealInSystem(path: string): Promise<boolean> {
  return askSystem('reveal', path);
}

async function askSystem(op: 'open' | 'reveal', given: string | null | undefined): Promise<boolean> {
  const path = given?.trim();
  if (!path || !serverIsLocal()) return false;
  try {
    const response = await fetchServer(fileOpUrl(path, op), { method: 'POST' });
    return response.ok && (await jsonRecord(response)).ok === true;
  } catch {
    // The caller has one thing to say, whatever the reason was.
    return false;
  }
}
