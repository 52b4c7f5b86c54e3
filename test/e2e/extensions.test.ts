/*
 * Runs the program with what a user can add to it: an MCP server, an app with a service, and a
 * plugin. The first test uses one-shot commands; the second starts the web server and does
 * everything over one socket, first the service and then the plugin's two versions.
 */
import { expect, test } from 'vitest';
import { tempHome, writeTree } from '../support/home.ts';
import { everythingServer } from '../support/mcp.ts';
import { runProgram, startWebProgram } from '../support/program.ts';
import { connectSocket } from '../support/socket.ts';

test('the tool runner waits for the MCP servers', async () => {
  const home = tempHome({ mcp: { servers: { all: everythingServer } } });
  expect((await runProgram(home, ['tool', 'list'])).stdout).toContain('mcp__all__echo');
  const called = await runProgram(home, ['tool', 'call', 'mcp__all__echo', '--args', '{"message":"hi"}', '-y']);
  expect(called.stdout).toContain('Echo: hi');
});

test("the built server runs a user's service, and loads a user's plugin anew for every start", async () => {
  const home = tempHome({ plugins: { irc: { enabled: true } } });
  const plugin = (title: string) => `module.exports = { name: 'irc', title: '${title}', start() {}, stop() {} }`;
  writeTree(home.dataRoot, {
    'plugins/irc/plugin.js': plugin('First'),
    'apps/demo/SKILL.md': '---\nname: demo\ndescription: A demo\n---\n',
    'apps/demo/app.js': 'export default { mount() {} }',
    'apps/demo/service.js': `export default ({ createService }) => {
      const service = createService();
      service.onOpen((ch, { code }) => service.exit(ch, code)) }`,
  });
  const { url, token } = await startWebProgram(home);
  const socket = await connectSocket(`ws://${new URL(url).host}/ws`, { headers: { authorization: `Bearer ${token}` } });
  // The reply is not awaited yet, because the server first asks for a permission, which the next
  // line grants. Waiting here would block the test.
  const opened = socket.ask('service_open', { name: 'demo', args: { code: 7 } }, 'service_opened');
  socket.send('app_perm', { id: (await socket.next('app_perm')).id, decision: 'once' });
  await opened;
  // The 7 goes from `args` through `onOpen` into `service.exit`, and comes back as the exit code.
  expect(await socket.next('service_exit')).toMatchObject({ code: 7 });

  const irc = async () => (await socket.ask('plugins_list', {}, 'plugins')).items.find(({ name }) => name === 'irc');
  await expect.poll(irc).toMatchObject({ title: 'First', running: true });
  // The new source is in place before the configuration changes. `{}` no longer enables `irc`,
  // hence `running: false`, and a module kept from the first load would still be titled `First`.
  writeTree(home.dataRoot, { 'plugins/irc/plugin.js': plugin('Second') });
  writeTree(home.dir, { '.ostrel/config.json': '{}' });
  await expect.poll(irc).toMatchObject({ title: 'Second', running: false });
});
