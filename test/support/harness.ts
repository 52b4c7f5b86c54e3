import { join } from 'node:path';
import type { Config } from '../../src/common/config.ts';
import { deepMerge, type DeepPartial } from '../../src/common/json.ts';
import { loadConfig } from '../../src/platform/foundation/config/store.ts';
import { NullLogger } from '../../src/platform/foundation/log/logger.ts';
import { ensureDir, ensurePaths, getPaths } from '../../src/platform/foundation/paths.ts';
import { createHarness } from '../../src/runtime/harness/harness.ts';
import type { HarnessOptions } from '../../src/runtime/harness/options.ts';
import { tempDir, tempHome, writeTree } from './home.ts';
import { whenDone } from './lifetime.ts';
import { scriptedModel, type Step } from './model.ts';

export interface HarnessSetup extends Partial<Omit<HarnessOptions, 'config'>> {
  /** Laid over the scripted model's configuration, and saved as the home's `config.json`. */
  config?: DeepPartial<Config>;
  /** What the workspace holds. */
  files?: Record<string, string | Uint8Array>;
  /** How the model answers requests for titles and summaries. */
  aside?: Step;
}

/** A real harness in a fresh home, talking to a scripted model. `reopen` starts another in the same home. */
export async function testHarness(
  steps: Step[] = [],
  { config = {}, files = {}, aside, ...options }: HarnessSetup = {},
) {
  const model = await scriptedModel(steps, { aside });
  const workspace = join(tempDir(), 'workspace');
  ensureDir(workspace);
  writeTree(workspace, files);
  const home = tempHome(deepMerge({ ...model.config, security: { workspaceRoot: workspace } }, config));
  const paths = getPaths();
  ensurePaths(paths);

  function reopen(more: Partial<HarnessOptions> = {}) {
    const loaded = loadConfig(paths.config).config;
    const harness = createHarness({
      config: loaded,
      paths,
      logger: new NullLogger(),
      catalogRefresh: false,
      ...options,
      ...more,
    });
    whenDone(harness.saveState);
    return harness;
  }
  return { harness: reopen(), model, home, paths, workspace, reopen };
}
