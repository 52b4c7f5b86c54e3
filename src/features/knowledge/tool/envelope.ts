import { fail } from '../../../agent/tools/result.ts';
import type { Envelope } from '../kernel-api.ts';

/** Every answer has two faces: the data for apps, in the format "json", and a short text for the model. */
export function envelopeFor(format: string): Envelope {
  return {
    format,
    ok: (data, text, face = format) => (face === 'json' ? { content: JSON.stringify(data), data } : { content: text }),
    fail,
  };
}
