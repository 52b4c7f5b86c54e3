import type { PluginConfig } from '../../common/config.ts';
import type { JsonObject } from '../../common/json.ts';
import type { DeliveredFile } from '../../common/message/record.ts';
import type { ServerNotice } from '../../common/protocol/payloads/system.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';

/**
 * The default export of a `plugin.js`. A plugin knows one platform's protocol and nothing else: sessions, pairing,
 * the order of turns and approvals are the host's. The file is loaded anew for every start.
 */
export interface ChannelPlugin {
  /** Must be the name of its directory. */
  name: string;
  version?: string;
  title?: string;
  titleEn?: string;
  /** Keys of its configuration section without which it is not started. */
  required?: readonly string[];
  /** The kind of wizard that `setup` offers: "qr" for a link to scan. */
  setupKind?: string;
  /** A small status for the settings page. */
  info?(): JsonObject | null;
  start(ctx: PluginContext): unknown;
  /** Closes the connection and aborts the requests in flight. */
  stop(): unknown;
  /** Sends unasked. A failure is thrown, with the fields of {@link SendFailure}. */
  push?(peer: string, message: ImMessage): Promise<unknown>;
  /** Obtains credentials. When it stops because of its signal, it fails with the `code` "abort". */
  setup?(setupCtx: SetupContext): Promise<{ values: JsonObject; detail?: JsonObject }>;
}

export interface ImInboundMessage {
  /** The chat it came from: a user's id, or a group's. */
  peer: string;
  /** All that the agent is to see. */
  text: string;
  /** The user's own words alone, from which pairing codes and approvals are read. */
  rawText?: string;
  isGroup?: boolean;
}

export interface InboundHooks {
  /** Sends an approval question, or word that it has timed out, into the chat. */
  onConfirmRequest?: (text: string) => unknown;
}

/** The plugin sends the text, unless it is empty, and then each file. */
export interface ImReply {
  text: string;
  files: DeliveredFile[];
  sid?: string;
}

export interface ImMessage {
  text?: string;
  files?: DeliveredFile[];
}

export interface SendFailure {
  retryable?: boolean;
  rateLimited?: boolean;
  retryAfterMs?: number;
  /** For the plugin's own receive loop; the host does not read it. */
  fatal?: boolean;
}

/** What a connection needs across restarts. Both members throw once the lease that it came with is gone. */
export interface ConnectionState {
  get(): JsonObject;
  set(state: JsonObject): void;
}

export type NoticeMeta = Pick<ServerNotice, 'category' | 'source' | 'priority' | 'channel'>;

export type Notify = (title: string, body?: string, type?: string, meta?: NoticeMeta) => void;

export interface PluginContext {
  /** The plugin's section as it is now. */
  readonly config: PluginConfig;
  logger?: Logger;
  t: Translate;
  /** `dataDir` is the plugin's to create. */
  paths: { dataDir: string; ostrelRoot: string };
  state: ConnectionState;
  /** Where the file of a file record lies. */
  resolveFile(path: string): string;
  notify: Notify;
  handle(message: ImInboundMessage, hooks?: InboundHooks): Promise<ImReply>;
  /** Whether a peer is listed or paired. For any other, fetch and store nothing: `handle` only wants their words. */
  isPaired(peer: string): boolean;
  /** Vouches for a peer who has proved who they are on the platform's side. */
  pair(peer: string): void;
}

export interface SetupContext {
  config: PluginConfig;
  t: Translate;
  logger?: Logger;
  state: ConnectionState;
  signal: AbortSignal;
  onQr(link: { url: string; expiresInSec?: number }): void;
  onStatus(report: JsonObject & { status?: string }): void;
}

/** One message from a messaging platform, for the agent. */
export interface PluginTurnRequest {
  plugin: string;
  /** Empty when the plugin cannot write to the sender unasked. */
  peer?: string;
  /** The conversation's session; empty for its first message. */
  sid?: string;
  content: string;
  /** The plugin's own approval policy. The signal withdraws the question. Null when nobody has answered in time. */
  confirm: (question: string, signal?: AbortSignal) => Promise<boolean | null>;
  model?: string;
}

export interface PluginTurnResult {
  sid: string;
  text: string;
  /** Those that were not sent during the turn. */
  files: DeliveredFile[];
  error: string;
  errorScene: string;
  /** Everything has been said already, so that an empty `text` needs no apology. */
  suppressEmptyReply: boolean;
  /** The turn was stopped before its end. */
  aborted?: boolean;
}
