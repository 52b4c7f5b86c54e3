/*
 * Mounts the knowledge window as an app, with its storage bound to the window's id before any
 * component sees it.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import type { SelfTestContext } from '../../web/services/verify/self-test/harness.ts';
import type { AppModule, MountContext, Os } from '../../web/shell/api/app-api.ts';
import { withWindowStorage } from './data/window-storage.ts';
import styles from './styles/index.css?inline';
import KnowledgeWindow from './window/KnowledgeWindow.vue';

const { mount } = appModule(KnowledgeWindow, styles);

export default {
  styles,
  /** The tree stands in a column of its own, beside the chat pane. */
  columns: true,
  // Imported on demand, so the self-test is loaded only when it runs.
  selfTest: async (context: SelfTestContext<Os>) => (await import('./self-test/self-test.ts')).runSelfTest(context),
  // Only `os` is replaced; the rest of the context passes through.
  mount: (context: MountContext) => mount({ ...context, os: withWindowStorage(context.os, context.win.id) }),
} satisfies AppModule;
