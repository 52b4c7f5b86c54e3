import type {
  CitationsMessage,
  ImagePart,
  NoticeMessage,
  RequestMessage,
  ToolMessage,
} from '../../../common/message/record.ts';
import type { Translate } from '../../foundation/i18n/i18n.ts';
import type { EffortChoice } from '../reasoning.ts';
import type { Tracer } from '../tracer.ts';
import type { LLMChunk, ToolDefinition } from '../types.ts';

/** A message of one of the roles that a model gets to see. */
export type ModelMessage = Exclude<RequestMessage, NoticeMessage | CitationsMessage>;

export interface AdapterRequest {
  providerName: string;
  baseURL?: string;
  apiKey?: string;
  /** The provider's own id of the model. */
  model: string;
  messages: readonly ModelMessage[];
  tools?: readonly ToolDefinition[];
  signal?: AbortSignal;
  sessionId?: string;
  /** The `agent.thinking` switch. */
  thinking: boolean;
  effort: EffortChoice;
  trace: Tracer;
  t: Translate;
}

/** Speaks one protocol: a single streamed request, ended by a `done` chunk. Retrying is the client's business. */
export type Adapter = (request: AdapterRequest) => AsyncGenerator<LLMChunk, void>;

/** The level to send, if any: the chosen one, or a middling one when only the thinking switch speaks. */
export function effortToSend({ effort, thinking }: AdapterRequest): string | undefined {
  return (effort ?? (thinking && 'medium')) || undefined;
}

export function sessionHeader({ sessionId }: AdapterRequest): Record<string, string> {
  const id = sessionId?.trim();
  return id ? { 'X-Session-Id': id } : {};
}

export function toolImages({ meta }: ToolMessage): ImagePart[] {
  return meta?.media?.filter((part) => part.type === 'image' && part.data) ?? [];
}

/**
 * Maps a conversation for a protocol whose tool results cannot hold images. The images of a run of results follow
 * it as one further item, since the run itself has to stay unbroken.
 */
export function mapWithToolImages<Item>(
  messages: readonly ModelMessage[],
  toItems: (message: ModelMessage) => readonly Item[],
  toImageItem: (images: ImagePart[]) => Item,
): Item[] {
  const waiting: ImagePart[] = [];
  return messages.flatMap((message, index) => {
    if (message.role === 'tool') waiting.push(...toolImages(message));
    const runEnds = waiting.length > 0 && messages[index + 1]?.role !== 'tool';
    return runEnds ? [...toItems(message), toImageItem(waiting.splice(0))] : toItems(message);
  });
}
