import type { Page } from 'playwright-core';

/**
 * Lets the page's connection die without a word, as after a change of network. Call it before the page is loaded.
 * What the page says into a dead connection is lost, or arrives when nobody counts on it any more.
 */
export async function breakableLine(page: Page) {
  const cuts = new Set<(fate: 'lost' | 'late') => void>();
  await page.routeWebSocket(/\/ws(\?|$)/, (client) => {
    const server = client.connectToServer();
    const unheard: (string | Buffer)[] = [];
    let dead = false;
    client.onMessage((message) => (dead ? void unheard.push(message) : server.send(message)));
    server.onMessage((message) => dead || client.send(message));
    cuts.add(function cut(fate) {
      cuts.delete(cut);
      dead = true;
      client.onClose(() => {
        if (fate === 'late') for (const message of unheard) server.send(message);
        setTimeout(() => void server.close(), 300);
      });
    });
  });
  return {
    cut(fate: 'lost' | 'late'): void {
      for (const cut of cuts) cut(fate);
    },
    /** The page asks for a sign of life only now and then, but always when the network is back. */
    notice: () => page.evaluate(() => void dispatchEvent(new Event('online'))),
  };
}
