/*
 * Takes an agent through a forty-place task for each pairing of API type and server habit, and
 * checks that it finishes without losing a place. The scripted model ignores what the messages say
 * and keeps its progress in a closure, throwing in one rate limit, one cut-off tool call and one
 * huge token count. The session is then saved, reopened and asked again.
 */
import { describe, expect, test } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { type Habit, HABITS, type Heard, type Said, untidyServer } from '../../../test/support/untidy-servers.ts';
import { trustEmbedTools } from '../../agent/tools/allowlist.ts';
import { defineTool } from '../../agent/tools/tool.ts';
import { API_TYPES, type ApiType } from '../../common/config.ts';

const ROUNDS = 40;
const LIMITED_IN = 10;
const CUT_IN = 20;
const FULL_IN = 30;
const PICTURE = { type: 'image', mimeType: 'image/png', data: Buffer.alloc(30).toString('base64') } as const;

const probe = defineTool({
  name: 'probe',
  description: 'Looks at one place.',
  parameters: { type: 'object', properties: { place: { type: 'integer' } }, required: ['place'] },
  danger: 'safe',
  // The 900 dots make forty results come to over 36,000 characters. Place 5 also returns a
  // picture.
  handler: ({ place }) => ({ content: `Seen ${place}. ${'.'.repeat(900)}`, ...(place === 5 && { media: [PICTURE] }) }),
});
trustEmbedTools([probe]);

/** A model that looks at forty places, one after the other, and then reports. */
function explorer() {
  let place = 0;
  let wasLimited = false;
  let wasCut = false;
  return (heard: Heard) => {
    // A request without tools gets a summary and leaves `place` alone, so summarising cannot skip
    // a step.
    if (!heard.hasTools) return { text: 'Summary' };
    // `place` does not move here, so without the flag every retry would be limited again.
    if (place === LIMITED_IN && !wasLimited) {
      wasLimited = true;
      return { status: 429, body: { error: 'Slow down' }, headers: { 'retry-after-ms': '20' } };
    }
    if (place === ROUNDS) return { text: 'All seen.' };
    const thinking = 'Where next?';
    if (place === CUT_IN && !wasCut) {
      wasCut = true;
      return { thinking, calls: [{ name: 'probe', args: '{"pla' }], cut: true };
    }
    // Counting comes first, so the calls ask for 1 to 40, and only the call for place 30 reports
    // 250,000 tokens.
    place++;
    const promptTokens = place === FULL_IN ? 250_000 : 100;
    return { thinking, calls: [{ name: 'probe', args: { place } }], promptTokens } satisfies Said;
  };
}

async function explore(api: ApiType, habit: Habit) {
  const server = await untidyServer(api, habit, explorer());
  const providers = { untidy: { type: api, baseURL: server.url, apiKey: 'k' } };
  const config = { llm: { defaultModel: 'untidy/m', providers }, agent: { thinking: 'on' as const } };
  return { ...server, ...(await testHarness([], { config, extraTools: [probe], builtinTools: [] })) };
}

describe.each(API_TYPES)('%s', (api) => {
  test.each(Object.entries(HABITS))('a long task ends well on a server that %s', async (_, habit) => {
    const { harness, heard, reopen } = await explore(api, habit);
    expect(await harness.runTurn('Look at every place. Never skip one.')).toMatchObject({
      assistant: { content: 'All seen.' },
    });
    // The model's own summary is just 'Summary', so the user's sentence must have been kept by
    // other means.
    expect(harness.session.summary).toContain('Never skip one.');
    const texts = heard.map(({ text }) => text).join('\n');
    const places = Array.from({ length: ROUNDS }, (_place, index) => index + 1);
    // The full stop matters: 'Seen 4' would also be found in 'Seen 40.'.
    expect(places.filter((place) => !texts.includes(`Seen ${place}.`))).toEqual([]);
    expect(texts.includes('its arguments were cut off')).toBe(true);

    const sessionId = harness.session.id;
    await harness.saveState();
    // The explorer's count still stands at 40, so it reports at once instead of starting over.
    expect(await reopen({ sessionId }).runTurn('And now?')).toMatchObject({ assistant: { content: 'All seen.' } });
  });
});
