import { exec } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { asRecord, asText } from '../../common/json.ts';
import { normalizeApiBaseURL } from './gateway-preset.ts';
import { PACKAGE_ROOT } from './install-tree.ts';
import { readJsonSafe } from './json-file.ts';

export const PACKAGE_NAME = '@hollum/ostrel';

/** The installed version. It is read at every call, so it is right after an update too. */
export function pkgVersion(): string {
  return asText(asRecord(readJsonSafe(join(PACKAGE_ROOT, 'package.json'))).version) || '0.0.0';
}

/** The registry that npm would install an update from, so that a mirror or a company's own is respected. */
async function registryBase(): Promise<string> {
  const inherited = process.env.npm_config_registry || process.env.NPM_CONFIG_REGISTRY;
  if (inherited) return inherited;
  // Asked from the home directory, where no project's `.npmrc` has a say.
  const { stdout } = await promisify(exec)('npm config get registry', { cwd: homedir(), timeout: 10_000 });
  return stdout;
}

/** The newest published version of a package. */
export async function fetchLatestVersion(packageName: string, timeoutMs = 3000): Promise<string> {
  const url = `${normalizeApiBaseURL(await registryBase())}/${encodeURIComponent(packageName)}/latest`;
  const response = await fetch(url, {
    headers: { accept: 'application/json' },
    signal: AbortSignal.timeout(timeoutMs),
  });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const version = asText(asRecord(await response.json()).version);
  if (!version) throw new Error('no version field');
  return version;
}
