import type { ServerState } from '../../../../src/common/protocol/payloads/state.ts';
import type { Request } from '../../../../src/common/protocol/request.ts';

/** What the model picker needs of the shell. An app takes these from `os`. */
export interface PickerShell {
  t(this: void, key: string, vars?: Record<string, unknown>): string;
  /** Reactive, and kept up to date by the server. */
  state: Pick<ServerState, 'defaultModel' | 'modelWindows' | 'modelDetails' | 'modelReasoning' | 'thinkingEffort'>;
  request: Request;
  notify(this: void, title: string, body: string, options: { type: 'error' }): unknown;
}
