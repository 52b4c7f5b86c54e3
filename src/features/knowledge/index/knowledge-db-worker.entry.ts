// The thread that holds the index files of one role. A request runs until it waits or yields, and the next starts then;
// no transaction is ever open at such a point.
import { parentPort, workerData } from 'node:worker_threads';
import { errorMessage } from '../../../common/errors.ts';
import { closeAllFiles, type IndexFile, openFile } from './files.ts';
import { ftsReadOps } from './fts/read-ops.ts';
import { type DbWorkerReply, type DbWorkerRequest, OPS } from './ops.ts';

const role = workerData.role === 'vec' ? 'vec' : 'kb';
const handlers = new Map(Object.entries<(file: IndexFile, args: never) => unknown>(OPS[role]));
const reply = (message: DbWorkerReply) => parentPort?.postMessage(message);

async function handle({ db, op, args }: DbWorkerRequest): Promise<unknown> {
  const handler = handlers.get(op);
  if (!handler) throw new Error(`unknown op: ${op}`);
  if (!db) throw new Error('db file required');
  // A write made while a rebuilt index is copied in would block this thread, and with it the copy.
  const { swap } = openFile(role, db);
  if (swap && !(op in ftsReadOps)) await swap;
  return handler(openFile(role, db), args as never);
}

parentPort?.on('message', (request: DbWorkerRequest) => {
  const { id } = request;
  if (request.op === '__shutdown') {
    closeAllFiles();
    reply({ id, ok: true, data: true });
    parentPort?.close();
    return;
  }
  handle(request)
    .then((data) => reply({ id, ok: true, data }))
    .catch((error: unknown) => reply({ id, ok: false, error: errorMessage(error) }));
});
