import { join } from 'node:path';
import { expect } from 'vitest';
import type { ImMessage, PluginContext, SetupContext } from '../../src/features/channels/contract.ts';
import { writeTree } from './home.ts';

/** The platform behind the plugin "irc". */
export interface ChatPlatform {
  /** That of the instance that started last. */
  ctx?: PluginContext;
  pushed: (ImMessage & { peer: string })[];
  onStart?: () => unknown;
  onStop?: () => unknown;
  onPush?: () => unknown;
  onSetup?: (setupCtx: SetupContext) => unknown;
}

const PLUGIN = `
const platform = () => globalThis.chatPlatform;
export default {
  name: 'irc',
  title: 'IRC',
  required: ['nick'],
  setupKind: 'qr',
  async start(ctx) { platform().ctx = ctx; await platform().onStart?.(); },
  async stop() { await platform().onStop?.(); },
  async push(peer, message) { await platform().onPush?.(); platform().pushed.push({ peer, ...message }); },
  setup: (setupCtx) => platform().onSetup(setupCtx),
};`;

/** Installs the plugin "irc" as a user would, and gives the other end of its connection. */
export function installChatPlugin(pluginsDir: string) {
  const platform: ChatPlatform = { pushed: [] };
  Object.assign(globalThis, { chatPlatform: platform });
  writeTree(join(pluginsDir, 'irc'), { 'plugin.js': PLUGIN });
  return Object.assign(platform, {
    async say(peer: string, text: string, more = {}): Promise<string> {
      const reply = await platform.ctx?.handle({ peer, text, ...more });
      return reply?.text ?? expect.fail('The plugin has not been started');
    },
  });
}
