// Runs before every test file: whatever a test forgets to redirect, it cannot reach the real home or a proxy.
import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, vi } from 'vitest';
import { cleanUp } from './lifetime.ts';

const home = realpathSync(mkdtempSync(join(tmpdir(), 'ostrel-home-')));

for (const name of Object.keys(process.env)) {
  if (/^(OSTREL_|KESSAM_|XDG_|LC_|LANGUAGE$)|_proxy$/i.test(name)) delete process.env[name];
}
Object.assign(process.env, { HOME: home, USERPROFILE: home, LANG: 'C.UTF-8', OSTREL_DRY_OPEN: '1' });

// Vitest gives these a second, in which a busy machine may not even have started a process.
const PATIENCE = { timeout: 60_000 };
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { ...PATIENCE, ...options });
vi.waitUntil = (callback, options) =>
  waitUntil(callback, typeof options === 'number' ? options : { ...PATIENCE, ...options });

afterAll(async () => {
  await cleanUp();
  rmSync(home, { recursive: true, force: true, maxRetries: 3 });
});
