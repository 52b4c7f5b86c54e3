import { fileURLToPath } from 'node:url';
import type { McpServerDef } from '../../src/common/config.ts';

export const EVERYTHING = fileURLToPath(import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'));

/** The protocol's reference server, over stdio. */
export const everythingServer: McpServerDef = { command: process.execPath, args: [EVERYTHING, 'stdio'] };

/** A quick stdio server. `answer` is the source of a function from a request to its result, tried before the usual ones. */
export function smallServer(answer = '() => {}'): McpServerDef {
  const script = `
    const say = (message) => console.log(JSON.stringify({ jsonrpc: '2.0', ...message }));
    const usual = ({ method, params }) => ({
      initialize: { serverInfo: { name: 'small' } },
      'tools/list': { tools: [{ name: 'echo' }] },
      'tools/call': { content: [{ type: 'text', text: JSON.stringify(params.arguments) }] },
    })[method];
    require('readline').createInterface({ input: process.stdin }).on('line', async (line) => {
      const request = JSON.parse(line);
      const result = await (${answer})(request);
      if ('id' in request && request.method) say({ id: request.id, result: result ?? usual(request) });
    });`;
  return { command: process.execPath, args: ['-e', script] };
}
