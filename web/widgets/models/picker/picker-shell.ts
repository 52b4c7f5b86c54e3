import type { EventFrame, OpFrame } from '../../../../src/common/protocol/frames.ts';
import type { ServerState } from '../../../../src/common/protocol/payloads/state.ts';

/** What the model picker needs of the shell. An app takes these from `os`. */
export interface PickerShell {
  t(this: void, key: string, vars?: Record<string, unknown>): string;
  /** Reactive, and kept up to date by the server. */
  state: Pick<ServerState, 'defaultModel' | 'modelWindows' | 'modelDetails' | 'modelReasoning' | 'thinkingEffort'>;
  request(this: void, frame: OpFrame): Promise<EventFrame>;
  notify(this: void, title: string, body: string, options: { type: 'error' }): unknown;
}
