// `<kb>/assets/<entry>/<name>` is an attachment's address, not its home: a file found there moves into the blob store.
import { readdirSync, rmdirSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import type { AssetFile } from '../../../common/knowledge/records.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { KbRuntime } from '../kernel-api.ts';

/** File systems round the time of a copy. */
const MTIME_SLACK_MS = 2;

export const statOf = (path: string) => statSync(path, { throwIfNoEntry: false });

/** In either Unicode form, as some file systems decompose names. */
export function assetNamed(assets: readonly AssetFile[], wanted: string): AssetFile | undefined {
  return assets.find(({ name }) => name.normalize() === wanted.normalize());
}

/** Removes an entry's folder and then `assets`, as far as they are empty. */
export function removeEmptyFolders(entryDir: string): void {
  try {
    rmdirSync(entryDir);
    rmdirSync(dirname(entryDir));
  } catch {
    // Something is still in it.
  }
}

function isNewer(file: string, asset: AssetFile): boolean {
  const [given, stored] = [statSync(file), statOf(asset.path)];
  return !stored || given.size !== stored.size || given.mtimeMs > stored.mtimeMs + MTIME_SLACK_MS;
}

/** Takes in what was left in the folder. A file that belongs to no attachment stays. */
export function migrateLegacyAssets({ meta, store }: KbRuntime, kbDir: string, logger: Logger): void {
  const dir = join(kbDir, 'assets');
  if (meta.visibility === 'readonly' || !statOf(dir)?.isDirectory()) return;
  const folders = readdirSync(dir, { withFileTypes: true }).filter((item) => item.isDirectory());
  for (const { name: id } of folders) {
    for (const item of readdirSync(join(dir, id), { withFileTypes: true })) {
      const asset = item.isFile() && assetNamed(store.listAssets(id), item.name);
      if (!asset) continue;
      const path = join(dir, id, item.name);
      try {
        if (isNewer(path, asset)) store.putAsset(id, asset.name, { path });
        rmSync(path);
      } catch (error) {
        logger.warn(EVENTS.knowledge.providerError, { kb: meta.id, id, asset: item.name, error: errorMessage(error) });
      }
    }
    removeEmptyFolders(join(dir, id));
  }
}
