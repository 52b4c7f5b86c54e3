import { cpSync, existsSync, globSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import vue from '@vitejs/plugin-vue';
import { bundle } from 'lightningcss';
import * as rolldown from 'rolldown';
import { build } from 'vite';
import { credits } from './credits.ts';
import { DIST, ROOT } from './tree.ts';
import { vueGlobal } from './vue-global.ts';

const APPS = join(ROOT, 'apps');
const COPIED = ['*.md', 'logo.svg', 'assets', 'templates'];
/** The controls as one readable sheet, for apps that do without the platform's and write their own. */
const CONTROLS = 'ostrel-app-v2/templates/controls.css';

/** What an app knows of the program that it ships with. */
const CONSTANTS: Record<string, () => Record<string, string>> = {
  'ostrel-demo-app': () => ({ CREDITS: JSON.stringify(credits()) }),
};

/** The package check looks for a literal default export that has a `mount`, which minified code does not show. */
const APP_JS = `import app from './app/main.js';

export default { ...app, mount: app.mount };
`;

/** Builds each folder of `apps/`. */
export async function buildApps(): Promise<void> {
  const ids = globSync('*/SKILL.md', { cwd: APPS }).map(dirname);
  await Promise.all(ids.map((id) => buildApp(join(APPS, id), join(DIST, 'apps', id))));
  writeFileSync(join(DIST, 'apps', CONTROLS), bundle({ filename: join(ROOT, 'web/styles/app-base.css') }).code);
}

/** Builds the folder `source` to an ordinary app package. */
export async function buildApp(source: string, out: string): Promise<void> {
  for (const name of globSync(COPIED, { cwd: source })) {
    cpSync(join(source, name), join(out, name), { recursive: true });
  }
  if (existsSync(join(source, 'service.ts'))) await buildService(source, out);
  if (existsSync(join(source, 'app.ts'))) await buildWindow(source, out);
}

/** The app's process beside the server, in one file. */
async function buildService(source: string, out: string): Promise<void> {
  await rolldown.build({
    input: join(source, 'service.ts'),
    platform: 'node',
    output: { file: join(out, 'service.js'), format: 'esm', codeSplitting: false, comments: false },
  });
}

async function buildWindow(source: string, out: string): Promise<void> {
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
    define: CONSTANTS[basename(source)]?.(),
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
