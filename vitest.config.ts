import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Files without a result from an earlier run start by size, the largest first. These take long for what they are. */
const SLOW = /\/knowledge-files\.test\.ts$/;

class SlowestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    return [true, false].flatMap((slow) => sorted.filter(({ moduleId }) => SLOW.test(moduleId) === slow));
  }
}

export default defineConfig({
  test: {
    setupFiles: ['test/support/isolate.ts'],
    // Other office programs and browsers start slowly where all cores are busy.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    unstubEnvs: true,
    sequence: { sequencer: SlowestFirst },
    projects: [
      { extends: true, test: { name: 'node', include: ['{src,scripts}/**/*.test.ts'] } },
      { extends: true, plugins: [vue()], test: { name: 'web', include: ['{web,apps}/**/*.test.ts'] } },
      {
        extends: true,
        // Each of these keeps a server and a browser busy: with a worker for every core they only wait for each other.
        test: {
          name: 'e2e',
          include: ['test/e2e/**/*.test.ts'],
          maxWorkers: '60%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
