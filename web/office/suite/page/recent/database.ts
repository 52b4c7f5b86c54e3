/** The suite's database in the browser: files used lately with their drafts, and files on their way to another app. */
const NAME = 'mellori';
const KEYS = { recent: 'key', handoff: 'id' } as const;

export type StoreName = keyof typeof KEYS;

let opened: Promise<IDBDatabase> | null = null;

function open(): Promise<IDBDatabase> {
  opened ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(NAME, 1);
    request.addEventListener('upgradeneeded', () => {
      for (const [store, keyPath] of Object.entries(KEYS)) request.result.createObjectStore(store, { keyPath });
    });
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => {
      // The next try starts anew: the user may have made room meanwhile.
      opened = null;
      reject(request.error ?? new Error('the database could not be opened'));
    });
  });
  return opened;
}

/** One transaction on one store. It answers with the request's result once the transaction is complete. */
export async function inStore<T>(
  name: StoreName,
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const database = await open();
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(name, mode);
    const request = work(transaction.objectStore(name));
    transaction.addEventListener('complete', () => resolve(request.result));
    const fail = () => reject(transaction.error ?? new Error('the database refused'));
    transaction.addEventListener('error', fail);
    transaction.addEventListener('abort', fail);
  });
}
