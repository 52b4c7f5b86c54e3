import type { IPty } from '@lydell/node-pty';
import { errorMessage } from '../../../common/errors.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { exitWithParent } from '../../../platform/foundation/process/parent-watch.ts';
import { decodeLines, encodeLine, type ServiceLine } from '../protocol.ts';
import { loadPty, runtimePtyPrefix } from '../pty-library.ts';

/** Long enough for the host to install the pseudo-terminal library. */
const REQUEST_TIMEOUT_MS = 600_000;
const TERM = 'xterm-256color';

interface Handlers {
  open(ch: string, args: unknown): unknown;
  data(ch: string, bytes: Buffer): unknown;
  ctrl(ch: string, line: JsonObject): unknown;
  close(ch: string): unknown;
}

export interface PtyOptions {
  name?: string;
  cols?: unknown;
  rows?: unknown;
  cwd?: string;
  env?: Record<string, string>;
}

/** What the function gets that a service script exports. */
export interface ServiceContext {
  createService: typeof createService;
}

/** A service script's end of the protocol. Register the handlers in the same turn: "ready" goes out on the next. */
export function createService({ ostrelRoot: givenRoot }: { ostrelRoot?: string } = {}) {
  const ostrelRoot = givenRoot || process.env.OSTREL_ROOT;
  if (!ostrelRoot) throw new Error('createService needs the data root, but OSTREL_ROOT is not set');
  const handlers: Partial<Handlers> = {};
  const requests = new Map<unknown, (reply: JsonObject) => void>();
  const channels = new Set<string>();
  const write = (line: ServiceLine) => void process.stdout.write(encodeLine(line));
  let nextId = 1;

  async function open(ch: string, args: unknown): Promise<void> {
    channels.add(ch);
    try {
      await handlers.open?.(ch, args ?? {});
      write({ t: 'opened', ch });
    } catch (error) {
      write({ t: 'error', ch, error: errorMessage(error) });
    }
  }

  function close(ch: string): unknown {
    channels.delete(ch);
    return handlers.close?.(ch);
  }

  async function dispatch(ch: string, line: JsonObject): Promise<unknown> {
    switch (line.t) {
      case 'reply':
        return requests.get(line.id)?.(line);
      case 'open':
        return open(ch, line.args);
      case 'data':
        return handlers.data?.(ch, Buffer.from(asText(line.d), line.enc === 'b64' ? 'base64' : 'utf8'));
      case 'ctrl':
        return handlers.ctrl?.(ch, line);
      case 'close':
        return close(ch);
      default:
        return undefined;
    }
  }

  /** Asks the host for "log", "notify", "invoke" or "ensure_pty", and gives its whole reply. */
  function ostrel(op: string, payload: JsonObject = {}): Promise<JsonObject> {
    const id = nextId++;
    const { promise, resolve, reject } = Promise.withResolvers<JsonObject>();
    write({ ...payload, t: 'ostrel', id, op });
    const timer = setTimeout(() => reject(new Error(`ostrel ${op} timeout`)), REQUEST_TIMEOUT_MS);
    requests.set(id, (reply) => {
      if (reply.ok === false) reject(new Error(asText(reply.error) || 'ostrel request failed'));
      else resolve(reply);
    });
    return promise.finally(() => {
      clearTimeout(timer);
      requests.delete(id);
    });
  }

  process.stdin.on(
    'data',
    decodeLines((line) => {
      const ch = asText(line.ch);
      // A handler that fails for one channel must not take the others down with the process.
      dispatch(ch, line).catch((error: unknown) => write({ t: 'error', ch, error: errorMessage(error) }));
    }),
  );
  exitWithParent(() => Promise.allSettled([...channels].map(async (ch) => close(ch))));
  setImmediate(() => write({ t: 'ready' }));

  return {
    onOpen: (handler: Handlers['open']) => void (handlers.open = handler),
    onData: (handler: Handlers['data']) => void (handlers.data = handler),
    onCtrl: (handler: Handlers['ctrl']) => void (handlers.ctrl = handler),
    onClose: (handler: Handlers['close']) => void (handlers.close = handler),
    send(ch: string, data: unknown): void {
      const bytes = data instanceof Uint8Array ? Buffer.from(data) : Buffer.from(String(data));
      write({ t: 'data', ch, enc: 'b64', d: bytes.toString('base64') });
    },
    ctrl: (ch: string, message: JsonObject) => write({ ...message, t: 'ctrl', ch }),
    exit: (ch: string, code = 0) => write({ t: 'exit', ch, code }),
    error: (ch: string, error: unknown) => write({ t: 'error', ch, error: error ? errorMessage(error) : '' }),
    ostrel,

    async createPty(executable: string, args: string[] = [], options: PtyOptions = {}): Promise<IPty> {
      await ostrel('ensure_pty');
      return loadPty(runtimePtyPrefix(ostrelRoot)).spawn(executable, args, {
        name: options.name || TERM,
        cols: Number(options.cols) || 80,
        rows: Number(options.rows) || 24,
        cwd: options.cwd || process.cwd(),
        env: { ...process.env, ...options.env, TERM, COLORTERM: 'truecolor' },
      });
    },
  };
}
