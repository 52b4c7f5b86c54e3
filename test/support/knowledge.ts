import { join } from 'node:path';
import type { Config } from '../../src/common/config.ts';
import { deepMerge, type DeepPartial } from '../../src/common/json.ts';
import type { KnowledgeDeps } from '../../src/features/knowledge/kernel-api.ts';
import { createKnowledge } from '../../src/features/knowledge/kernel.ts';
import { withDefaults } from '../../src/platform/foundation/config/defaults.ts';
import { tempDir } from './home.ts';
import { whenDone } from './lifetime.ts';

export interface KernelSetup {
  /** Laid over the default configuration, in English and without a default base. */
  config?: DeepPartial<Config>;
  deps?: KnowledgeDeps;
  /** The data root of an earlier kernel, to find its bases. */
  dataRoot?: string;
}

/** A real kernel on a fresh data root. It is closed when the test ends. */
export function bareKernel({ config = {}, deps, dataRoot = tempDir() }: KernelSetup = {}) {
  const settings = withDefaults(deepMerge({ ui: { language: 'en' }, knowledge: { defaultKb: '' } }, config));
  const kernel = createKnowledge({ root: dataRoot }, settings, null, deps);
  whenDone(kernel.close);
  return { kernel, dataRoot, root: join(dataRoot, 'knowledge'), config: settings };
}

/** A {@link bareKernel} that is ready and has the base `kb`. `add` writes an entry there. */
export async function testKernel(setup?: KernelSetup) {
  const bare = bareKernel(setup);
  const { kernel } = bare;
  const kb = 'notes';
  await kernel.ready;
  await kernel.createKb({ id: kb, title: 'Notes' });
  const add = (title: string, body = '', more: object = {}, parentId = '') =>
    kernel.addEntry(kb, { title, body, ...more }, { parentId });
  return { ...bare, kb, add };
}
