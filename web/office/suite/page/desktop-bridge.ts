/** The way from a suite page to a desktop program around it. Nothing sets it where the pages run in a browser. */
export interface DesktopBridge {
  invoke: (command: string, payload?: unknown, options?: { headers?: Record<string, string> }) => Promise<unknown>;
}

/** What such a program tells of itself. */
export interface DesktopInfo {
  appVersion?: string;
  version?: number;
  platform?: string;
  edition?: string;
  sandboxed?: boolean;
  updates?: string;
  whatsnew?: string;
}

export interface DesktopGlobals {
  __MO_HOST__?: DesktopInfo;
  __MO_SETTINGS__?: Record<string, string>;
  desktopBridge?: DesktopBridge;
}

/** The program around the page, or null in a browser. */
export function desktopOf(win: object): { info: DesktopInfo; bridge: DesktopBridge } | null {
  const { __MO_HOST__: info, desktopBridge: bridge } = win as DesktopGlobals;
  return info && bridge ? { info, bridge } : null;
}
