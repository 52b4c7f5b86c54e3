import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    setupFiles: ['test/support/isolate.ts'],
    // Other office programs and browsers start slowly where all cores are busy.
    testTimeout: 120_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    unstubEnvs: true,
    projects: [
      { extends: true, test: { name: 'node', include: ['{src,scripts}/**/*.test.ts'] } },
      { extends: true, plugins: [vue()], test: { name: 'web', include: ['{web,apps}/**/*.test.ts'] } },
      {
        extends: true,
        // Each of these keeps a server and a browser busy: with a worker for every core they only wait for each other.
        test: {
          name: 'e2e',
          include: ['test/e2e/**/*.test.ts'],
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
