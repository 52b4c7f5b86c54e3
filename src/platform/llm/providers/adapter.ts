import type { ApiType } from '../../../common/config.ts';
import { asRecord, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import type {
  AssistantMessage,
  CitationsMessage,
  ImagePart,
  NoticeMessage,
  RequestMessage,
  ToolMessage,
} from '../../../common/message/record.ts';
import type { Translate } from '../../foundation/i18n/i18n.ts';
import type { EffortChoice } from '../reasoning.ts';
import type { Adjustment } from '../lessons.ts';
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
  /** What this server is known to refuse. */
  adjustments: ReadonlySet<Adjustment>;
  /** The most tokens that the answer may have, for a protocol that has to say. */
  maxOutput: number;
  trace: Tracer;
  t: Translate;
}

/** Speaks one protocol: a single streamed request, ended by a `done` chunk. Retrying is the client's business. */
export type Adapter = (request: AdapterRequest) => AsyncGenerator<LLMChunk, void>;

/** The level to send, if any: the chosen one, or a middling one when only the thinking switch speaks. */
export function effortToSend({ effort, thinking, adjustments }: AdapterRequest): string | undefined {
  return adjustments.has('noEffort') ? undefined : (effort ?? (thinking && 'medium')) || undefined;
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

/** Names where an answer came from. What only its own model understands goes back there and nowhere else. */
export function sourceTag(api: ApiType, { providerName, model }: AdapterRequest, base: string): string {
  return JSON.stringify([api, providerName, base, model]);
}

/** What the model at `source` wants back with its answer; null when the answer came from elsewhere. */
export function storedState({ providerState }: AssistantMessage, source: string): JsonObject[] | null {
  const { source: origin, output } = asRecord(providerState);
  return origin === source && Array.isArray(output) ? output.filter(isRecord) : null;
}

/** Joins neighbouring user messages, since many servers insist that the roles take turns. */
export function mergeUserMessages(
  messages: readonly JsonObject[],
  textPart: (text: string) => JsonObject,
): JsonObject[] {
  const merged: JsonObject[] = [];
  const parts = (content: unknown) => (Array.isArray(content) ? content : content ? [textPart(asText(content))] : []);
  for (const message of messages) {
    const previous = merged.at(-1);
    if (message.role !== 'user' || previous?.role !== 'user') {
      merged.push(message);
      continue;
    }
    const [a, b] = [previous.content, message.content];
    const content =
      typeof a === 'string' && typeof b === 'string' ? [a, b].filter(Boolean).join('\n\n') : [...parts(a), ...parts(b)];
    merged[merged.length - 1] = { ...previous, content };
  }
  return merged;
}
