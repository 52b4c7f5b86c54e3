// The app API: the one object, `os`, through which an app reaches the shell. Apps import only its types.

import type * as Vue from 'vue';
import type { WindowRecord } from '../../core/records/window.ts';
import { resolveUiLanguage } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { serverIsLocal } from '../../core/server-is-local.ts';
import type { SelfTestContext } from '../../services/verify/self-test/harness.ts';
import { accountApi } from './account.ts';
import { agentMembers } from './agent-members.ts';
import type { AppElements } from './app-elements.ts';
import { environmentMembers } from './environment-members.ts';
import { fileMembers } from './file-members.ts';
import { keyMembers } from './key-members.ts';
import { libraryMembers } from './library-members.ts';
import { SHARED_MEMBERS } from './shared-members.ts';
import { titleBarMembers } from './title-bar-members.ts';
import { windowMembers } from './window-members.ts';

export interface Os extends ReturnType<typeof createAppApi> {}

export interface MountContext {
  /** The element, inside the window's shadow root, that the app draws into. */
  el: HTMLElement;
  /** The page's Vue. Instances made with its `createApp` know the platform components and report their errors. */
  Vue: typeof Vue;
  win: WindowRecord;
  os: Os;
}

type Cleanup = () => void;

/** The default export of an app's `app.js`. */
export interface AppModule {
  mount(ctx: MountContext): Cleanup | void | Promise<Cleanup | void>;
  /** CSS for the app's shadow roots. It comes after the platform's sheets, and so wins ties. */
  styles?: string;
  /** Gives the window a side column, `os.sideTarget`, for the app's navigation pane. */
  columns?: boolean;
  /** Run by verification in the mounted window, against stand-ins for the agent, the tools and the stored data. */
  selfTest?(context: SelfTestContext<Os>): unknown;
}

declare module '../../core/records/window.ts' {
  interface WindowRecord {
    /** The `os` of the mounted app. A self-test replaces members on this very object. */
    appOs?: Os | null;
  }
}

/** The shell's services bound to one window: calls carry the app's name, and failures and resources are the window's. */
export function createAppApi(win: WindowRecord, elements: AppElements) {
  return {
    ...SHARED_MEMBERS,
    ...environmentMembers(win),
    ...agentMembers(win),
    ...fileMembers(win, elements.root),
    ...libraryMembers(win),
    ...windowMembers(win, elements),
    ...titleBarMembers(win),
    ...keyMembers(win),
    account: accountApi(win),

    get lang() {
      return resolveUiLanguage();
    },
    /** The server runs on the user's own machine. */
    get local() {
      return serverIsLocal();
    },
    get previewTrustHtml() {
      return store.previewTrustHtml;
    },
  };
}
