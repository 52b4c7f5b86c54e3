import { join } from 'node:path';
import { confinedChromium } from '../support/chromium.ts';
import { tempHome, type TempHome, writeTree } from '../support/home.ts';
import { smallServer } from '../support/mcp.ts';
import { type Answer, call, type ChatRequest, scriptedModel } from '../support/model.ts';
import { startWebProgram } from '../support/program.ts';
import { connectSocket } from '../support/socket.ts';

export const KB = 'main';
export const contentOf = (mark: string) => `The content of ${mark}. `.repeat(300);
export const taskOf = (name: string) => ({ name, schedule: '0 9 1 1 *', prompt: 'Sum up the year' });
export const workspaceOf = (home: TempHome) => join(home.dir, 'Ostrel', 'workspace');

const appFiles = (name: string) => ({
  [`.ostrel/data/apps/${name}/SKILL.md`]: `---\nname: ${name}\ndescription: Does nothing\ntype: ostrel-app\n---\n`,
  [`.ostrel/data/apps/${name}/app.js`]: 'export default { mount() {} }',
});

/** An app whose service would like to live for ever. */
export const SERVICE_APP = 'stubborn';
const SERVICE = `export default ({ createService }) => {
  createService();
  process.on('SIGTERM', () => {});
  setInterval(() => {}, 1000);
}`;

/** The tools that the model calls for each kind of request. `mark` is unique to the request. */
const JOBS = {
  talk: () => [],
  file: (mark) => [call('write_file', { path: mark, content: contentOf(mark) }), call('read_file', { path: mark })],
  command: (mark) => [call('exec', { command: `sleep 0.05; touch ${mark}` })],
  daemon: () => [call('exec', { command: "trap '' TERM; sleep 600 & wait", background: true })],
  mcp: (word) => [call('mcp__small__echo', { word })],
  entry: (title) => [call('knowledge', { action: 'create', kb: KB, title, content: contentOf(title) })],
  search: () => [call('knowledge', { action: 'search', kb: KB, query: 'content' })],
  task: (mark) => [call('tasks', { action: 'add', ...taskOf(mark) })],
  app: (mark) =>
    Object.entries(appFiles(mark)).map(([path, content]) => call('write_file', { path: `~/${path}`, content })),
  browse: () => [call('browser', { action: 'snapshot' })],
  delegate: () => [call('subagent', { action: 'run', tasks: [{ name: 'scout', task: 'Look around' }] })],
} satisfies Record<string, (mark: string) => Answer[]>;

export type Job = keyof typeof JOBS;
export const ALL_JOBS = Object.keys(JOBS) as Job[];

/** The answer follows from the request alone, so no crash can put the model out of step. */
function answerTo({ messages }: ChatRequest): Answer {
  const requests = messages.map(
    ({ role, content }) => role === 'user' && /Job (\w+): (\w+)/.exec(JSON.stringify(content)),
  );
  const at = requests.findLastIndex(Boolean);
  const [, mark = '', job = 'talk'] = requests[at] || [];
  const done = messages.slice(at).filter(({ role }) => role === 'tool').length;
  return JOBS[job as Job](mark)[done] ?? { text: ['Finished ', mark, '.'] };
}

/** A home with a model that does jobs, an MCP server, a knowledge base, a browser and an app with a service. */
export async function workingHome(): Promise<TempHome> {
  const model = await scriptedModel([step]);
  function step(request: ChatRequest): Answer {
    model.say(step);
    model.requests.length = 0;
    return answerTo(request);
  }
  const home = tempHome({
    ...model.config,
    ui: { language: 'en' },
    security: { approval: 'ask', knowledgeSearchPerMinute: 10_000 },
    knowledge: { defaultKb: KB },
    mcp: { servers: { small: smallServer() } },
    browser: { executablePath: confinedChromium(), headless: true },
  });
  writeTree(home.dir, { ...appFiles(SERVICE_APP), [`.ostrel/data/apps/${SERVICE_APP}/service.js`]: SERVICE });
  return home;
}

let marks = 0;
export const nextMark = () => `m${++marks}x`;

/** A connection to the server on `port`, of a user who allows whatever is asked. */
export async function connectUser({ port, token }: { port: number; token: string }) {
  const socket = await connectSocket(`ws://127.0.0.1:${port}/ws?token=${token}`);
  // A killed server resets the connection; the close that follows is what callers wait for.
  socket.ws.on('error', () => {});
  socket.ws.on('message', () => {
    const frame = socket.frames.at(-1);
    if (frame?.e === 'confirm') socket.send('confirm', { sid: frame.sid, id: frame.id, allow: true });
  });
  return {
    ...socket,
    newSession: async () => (await socket.ask('session_new', {}, 'session')).sid,
    chat: (sid: string, job: Job) => socket.request('chat', { sid, content: `Job ${nextMark()}: ${job}` }),
    knowledge: (args: object) => socket.request('invoke', { name: 'knowledge', args: { kb: KB, ...args } }),
  };
}

export type User = Awaited<ReturnType<typeof connectUser>>;

export async function startWork(home: TempHome, env: NodeJS.ProcessEnv = {}) {
  const server = await startWebProgram(home, { env });
  return { server, user: await connectUser(server) };
}
