import type * as Vue from 'vue';
import { setAppError } from '../../core/apps/app-error.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { registerPlatformComponents } from './platform-components.ts';

/** A window's own copy of Vue, whose applications know the platform components and report errors on the window. */
export function appVue(vue: typeof Vue, win: WindowRecord): typeof Vue {
  return {
    ...vue,
    createApp(...args) {
      const app = vue.createApp(...args);
      registerPlatformComponents(app);
      app.config.errorHandler = (error, _instance, info) => {
        setAppError(win, error);
        console.error(`[app:${win.appId}]`, info, error);
      };
      return app;
    },
  };
}
