import { once } from 'node:events';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { hasErrorCode } from '../../../common/errors.ts';
import { parseJson, stringsIn } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { tryProcessLock } from '../../../platform/foundation/process/lock.ts';

/** The longest path that every system takes for a socket. */
const MAX_SOCKET_PATH = 100;
/** Longer than an instance takes to end. */
const TELL_TIMEOUT_MS = 12_000;
const RETRY_MS = 50;
const ANSWER = 'here';

/** This process as the only one that serves a data root. */
export interface Instance {
  /** Hears the arguments of every later launch, also of those before it began to listen. */
  onSecondLaunch(listener: (args: string[]) => void): void;
  /** Has later launches wait for the release, and then take this process's place. */
  retire(): void;
  release(): void;
}

/**
 * Makes this process the one instance for a data root. When another has that place already, it is told of this launch
 * and nothing is returned.
 */
export async function claimInstance(root: string, args: readonly string[]): Promise<Instance | undefined> {
  const address = instanceAddress(root);
  for (;;) {
    if (await tellRunningInstance(address, args)) return undefined;
    if (process.platform !== 'win32') mkdirSync(dirname(address), { recursive: true, mode: 0o700 });
    const server = await listen(address);
    if (server) return instanceOn(server);
    await clearAbandoned(address);
  }
}

/** Beside the data root rather than in it: a data root that exists is never filled from an older one. */
function instanceAddress(root: string): string {
  const name = `ostrel-desktop-${sha256Hex(root).slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const beside = `${root}.sock`;
  return Buffer.byteLength(beside) <= MAX_SOCKET_PATH ? beside : join(tmpdir(), `${name}.sock`);
}

async function tellRunningInstance(address: string, args: readonly string[]): Promise<boolean> {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
    let isThere = false;
    socket.on('data', () => (isThere = true));
    socket.setTimeout(TELL_TIMEOUT_MS, () => {
      // It is too busy to answer.
      isThere = true;
      socket.destroy();
    });
    // An instance that ends may break the line off, which is no error.
    socket.on('error', () => {}).end(JSON.stringify(args));
    await new Promise((resolve) => socket.once('close', resolve));
    return isThere;
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT', 'ECONNREFUSED')) return false;
    throw error;
  }
}

async function listen(address: string): Promise<Server | undefined> {
  const server = createServer({ allowHalfOpen: true });
  try {
    await once(server.listen(address), 'listening');
    return server;
  } catch (error) {
    if (hasErrorCode(error, 'EADDRINUSE')) return undefined;
    throw error;
  }
}

/** Removes the socket of an instance that was killed. One launch at a time does so, or it could remove a newer one. */
async function clearAbandoned(address: string): Promise<void> {
  const release = process.platform === 'win32' ? null : tryProcessLock(`${address}.lock`);
  try {
    if (release && !(await isAnswered(address))) rmSync(address, { force: true });
    else await sleep(RETRY_MS);
  } finally {
    release?.();
  }
}

async function isAnswered(address: string): Promise<boolean> {
  const socket = connect(address);
  return once(socket, 'connect').then(
    () => Boolean(socket.destroy()),
    () => false,
  );
}

function instanceOn(server: Server): Instance {
  const missed: string[][] = [];
  let tell: (args: string[]) => void = (args) => missed.push(args);
  let retired = false;
  const waiting: Socket[] = [];

  function answer(socket: Socket, said: string): void {
    if (retired) {
      waiting.push(socket);
      return;
    }
    socket.end(ANSWER);
    // A launch that only looked whether somebody is here says nothing.
    if (said) tell(stringsIn(parseJson(said)));
  }

  server.on('connection', (socket: Socket) => {
    let said = '';
    socket.setEncoding('utf8');
    socket.on('data', (piece) => (said += String(piece)));
    socket.on('end', () => answer(socket, said));
    // It may have gone without waiting for the answer.
    socket.on('error', () => {});
  });
  return {
    onSecondLaunch(listener) {
      tell = listener;
      for (const args of missed.splice(0)) listener(args);
    },
    retire() {
      retired = true;
    },
    release() {
      server.close();
      for (const socket of waiting) socket.destroy();
    },
  };
}
