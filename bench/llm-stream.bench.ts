import { API_TYPES, type ApiType } from '../src/common/config.ts';
import type { JsonObject } from '../src/common/json.ts';
import { userMessage } from '../src/common/message/record.ts';
import { NullLogger } from '../src/platform/foundation/log/logger.ts';
import { createLLM } from '../src/platform/llm/client.ts';
import { cleanUp } from '../test/support/lifetime.ts';
import { serve } from '../test/support/loopback.ts';
import { compare, size } from './measure.ts';

const CHUNKS = size(100_000, 100);
const words = Array.from({ length: CHUNKS }, (_, index) => `word ${index} `);

const EVENTS: Record<ApiType, () => JsonObject[]> = {
  openai: () =>
    words.map((content) => ({
      id: 'chatcmpl-0123456789',
      object: 'chat.completion.chunk',
      created: 1_700_000_000,
      model: 'm',
      choices: [{ index: 0, delta: { content }, finish_reason: null }],
    })),
  'openai-responses': () => [
    ...words.map((delta, sequence_number) => ({
      type: 'response.output_text.delta',
      sequence_number,
      item_id: 'msg_0123456789',
      output_index: 0,
      content_index: 0,
      delta,
    })),
    {
      type: 'response.completed',
      response: { status: 'completed', output: [{ type: 'message', content: [{ text: words.join('') }] }] },
    },
  ],
  anthropic: () =>
    words.map((text) => ({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } })),
};

function onTheWire(event: JsonObject): string {
  const name = typeof event.type === 'string' ? `event: ${event.type}\n` : '';
  return `${name}data: ${JSON.stringify(event)}\n\n`;
}

async function bareFetch(url: string): Promise<void> {
  const { body } = await fetch(url, { method: 'POST' });
  const decoder = new TextDecoder();
  let rest = '';
  for await (const bytes of body ?? []) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n');
    rest = lines.pop() ?? '';
    for (const line of lines) if (line.startsWith('data: ')) JSON.parse(line.slice('data: '.length));
  }
}

for (const type of API_TYPES) {
  const stream = Buffer.from(EVENTS[type]().map(onTheWire).join(''));
  const { url } = await serve((_, res) => res.end(stream));
  const llm = createLLM({ llm: { providers: { p: { type, baseURL: url } } } }, new NullLogger());
  await compare(`Stream ${CHUNKS} chunks (${type})`, {
    target: 2,
    runs: 15,
    reference: () => bareFetch(url),
    async ours() {
      let count = 0;
      for await (const chunk of llm.stream({ model: 'p/m', messages: [userMessage('Hi')] })) {
        if (chunk.type === 'text') count++;
      }
      if (count !== CHUNKS) throw new Error(`${count} of ${CHUNKS} chunks arrived`);
    },
  });
}
await cleanUp();
