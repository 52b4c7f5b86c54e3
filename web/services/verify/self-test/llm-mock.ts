// What the `llm` tool answers during a self-test that has not scripted it.

import { codedError } from '../../../../src/common/errors.ts';
import { asRecord, asText, type JsonObject } from '../../../../src/common/json.ts';

/**
 * Each row gives a capability, its input kinds and its one output kind. The speech row becomes `{
 * name: 'mock/speech', capability: 'speech', input: ['text'], output: ['audio'] }`.
 */
const MODELS = (
  [
    ['text', ['text'], 'text'],
    ['image', ['text'], 'image'],
    ['video', ['text'], 'video'],
    ['speech', ['text'], 'audio'],
    ['voice_clone', ['audio', 'text'], 'voice_clone'],
    ['music', ['text'], 'music'],
    ['model3d', ['text', 'image'], 'model3d'],
  ] as const
).map(([capability, input, output]) => ({
  name: `mock/${capability}`,
  provider: 'mock',
  capability,
  input,
  output: [output],
}));

const VOICE = { id: 'zh_female_xiaohe_uranus_bigtts', type: 'official', status: 'ready', name: '小何' };
const REPLY = 'mock reply';
const TRANSCRIPT = 'mock transcript';

/**
 * `text` and `file` may be left out, and `defaultLlmInvoke` then fills in '' and null.
 */
interface MockAnswer {
  text?: string;
  data: JsonObject;
  file?: JsonObject;
}

type Action = (args: JsonObject) => MockAnswer;

/**
 * An empty model name counts as none, so the fallback applies to it too.
 */
const modelOf = (args: JsonObject, kind: string) => args.model || `mock/${kind}`;

/**
 * Nothing is written at the path, and the data URL has an empty body. `data` is spread last, so
 * its fields win: an image answer has `data.size` '1024x1024' while `file.size` stays 1.
 */
function withFile(name: string, mime: string, data: JsonObject): MockAnswer {
  const path = `/tmp/${name}`;
  return { data: { path, size: 1, ...data }, file: { path, name, size: 1, url: `data:${mime};base64,` } };
}

/** An action that starts a job and the one that asks after it. Both find it completed. */
function jobActions(kind: string, name: string, mime: string, jobId: string): Record<string, Action> {
  // A status request without a `job_id` gets the fixed id. For music, `job_id: 'j'` gives 'j', and
  // none gives 'selftest-music'.
  const completed = (args: JsonObject, id: unknown) =>
    withFile(name, mime, { status: 'completed', model: modelOf(args, kind), jobId: id || jobId });
  return { [kind]: (args) => completed(args, jobId), [`${kind}_status`]: (args) => completed(args, args.job_id) };
}

const ACTIONS: Record<string, Action> = {
  // A copy, since the list outlives a single self-test and an app may change what it receives.
  list: () => ({ data: { default: 'mock/text', count: MODELS.length, models: structuredClone(MODELS) } }),
  ask: (args) => ({
    text: REPLY,
    data: { text: REPLY, model: modelOf(args, 'text'), usage: { promptTokens: 0, completionTokens: 0 } },
  }),
  transcribe: (args) => ({ text: TRANSCRIPT, data: { text: TRANSCRIPT, model: modelOf(args, 'asr') } }),
  image: (args) =>
    withFile('ostrel-selftest.png', 'image/png', { model: modelOf(args, 'image'), size: args.size || '1024x1024' }),
  speech: (args) =>
    withFile('ostrel-selftest.mp3', 'audio/mpeg', {
      model: modelOf(args, 'speech'),
      voice: args.voice || 'mock-voice',
    }),
  voices: (args) => ({ data: { model: modelOf(args, 'voice_clone'), voices: [{ ...VOICE }], has_more: false } }),
  ...jobActions('video', 'ostrel-selftest.mp4', 'video/mp4', 'selftest-job'),
  ...jobActions('model3d', 'ostrel-selftest.glb', 'model/gltf-binary', 'selftest-3d'),
  ...jobActions('music', 'ostrel-selftest-music.mp3', 'audio/mpeg', 'selftest-music'),
};

/**
 * A missing action means `ask`. An action outside the table throws, so the app sees a rejected
 * call, not an empty answer.
 */
export function defaultLlmInvoke(given: unknown, options: unknown) {
  const args = asRecord(given);
  const action = asText(args.action) || 'ask';
  // The own-property check keeps inherited names out: 'constructor' would otherwise find a
  // function on the object's prototype.
  const answer = Object.hasOwn(ACTIONS, action) && ACTIONS[action]?.(args);
  if (!answer) {
    throw codedError('UNMOCKED_INVOKE', `selfTest: unsupported llm action "${action}" — use mock.invoke("llm", fn)`);
  }
  const { onDelta } = asRecord(options);
  // The whole reply comes as one delta, before the answer itself is returned.
  if (action === 'ask' && typeof onDelta === 'function') onDelta({ text: REPLY, kind: 'text' });
  return { ok: true, text: '', file: null, ...answer };
}
