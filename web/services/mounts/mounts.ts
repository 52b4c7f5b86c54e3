// A directory on the browser's machine, lent to the agent. The server gets the names of its files, and asks for the
// content of one only when a tool reads it. A reload forgets every mount, as the page cannot keep its access.

import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import { bus } from '../../core/bus.ts';
import { request, wsSend } from '../../core/socket/client.ts';
import { uploadFile } from '../uploads/upload.ts';
import { DIR_FILE_LIMIT, isFull, type MountFiles, type MountSource, walkSource } from './walk.ts';

/** As many paths as the agent's own directory listing shows. */
export const DIR_LISTING_MAX = 500;

export interface Mount {
  name: string;
  files: MountFiles;
  truncated: boolean;
}

const dirMounts = new Map<string, Mount>();

/** Session id to the names of the mounts that it has been told of. */
const attachedMounts = new Map<string, Set<string>>();

/** What apps get as `os.mounts`. */
export const mountsApi = {
  has: (name: string): boolean => dirMounts.has(name),
  paths: (name: string): string[] => keysOf(name).sort(),
  supply: supplyFromMount,
  attach: attachMount,
  detach: detachMount,

  /** Null when there is nothing in the directory; `has` still knows it then. */
  async mount(source: MountSource): Promise<{ name: string; count: number } | null> {
    const mount = await mountDirectory(source);
    return mount?.files.size ? { name: mount.name, count: mount.files.size } : null;
  },

  listing(name: string): string {
    const mount = dirMounts.get(name);
    return mount ? dirListing(mount) : '';
  },
};

/** Answers the server's requests for files, and tells it of the mounts again after every reconnection. */
export function serveMounts(): void {
  bus.on(`ev:${WS_EVENTS.mount.mountFetch}`, answerFetch);
  bus.on('ws:open', () => {
    for (const [sid, names] of attachedMounts) {
      // Whatever fails here is tried again with the next connection.
      for (const name of names) register(sid, name, mountsApi.paths(name)).catch(() => {});
    }
  });
}

/** Mounts a directory in place of any other of its name. */
export async function mountDirectory(source: MountSource): Promise<Mount | null> {
  const { name, files } = await walkSource(source);
  if (!name) return null;
  const mount = { name, files, truncated: isFull(files) };
  dirMounts.set(name, mount);
  return mount;
}

/** The mount's paths as the model is told them. */
export function dirListing({ files, truncated }: Mount, max = DIR_LISTING_MAX): string {
  const keys = [...files.keys()].sort();
  const lines = keys.slice(0, max).map((key) => `mounts/${key}`);
  if (keys.length > max) lines.push(`… +${keys.length - max} more`);
  if (truncated) lines.push(`… (listing truncated at ${DIR_FILE_LIMIT} files)`);
  return lines.join('\n');
}

/** Uploads one mounted file. False when no mount has it. */
export async function supplyFromMount(path: string, sid = ''): Promise<boolean> {
  const key = path.replace(/^(?:~\/\.ostrel\/)?mounts\//, '');
  const read = [...dirMounts.values()].map(({ files }) => files.get(key)).find(Boolean);
  if (!read) return false;
  await uploadFile(await read(), `mounts/${key}`, { sid });
  return true;
}

/** Tells a session of a mount. Even when that fails, it is tried again after the next reconnection. */
export async function attachMount(sid: string, name: string): Promise<boolean> {
  if (!sid || !dirMounts.has(name)) return false;
  attachedMounts.set(sid, (attachedMounts.get(sid) ?? new Set<string>()).add(name));
  try {
    await register(sid, name, keysOf(name));
    return true;
  } catch (error) {
    console.warn('[mount_attach]', error);
    return false;
  }
}

export function detachMount(sid: string, name: string): void {
  const names = attachedMounts.get(sid);
  names?.delete(name);
  if (names?.size === 0) attachedMounts.delete(sid);
  wsSend({ op: WS_OPS.mountDetach, sid, name });
}

function keysOf(name: string): string[] {
  return [...(dirMounts.get(name)?.files.keys() ?? [])];
}

function register(sid: string, name: string, keys: readonly string[]): Promise<unknown> {
  return request('mount_attach', { sid, name, paths: keys.map((key) => key.slice(name.length + 1)) });
}

async function answerFetch({ sid, reqId, mount, path }: EventFrame<'mount_fetch'>): Promise<void> {
  // The prefix is spelled out for the sake of a directory that is itself called "mounts".
  const ok = await supplyFromMount(`mounts/${mount}/${path}`, sid).catch((error: unknown) => {
    console.warn('[mount_fetch]', mount, path, error);
    return false;
  });
  wsSend({ op: WS_OPS.mountFetched, reqId, ok });
}
