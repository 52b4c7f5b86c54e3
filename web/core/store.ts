/*
 * Holds the state that the page's modules share, built once when this module loads. Modules import
 * the same reactive object and write its fields directly: the connection code its status, frame
 * handling the server's data, window code the list of windows. Vue tracks reads made through this
 * object, so effects and views follow those writes. Replacing the object itself would leave
 * importers with a stale one.
 */
import { reactive } from 'vue';
import type { AppListEntry } from '../../src/common/app-list.ts';
import { browserLanguage, detectPlatformStyle } from './platform.ts';
import type { ShellStore } from './records/store.ts';

/** The one reactive record that every view draws from. Only its fields are ever replaced. */
export const store: ShellStore = reactive(initialState());

/**
 * Matches the exact name and returns the first hit. Undefined is an ordinary result, since the
 * list is empty until the server has sent one, so callers need a fallback: `appTitleById`, for
 * instance, translates the id instead.
 */
export function findApp(name: string): AppListEntry | undefined {
  return store.apps.find((app) => app.name === name);
}

/** The state of a page that has heard nothing from the server yet. */
export function initialState(): ShellStore {
  // Nested objects and arrays are built on each call, so two states never share them. Some
  // starting values matter to other code. `connLostAt` is 0 so that `||=` on close records the
  // first loss and later failed attempts keep that time. `zTop` is raised before use, so the first
  // window gets 101. `language` already agrees with "auto", so a first frame that keeps "auto"
  // normally reports no change of language.
  return {
    connected: false,
    authFailed: false,
    connSince: 0,
    connLostAt: 0,
    connRetryAt: 0,

    needsSetup: false,
    setup: null,
    setupBrowserResult: null,
    language: browserLanguage(),
    languageConfigured: 'auto',
    version: '',
    approval: '',
    workspaceRoot: '',
    defaultModel: '',
    models: [],
    modelWindows: {},
    modelDetails: {},
    modelReasoning: {},
    thinkingEffort: {},
    apps: [],
    sessions: [],
    sessionsTotal: 0,
    sessionsHasMore: false,
    sessionStates: {},
    appearance: {
      theme: 'dark',
      accent: '',
      wallpaper: '',
      windowStyle: 'auto',
      glass: 'auto',
      fontScale: '1',
      mermaidCurve: 'elk',
    },
    maxUploadMb: null,
    uploadChunkMb: null,
    silentUploadMaxBytes: null,
    autoReloadApps: false,
    restoreWindows: false,
    previewTrustHtml: false,
    plantumlServer: '',
    notices: [],
    remote: 'auto',
    account: {
      nickname: '',
      avatarUrl: '',
      phone: '',
      email: '',
      balance: null,
      balanceUpdatedAt: '',
      planName: '',
      planExpiresAt: '',
      remainingBeans: null,
      showBeansInfo: false,
    },
    showAccountBilling: false,
    market: { enabled: true, configured: false, hasKey: false },
    asr: { hotkey: 'Alt', engine: 'server', language: 'zh', ready: false },

    windows: [],
    zTop: 100,
    keyFocusId: null,
    tiling: false,
    osStyle: detectPlatformStyle(),
    indicators: [],
    indicatorMenu: null,

    toasts: [],
    notifications: [],
    notifUnread: 0,
    notifOpen: false,
    notifFilter: 'all',
    notifPrefs: { mutedCategories: [], mutedSources: [], toastEnabled: true, unreadIncludeLow: false },

    desktopPrefsLoaded: false,
    iconPos: {},
    narrowIconPos: null,
    legacyIconOrder: [],
    dockPins: [],
    dockAutoHide: false,
    dockPos: 'top',
    folders: [],
    folderOpen: '',
    fileShortcuts: [],
    seenApps: null,
    clockPrefs: { visible: true, format: 'weekday' },

    connPanelOpen: false,
    clockPanelOpen: false,
    spotlightOpen: false,
    ctxMenu: null,
    appProps: null,
    transfers: [],
    dialogs: [],
    feedback: { open: false, busy: false, error: '', description: '', images: [], diagnostics: false, preview: null },
    updateCheck: { running: false },
    voice: null,
    voiceClose: '',
  };
}
