// What a verification of an app asks for and finds. A shell page runs it; the server passes it on to the agent.

export interface VerifyOptions {
  /** Leaves the windows open that the run opened or restarted. */
  keepOpen?: boolean;
  /** True takes the screenshot in the page. "cdp" only says where it is, and keeps the window open for the taker. */
  shot?: boolean | 'cdp';
  /** The version of the app that is meant, in case the page has not heard of it yet. */
  mtime?: number;
  pkgFp?: string;
  /** Widths and heights at which the layout is looked at again; by default one step of 70 %. */
  sizes?: number[][];
  /** Goes into the name of the screenshot. */
  reqId?: string;
}

export interface OverflowReport {
  /** There when the app's root itself scrolls. */
  root?: { scrollWidth: number; scrollHeight: number; clientWidth: number; clientHeight: number };
  /** How many elements stick out of the root with nothing to clip them. */
  outOfBounds?: number;
  /** Such as "div.toolbar.wide". */
  firstOffender?: string;
}

export interface SizeProbe {
  w: number;
  h: number;
  overflow: OverflowReport | null;
}

export interface RenderProbe {
  hasContent: boolean;
  textLen: number;
  controls: number;
  empty: boolean;
  overflow?: OverflowReport;
  /** The window's own size comes first. */
  sizes?: SizeProbe[];
}

export interface SelfTestCase {
  name: string;
  ok: boolean;
  message?: string;
}

export interface SelfTestSummary {
  ran: boolean;
  passed?: boolean;
  /** The app has no self-test and needs none. */
  skipped?: true;
  ms?: number;
  cases?: SelfTestCase[];
}

export type VerifyShot =
  | { via: 'snapdom'; path: string; width: number; height: number; bytes: number; mime: string }
  | { via: 'cdp'; rect: { x: number; y: number; width: number; height: number }; dpr: number };

export interface ConsoleEntry {
  level: 'error' | 'warn';
  text: string;
}

export interface VerifyWarning {
  code: 'CONSOLE_ERROR' | 'RUNTIME_EXTERNAL_REQUEST' | 'OVERFLOW_SMALL' | 'OVERFLOW_OUT_OF_BOUNDS';
  text: string;
  detail: string;
}

export interface AppVerifyResult {
  ok: boolean;
  /** The phase that failed. */
  phase?: 'mount' | 'render' | 'runtime' | 'selftest' | 'screenshot';
  code?: string;
  message?: string;
  stack?: string;
  /** A ready-made request to the agent to repair the app. */
  prompt?: string;
  render?: RenderProbe;
  selfTest?: SelfTestSummary;
  screenshot?: VerifyShot;
  /** Closes the windows that were kept open for a "cdp" screenshot. */
  closeToken?: string;
  console?: ConsoleEntry[];
  network?: { external: string[] };
  /** They never change `ok`. */
  warnings?: VerifyWarning[];
}
