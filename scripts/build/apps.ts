import { cpSync, existsSync, globSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import vue from '@vitejs/plugin-vue';
import { build } from 'vite';
import { DIST, ROOT } from './tree.ts';
import { vueGlobal } from './vue-global.ts';

const APPS = join(ROOT, 'apps');
const COPIED = ['SKILL.md', 'logo.svg', 'assets'];

/** The package check looks for a literal default export that has a `mount`, which minified code does not show. */
const APP_JS = `import app from './app/main.js';

export default { ...app, mount: app.mount };
`;

/** Builds each folder of `apps/` to an ordinary app package. */
export async function buildApps(): Promise<void> {
  await Promise.all(globSync('*/SKILL.md', { cwd: APPS }).map((manifest) => buildApp(dirname(manifest))));
}

async function buildApp(id: string): Promise<void> {
  const source = join(APPS, id);
  const out = join(DIST, 'apps', id);
  for (const name of COPIED.filter((name) => existsSync(join(source, name)))) {
    cpSync(join(source, name), join(out, name), { recursive: true });
  }
  if (!existsSync(join(source, 'app.ts'))) return;

  const input: Record<string, string> = { 'app/main': join(source, 'app.ts') };
  for (const file of globSync('shared/*.ts', { cwd: source, exclude: ['**/*.test.ts'] })) {
    input[file.replaceAll('\\', '/').replace(/\.ts$/, '')] = join(source, file);
  }
  await build({
    configFile: false,
    root: source,
    base: './',
    publicDir: false,
    logLevel: 'warn',
    plugins: [vueGlobal(), vue()],
    build: {
      outDir: out,
      emptyOutDir: false,
      modulePreload: false,
      reportCompressedSize: false,
      chunkSizeWarningLimit: 1200,
      rolldownOptions: {
        checks: { bundlerTimings: false },
        input,
        preserveEntrySignatures: 'allow-extension',
        output: {
          entryFileNames: '[name].js',
          // A module under shared/ may import only from there, so that is where common code has to go.
          chunkFileNames: ({ isDynamicEntry }) => `${isDynamicEntry ? 'app' : 'shared'}/[name]-[hash].js`,
        },
      },
    },
  });
  writeFileSync(join(out, 'app.js'), APP_JS);
}
