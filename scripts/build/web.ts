import { cpSync } from 'node:fs';
import { join } from 'node:path';
import vue from '@vitejs/plugin-vue';
import { build as bundle } from 'rolldown';
import { build, type Plugin } from 'vite';
import { addRulesWithin, buildSheets } from './styles.ts';
import { ROOT, WEB_OUT } from './tree.ts';
import { VUE_SCRIPT, vueGlobal } from './vue-global.ts';

const WEB = join(ROOT, 'web');

/** The platform's components have its controls also in an app that has styles of its own for a class like "btn". */
const COMPONENT_SHEETS = {
  'chat_view.css': '.chat-view, .session-hist, .ctx-usage-pop',
  'components/preview/styles.css': '.ofp',
};

const vueScriptTag: Plugin = {
  name: 'vue-script-tag',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { src: `./${VUE_SCRIPT}`, defer: true }, injectTo: 'head-prepend' },
  ],
};

/** The shell's page and modules, and the files that it fetches by a fixed address. */
export async function buildWeb(): Promise<void> {
  cpSync(join(ROOT, 'node_modules/vue/dist/vue.global.prod.js'), join(WEB_OUT, VUE_SCRIPT));
  buildSheets(join(WEB, 'styles'), WEB_OUT);
  for (const [sheet, within] of Object.entries(COMPONENT_SHEETS)) {
    addRulesWithin(join(WEB_OUT, sheet), join(WEB, 'widgets/controls/controls.css'), within);
  }
  await bundle({
    input: join(ROOT, 'src/common/protocol/names.ts'),
    output: { file: join(WEB_OUT, 'ws_events.js'), comments: false },
  });
  await build({
    configFile: false,
    root: WEB,
    base: './',
    logLevel: 'warn',
    plugins: [vueGlobal(), vue(), vueScriptTag],
    build: {
      outDir: WEB_OUT,
      emptyOutDir: false,
      modulePreload: { polyfill: false },
      // The content security policy admits no script or worklet from a data: address.
      assetsInlineLimit: (file) => (file.endsWith('.js') ? false : undefined),
      reportCompressedSize: false,
      chunkSizeWarningLimit: 1200,
      // The page's module is an entry too, or it would lose its exports.
      rolldownOptions: {
        checks: { bundlerTimings: false },
        input: [join(WEB, 'index.html'), join(WEB, 'shell/main.ts')],
        preserveEntrySignatures: 'allow-extension',
      },
    },
  });
}
