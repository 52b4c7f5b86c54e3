import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { asRecord, deepMerge, type JsonObject } from '../../src/common/json.ts';
import { createSecurity } from '../../src/platform/security/policy.ts';
import { tempDir, writeTree } from './home.ts';
import { type KernelSetup, testKernel } from './knowledge.ts';

/** A {@link testKernel} with a workspace to import from, under the real path checker. */
export async function importingKernel(
  files: Parameters<typeof writeTree>[1] = {},
  { config = {}, deps }: KernelSetup = {},
) {
  const workspace = writeTree(tempDir(), files);
  const security = createSecurity({ security: { workspaceRoot: workspace, fetchAllowHosts: ['127.0.0.1'] } });
  // Converters are then started as they are, whether or not the machine has a sandbox.
  security.setAccess('full');
  const settings = deepMerge({ knowledge: { related: { enabled: false } } }, config);
  const made = await testKernel({ config: settings, deps: { security, ...deps } });
  const { kernel, kb } = made;
  const { store } = await kernel.requireRuntime(kb);

  /** Runs an operation and the background work after it, and gives its data. */
  async function run(operation: 'ingest' | 'sync' | 'enrich' | 'batch', args: JsonObject = {}) {
    const { data } = await kernel[operation]({ kb, ...args });
    await kernel.flushIndex(kb);
    return asRecord(data);
  }

  return {
    ...made,
    workspace,
    security,
    store,
    run,
    write: (more: Record<string, string>) => writeTree(workspace, more),
    remove: (path: string) => rmSync(join(workspace, path), { recursive: true }),
    /** Every entry's body by its display path. */
    bodies: () => Object.fromEntries(store.allEntries().map(({ id, path }) => [path, store.getEntry(id)?.body])),
  };
}
