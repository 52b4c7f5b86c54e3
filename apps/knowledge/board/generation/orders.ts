// A picture or speech comes with the answer to one long call. When the page goes away before that, or loses its
// connection, the server finishes the file all the same. This list tells which card waits for it.

import { asList, asRecord, asText } from '../../../../src/common/json.ts';
import { hasErrorCode } from '../../../../src/common/errors.ts';
import type { FileListing } from '../../../../src/common/file-api.ts';
import { WS_DISCONNECTED } from '../../../../src/common/protocol/request.ts';
import { sleep } from '../../../../src/common/time.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { claim, type Sign, signOfLife, whenAbandoned } from '../../data/abandoned-work.ts';
import type { SharedKey } from '../../data/storage-keys.ts';
import { changeStored } from '../../data/stored-list.ts';
import { type CardPlace, cardKey } from '../session/card-place.ts';
import { until } from './until.ts';

const ORDERS_KEY: SharedKey = 'canvasGenOrders';
const LOOK_EVERY_MS = 2000;
/** The server gives a provider two minutes. */
const LONGEST_MS = 130_000;

export interface Order extends CardPlace, Sign {
  /** Where the file will be, but for its extension, which the provider chooses. */
  path: string;
}

const listOf = (stored: unknown): Order[] =>
  asList(stored).flatMap((each) => {
    const { kb, board, card, path, browser, savedAt } = asRecord(each);
    const order = { kb: asText(kb), board: asText(board), card: asText(card), path: asText(path) };
    return order.path ? { ...order, browser: asText(browser), savedAt: Number(savedAt) || 0 } : [];
  });

const stemOf = (path: string) => path.replace(/\.\w+$/, '');

export type Orders = ReturnType<typeof createOrders>;

export function createOrders(os: Pick<Os, 'storage' | 'fileUrl' | 'state'>) {
  /** The list is there for the worst, and never gets in the way of the work. */
  const change = (edit: (list: Order[]) => Order[]) =>
    changeStored(os.storage, ORDERS_KEY, (stored) => edit(listOf(stored))).catch(() => []);
  const without = (place: CardPlace, list: Order[]) => list.filter((order) => cardKey(order) !== cardKey(place));
  const forgetFile = (path: string) => change((list) => list.filter((order) => order.path !== path));

  /** The path of the file as soon as it is there. Empty when it does not come, or is not wanted any more. */
  async function arrival(path: string, isWanted = () => true): Promise<string> {
    const folder = path.slice(0, path.lastIndexOf('/'));
    for (const end = Date.now() + LONGEST_MS; Date.now() < end && isWanted(); await sleep(LOOK_EVERY_MS)) {
      const listing: FileListing | null = await fetch(os.fileUrl(folder))
        .then((response) => (response.ok ? response.json() : null))
        // The next look may find the server again.
        .catch(() => null);
      const file = listing?.entries.find(({ name }) => stemOf(`${folder}/${name}`) === stemOf(path));
      if (file) return `${folder}/${file.name}`;
    }
    return '';
  }

  return {
    arrival,

    /** Calls for a file, and waits for it even when the connection is lost. Gives its path. */
    async place(place: CardPlace, path: string, call: () => Promise<string>): Promise<string> {
      const wasConnected = os.state.connected;
      const release = claim(path);
      await change((list) => [...without(place, list), { ...place, path, ...signOfLife() }]);
      try {
        return await call();
      } catch (error) {
        if (!wasConnected || !hasErrorCode(error, WS_DISCONNECTED)) throw error;
        await until(() => os.state.connected);
        return await arrival(path);
      } finally {
        release();
        void forgetFile(path);
      }
    },

    /** What still comes for the card is not wanted. */
    cancel: (place: CardPlace) => change((list) => without(place, list)),

    /** Has `work` done for each card of a board whose file no page waits for any more. */
    async resume(kb: string, board: string, work: (order: Order) => Promise<unknown>): Promise<void> {
      const list = listOf(await os.storage.get(ORDERS_KEY, null).catch(() => null));
      for (const order of list.filter((each) => each.kb === kb && each.board === board)) {
        void whenAbandoned(order.path, order, LONGEST_MS, async () => {
          await work(order);
          await forgetFile(order.path);
        });
      }
    },
  };
}
