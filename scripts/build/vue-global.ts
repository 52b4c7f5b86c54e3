import type { Plugin } from 'vite';
import * as vue from 'vue';

const MODULE_ID = '\0vue-global';

/** Where the page's one Vue is served; the version in its name lets browsers cache it. */
export const VUE_SCRIPT = `lib/vue-${vue.version}.js`;

/** Maps `vue` to the global that the page has loaded, so that the shell and every app share one instance. */
export function vueGlobal(): Plugin {
  const names = Object.keys(vue).filter((name) => /^\w+$/.test(name) && !['default', '__esModule'].includes(name));
  return {
    name: 'vue-global',
    enforce: 'pre',
    resolveId: (source) => (source === 'vue' ? MODULE_ID : null),
    load: (id) =>
      id === MODULE_ID
        ? [
            'const take = (name) => globalThis.Vue[name];',
            ...names.map((name) => `export const ${name} = /*#__PURE__*/ take('${name}');`),
          ].join('\n')
        : null,
  };
}
