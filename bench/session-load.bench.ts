/*
 * Writes a long session to disk through the session's own methods, then compares loading it with
 * the least that any loader must do: read the file and parse each line as JSON.
 */
import { readFileSync } from 'node:fs';
import { assistantMessage, toolMessage, userMessage } from '../src/common/message/record.ts';
import { sessionBench } from '../test/support/sessions.ts';
import { compare, size } from './measure.ts';

const ENTRIES_PER_TURN = 5;
const entries = size(10_000, 50);
const { start, load } = sessionBench();

const session = start({ persist: 'async' });
// A turn adds four messages and one usage record, five entries in all, so 10,000 entries take
// 2,000 turns.
for (let turn = 0; turn < entries / ENTRIES_PER_TURN; turn++) {
  const call = { id: `call_${turn}`, name: 'read_file', arguments: { path: `src/file-${turn}.ts` } };
  const meta = { model: session.model };
  session.addMessage(userMessage(`What does file ${turn} do, and where is it used?`));
  session.addMessage(assistantMessage('', [call], { meta }));
  session.addMessage(toolMessage({ toolCallId: call.id, name: call.name, content: 'const line = 1;\n'.repeat(30) }));
  session.addMessage(assistantMessage('It declares one constant. '.repeat(8), [], { meta }));
  session.addUsage({ promptTokens: 900, completionTokens: 100, totalTokens: 1000, cachedTokens: 0 });
}
// Entries are persisted asynchronously, so the file has to be complete before either side reads
// it.
await session.flush();

await compare(`Load a session of ${entries} entries, against read and JSON.parse`, {
  target: 3,
  runs: 9,
  ours: () => load(session.id).disposePersist(),
  reference: () =>
    readFileSync(session.file, 'utf8')
      .trimEnd()
      .split('\n')
      .map((line): unknown => JSON.parse(line)),
});
