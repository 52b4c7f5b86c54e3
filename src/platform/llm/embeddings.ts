/*
 * Turns texts into vectors with one POST to a provider's `/embeddings` path. The inputs are
 * brought into list form, sent and answered under a single deadline, and the answer is then
 * checked, put into input order and packed into float arrays.
 */
import { withDeadline } from './deadline.ts';
import { jsonPost, requestProvider, type TimedProviderCall } from './http.ts';
import { asList, asNumber, asRecord, asText } from '../../common/json.ts';

export interface EmbeddingRequest {
  model: string;
  inputs: string | readonly string[];
  /** Sent only when it is a positive whole number. */
  dimensions?: number;
  signal?: AbortSignal;
}

export interface EmbeddingResult {
  /** One for each input, in input order. */
  vectors: Float32Array[];
  /** The model that answered. */
  model: string;
  dims: number;
  usage?: unknown;
}

/** Embeds all inputs in one request; splitting them into batches is up to the caller. */
export async function embedTexts(call: EmbeddingRequest & TimedProviderCall): Promise<EmbeddingResult> {
  const { model, dimensions = 0, timeoutMs = 60_000 } = call;
  const input = [call.inputs].flat().map(asText);
  // No inputs means no request. This stands before the model check, so an empty list succeeds even
  // with a blank model.
  if (input.length === 0) return { vectors: [], model, dims: 0 };
  if (!model.trim()) throw new Error('embedding model is required');

  const request = jsonPost({
    model,
    input,
    encoding_format: 'float',
    ...(Number.isInteger(dimensions) && dimensions > 0 && { dimensions }),
  });
  // The body is read inside the deadline too, so a stalled answer is cut off. `signal` follows
  // `...call` to replace the caller's own.
  const answer = await withDeadline(timeoutMs, call.signal, async (signal) => {
    const response = await requestProvider({ ...call, signal }, '/embeddings', request);
    return asRecord(await response.json());
  });

  const items = asList(answer.data).map(asRecord);
  if (items.length !== input.length) {
    throw new Error(`embeddings count mismatch: got ${items.length}, want ${input.length}`);
  }
  // Vectors are matched to inputs by position: items with indexes 1, 0 come out as 0, 1.
  const vectors = items
    .toSorted((a, b) => asNumber(a.index) - asNumber(b.index))
    .map(({ embedding }) => {
      if (!Array.isArray(embedding)) throw new Error('embedding is not an array');
      return new Float32Array(embedding);
    });
  return { vectors, model: asText(answer.model) || model, dims: vectors[0]?.length ?? 0, usage: answer.usage };
}
