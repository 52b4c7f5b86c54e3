import type { Component } from 'vue';
import type { AppModule } from '../shell/api/app-api.ts';
import { connectShell, SHELL } from './shell.ts';

/** An app whose window shows `Root`. Every component below it finds its window with `useShell`. */
export function appModule(Root: Component, styles: string) {
  return {
    styles,
    mount({ el, Vue, os, win }) {
      const app = Vue.createApp(Root).provide(SHELL, connectShell({ os, win }));
      app.mount(el);
      return () => app.unmount();
    },
  } satisfies AppModule;
}
