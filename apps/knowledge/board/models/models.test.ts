/*
 * Checks how models are sorted into those that chat and those that see, which model and voice a
 * card ends up with, and what comes back when no model can chat. Tests that need a catalogue go
 * through one helper, which runs the real loading over a fake system that answers from the lists a
 * test passes in.
 */
import { expect, test } from 'vitest';
import { createModels, isChatModel, isVisionModel } from './models.ts';

interface Provided {
  models?: { name: string; capability?: string; input?: string[]; output?: string[] }[];
  voices?: object[];
  stored?: string;
}

async function loadModels({ models = [], voices = [], stored = '' }: Provided) {
  const loaded = createModels({
    state: { models: ['p/chat'], defaultModel: 'p/chat' },
    storage: { get: async () => stored, set: async () => {} },
    // A filter without a capability, such as the one by audio input, counts as a search for text
    // here. The first match becomes the preset.
    async pickModel({ capability = 'text' } = {}) {
      const fitting = models.filter((model) => model.capability === capability);
      return { model: fitting[0]?.name ?? '', models: fitting };
    },
    // One reply serves both listing and asking, since each reads only its own field.
    invoke: async (_tool: string, { action }: { action: string }) => ({
      data: action === 'voices' ? { voices } : { models, text: ' An answer ' },
    }),
  } as never);
  await loaded.load();
  return loaded;
}

test.each([
  [{ name: 'a', capability: 'embedding', output: ['text'] }, false, false],
  [{ name: 'a', capability: 'image', input: ['image'], output: ['text'] }, false, false],
  [{ name: 'a', capability: 'vision', output: ['text'] }, true, true],
  [{ name: 'a', input: ['image'], output: ['text'] }, true, true],
  [{ name: 'a', capability: 'text' }, true, false],
])('%j can chat: %s, and see: %s', (model, chats, sees) => {
  expect([isChatModel(model), isVisionModel(model)]).toEqual([chats, sees]);
});

test('a card uses its own model as long as that is offered', async () => {
  const image = (name: string) => ({ name, capability: 'image' });
  const { modelFor } = await loadModels({ models: [image('p/one'), image('p/two')] });
  // The image model that is gone gives way to the preset, the first one listed. No video model was
  // listed, so that name is empty.
  expect([
    modelFor({ mode: 'image', model: 'p/two' }),
    modelFor({ mode: 'image', model: 'p/gone' }),
    modelFor({ mode: 'text', model: 'p/gone' }),
    modelFor({ mode: 'video' }),
  ]).toEqual(['p/two', 'p/one', 'p/chat', '']);
});

test.each([
  ['v2', 'v2'],
  ['gone', 'v1'],
])('a stored voice "%s" means %s', async (stored, voice) => {
  // The failed voice is dropped on loading, so an unknown stored id falls to v1 although v0 stands
  // first.
  const voices = [{ id: 'v0', status: 'failed' }, { id: 'v1', name: 'Ann' }, { id: 'v2' }];
  const models = [{ name: 'p/tts', capability: 'speech' }];
  expect((await loadModels({ models, voices, stored })).speech.value.voice.id).toBe(voice);
  expect((await loadModels({ models, stored })).speech.value.voice.id).toBe('zh_female_xiaohe_uranus_bigtts');
});

test('without a chat model nothing is asked', async () => {
  const { ask, hasChat } = await loadModels({ models: [{ name: 'p/vectors', capability: 'embedding' }] });
  // The fake has an answer ready for any question, so an empty one shows that none was sent.
  expect([hasChat.value, await ask('Why?')]).toEqual([false, '']);
});
