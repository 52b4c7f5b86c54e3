import { apiUrl } from '../api-url.ts';
import { bus } from '../bus.ts';
import { store } from '../store.ts';
import { currentSocket, DisconnectedError, pendingRequests, setSocket } from './client.ts';
import { handleEvent } from './dispatch.ts';
import { type Heartbeat, watchHeartbeat } from './heartbeat.ts';

const FIRST_DELAY_MS = 1000;
const LONGEST_DELAY_MS = 15_000;
const BACKOFF = 1.6;
const CONNECT_MS = 10_000;
const PROBE_MS = 5_000;

let reconnectDelay = FIRST_DELAY_MS;
let reconnectTimer: ReturnType<typeof setTimeout> | undefined;
/** Of the socket that is open. */
let heartbeat: Heartbeat | undefined;

/** Opens the page's one socket, and from then on reopens it whenever it closes or falls silent. */
export function stayConnected(): void {
  connect();
  // A change of network or a sleep ends connections without a word.
  addEventListener('online', checkConnection);
  document.addEventListener('visibilitychange', () => document.hidden || checkConnection());
}

function checkConnection(): void {
  if (store.connected) heartbeat?.check();
  else if (!store.authFailed) retryNow();
}

function connect(): void {
  const address = new URL(apiUrl('ws'));
  address.protocol = location.protocol === 'https:' ? 'wss:' : 'ws:';
  const socket = new WebSocket(address.href);
  setSocket(socket);

  const listening = new AbortController();
  const { signal } = listening;
  function end(): void {
    listening.abort();
    clearTimeout(patience);
    // A dead connection may take minutes to close by itself.
    socket.close();
    onClose(socket);
  }
  const patience = setTimeout(end, CONNECT_MS);
  socket.addEventListener(
    'open',
    () => {
      clearTimeout(patience);
      heartbeat = watchHeartbeat(socket, end);
      onOpen();
    },
    { signal },
  );
  socket.addEventListener('message', onMessage, { signal });
  socket.addEventListener('close', end, { signal });
}

/** Skips the wait before the next attempt. */
export function retryNow(): void {
  if (store.connected || currentSocket()?.readyState === WebSocket.CONNECTING) return;
  clearTimeout(reconnectTimer);
  reconnectDelay = FIRST_DELAY_MS;
  store.connRetryAt = 0;
  connect();
}

function onOpen(): void {
  store.connected = true;
  store.authFailed = false;
  store.connSince = Date.now();
  store.connLostAt = 0;
  store.connRetryAt = 0;
  reconnectDelay = FIRST_DELAY_MS;
  bus.emit('ws:open');
}

function onMessage({ data }: MessageEvent<string>): void {
  heartbeat?.heard();
  try {
    handleEvent(JSON.parse(data));
  } catch (error) {
    console.error('[ws]', error);
  }
}

function onClose(socket: WebSocket): void {
  if (socket !== currentSocket()) return;
  heartbeat?.stop();
  heartbeat = undefined;
  store.connected = false;
  store.connSince = 0;
  store.connLostAt ||= Date.now();
  for (const request of pendingRequests.values()) request.reject(new DisconnectedError('disconnected'));
  bus.emit('ws:close');

  store.connRetryAt = Date.now() + reconnectDelay;
  reconnectTimer = setTimeout(() => void reconnect(socket), reconnectDelay);
}

async function reconnect(closed: WebSocket): Promise<void> {
  store.connRetryAt = 0;
  const refused = await isTokenRefused();
  // The user asked for a retry while the probe was out, and that attempt stands.
  if (closed !== currentSocket()) return;
  if (refused) {
    store.authFailed = true;
    return;
  }
  reconnectDelay = Math.min(reconnectDelay * BACKOFF, LONGEST_DELAY_MS);
  connect();
}

/** A socket never says why it failed to open, so an ordinary request has to tell a bad token from a dead server. */
function isTokenRefused(): Promise<boolean> {
  return fetch(apiUrl('/api/state'), { signal: AbortSignal.timeout(PROBE_MS) }).then(
    (response) => response.status === 401,
    () => false,
  );
}
