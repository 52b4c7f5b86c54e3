import type { RequestMessage, ToolCall } from '../../common/message/record.ts';
import type { LLMUsage } from '../../common/llm-usage.ts';
import type { Config } from '../../common/config.ts';
import type { Logger } from '../foundation/log/logger.ts';
import type { JsonObject } from '../../common/json.ts';

/** The settings that the model layer reads. An `llm` section alone will do, as when a new provider is tried out. */
export type LLMConfig = { llm: Partial<Config['llm']> } & {
  [Section in 'agent' | 'security' | 'logging' | 'ui']?: Partial<Config[Section]>;
};

export type LLMLogger = Pick<Logger, 'info' | 'warn'>;

export interface ToolDefinition {
  name: string;
  description: string;
  /** A JSON schema. */
  parameters?: object;
}

export interface LLMRequest {
  /** `<provider>/<model>`; empty or absent means `llm.defaultModel`. */
  model?: string;
  messages: readonly RequestMessage[];
  tools?: readonly ToolDefinition[];
  signal?: AbortSignal;
  /** With a `model`: never fail over to another. */
  exclusive?: boolean;
  /** The thinking level for this call alone, one of `REQUEST_EFFORTS`. */
  effort?: string;
  sessionId?: string;
}

/** What a model wants back with its answer, such as its reasoning: the servers keep nothing. */
export interface ProviderState {
  /** Names provider, address and model; a state goes back only to where it came from. */
  source: string;
  /** Given where a state may only go back with the very text and calls that it came with. */
  content?: string;
  toolCalls?: ToolCall[];
  output: readonly JsonObject[];
}

/** Thinking, text and usage come as they arrive; then whole tool calls, the provider's state and `done`. */
export type LLMChunk =
  | { type: 'thinking'; delta: string }
  | { type: 'text'; delta: string }
  /** All text so far was thinking, whose beginning was not marked. */
  | { type: 'thought' }
  | { type: 'tool_call'; call: ToolCall }
  /** Cumulative: a later usage chunk of a call replaces the earlier. */
  | { type: 'usage'; usage: LLMUsage }
  | { type: 'provider_state'; state: ProviderState }
  | { type: 'done'; finishReason: string }
  /** For the user, between attempts: a wait, or what this model cannot do. */
  | { type: 'notice'; kind: 'info' | 'wait'; text: string };

export interface LLMAnswer {
  text: string;
  thinking: string;
  toolCalls: ToolCall[];
  usage: LLMUsage | null;
  finishReason: string;
}
