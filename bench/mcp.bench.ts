import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { createMcpClient } from '../src/features/mcp/client.ts';
import { smallServer } from '../test/support/mcp.ts';
import { compare, size } from './measure.ts';

const calls = size(2000, 10);
const { command = '', args } = smallServer(`({ method, params }) => ({
  initialize: { protocolVersion: params?.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 's', version: '1' } },
  'tools/call': { content: [{ type: 'text', text: 'x'.repeat(params?.arguments?.length ?? 0) }] },
})[method] ?? {}`);

const ours = createMcpClient('bench', { command, args, sandbox: false });
const official = new Client({ name: 'bench', version: '1' });
await Promise.all([ours.connect(), official.connect(new StdioClientTransport({ command, args }))]);

async function repeat(times: number, call: () => Promise<unknown>): Promise<void> {
  for (let done = 0; done < times; done++) await call();
}

for (const [name, times, length] of [
  [`${calls} MCP calls`, calls, 10],
  ['One MCP result of 5 MB', 1, size(5_000_000, 1000)],
] as const) {
  await compare(name, {
    target: 1,
    ours: () => repeat(times, () => ours.callTool('fill', { length })),
    reference: () => repeat(times, () => official.callTool({ name: 'fill', arguments: { length } })),
  });
}
await Promise.all([ours.close(), official.close()]);
