import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { assetFile } from '../../platform/foundation/install-tree.ts';

export interface Lobby {
  url: string;
  port: number;
  close(): Promise<void>;
}

/**
 * Serves the loader page where the shell is going to be. A browser goes from one page of an address to the next without
 * a blank moment between them, and only then.
 */
export async function openLobby(host: string, port: number): Promise<Lobby> {
  const page = readFileSync(assetFile('hosts/desktop/assets/loader.html'));
  const server = createServer((req, res) => {
    if (req.url !== '/') return res.writeHead(404).end();
    return res.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }).end(page);
  });
  await once(server.listen(port, host), 'listening');
  const bound = (server.address() as AddressInfo).port;
  return {
    url: `http://${host}:${bound}`,
    port: bound,
    async close() {
      const closed = once(server, 'close');
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };
}
