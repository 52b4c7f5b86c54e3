import type { AppModule } from '../../web/shell/api/app-api.ts';
import styles from './styles/index.css?inline';
import ChatWindow from './window/ChatWindow.vue';
import { SHELL } from './window/injection.ts';
import { connectShell } from './window/shell.ts';

export default {
  styles,
  mount({ el, Vue, os, win }) {
    const app = Vue.createApp(ChatWindow).provide(SHELL, connectShell({ os, win }));
    app.mount(el);
    return () => app.unmount();
  },
} satisfies AppModule;
