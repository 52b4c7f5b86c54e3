import type { KeyChord } from '../keys.ts';

/** Denotes one element for as long as the driver lives. */
export type Handle = number | string;

export interface DriverNode {
  h?: Handle | null;
  /** In the platform's own words. */
  role?: string;
  name?: string;
  value?: string | number | boolean | null;
  states?: string[];
  depth?: number;
}

/** What the driver found an answer in. */
export interface Place {
  app?: string | null;
  window?: string | null;
}

interface OfApp {
  app: string;
}

interface Walk extends OfApp {
  window?: string;
  maxDepth: number;
}

/** The focused element where the handle is null. */
interface OfElement {
  h: Handle | null;
}

/** True or false after reading back; absent when the driver could not look. */
interface ReadBack {
  verified?: boolean;
}

type Nothing = Record<never, never>;

/** Every request that a driver serves, as `[params, result]`. They travel as JSON lines on its standard streams. */
interface Methods {
  ping: [Nothing, { version?: number }];
  quit: [Nothing, Nothing];
  apps: [Nothing, { apps?: { name: string; pid?: number }[] }];
  open: [OfApp, { name?: string; note?: string }];
  activate: [OfApp, { name?: string; activated?: boolean }];
  close_app: [OfApp, Nothing];
  frontmost: [Nothing, { app?: string }];
  has_window: [OfApp, { has?: boolean; title?: string }];
  window_id: [OfApp, { windowId?: number }];
  screenshot: [OfApp & { path: string }, { path?: string }];
  tree: [Walk & { maxNodes: number }, Place & { nodes?: DriverNode[]; truncated?: boolean }];
  find: [Walk & { name: string; roles: string[]; max: number }, Place & { nodes?: DriverNode[] }];
  click: [OfElement & { count: number }, { via?: string }];
  type_text: [OfElement & { text: string }, ReadBack];
  set_value: [OfElement & { value: string }, ReadBack];
  get_value: [OfElement & OfApp, Pick<DriverNode, 'value' | 'role' | 'name'>];
  scroll: [OfElement & { dx: number; dy: number }, Nothing];
  key: [KeyChord, Nothing];
}

export type Method = keyof Methods;

interface RpcOptions {
  signal?: AbortSignal;
  timeoutMs?: number;
}

export type Rpc = <M extends Method>(method: M, params: Methods[M][0], options?: RpcOptions) => Promise<Methods[M][1]>;

/** The methods that change nothing on the screen. */
export const READ_METHODS: ReadonlySet<Method> = new Set<Method>([
  'ping',
  'apps',
  'frontmost',
  'has_window',
  'window_id',
  'screenshot',
  'tree',
  'find',
  'get_value',
]);

/** How to start a driver. */
export interface DriverSpec {
  command: string;
  args: string[];
  env?: NodeJS.ProcessEnv;
  cwd?: string;
  /** Must succeed before the command can be run. */
  prepare?: () => Promise<void>;
}
